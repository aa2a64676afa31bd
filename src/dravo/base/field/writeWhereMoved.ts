import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import type { EditableField } from './EditableField';

/** The kinds of input for which the browser has a command of the same name. */
const commands = ['insertText', 'insertParagraph', 'insertLineBreak'];

function selectedPoints(): unknown[] {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection() ?? {};
  return [anchorNode, anchorOffset, focusNode, focusOffset];
}

/**
 * The browser has settled where it will write before it tells of it. When a listener then makes room and moves the
 * caret there, WebKit would write in the old place, or nowhere, and Chromium count the caret on from there: the text is
 * written anew.
 */
export function writeWhereMoved(editor: EditableField): void {
  let announced: unknown[] = [];
  editor.listen(window, 'beforeinput', () => (announced = selectedPoints()), true);
  editor.listen(window, 'beforeinput', (event: InputEvent) => {
    const { inputType, dataTransfer } = event;
    // What a phone's tools write in place of the selected text comes as on a clipboard.
    const replacement = inputType === 'insertReplacementText' && dataTransfer?.getData('text/plain');
    if (!(replacement || commands.includes(inputType)) || event.defaultPrevented || !event.cancelable) return;
    if (!editor.field.contains(event.target as Node)) return;
    if (selectedPoints().every((point, index) => point === announced[index])) return;
    event.preventDefault();
    if (replacement) runBrowserCommand('insertText', replacement);
    else runBrowserCommand(inputType, event.data ?? undefined);
  });
}
