import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { firstSelectedElement } from '../../base/range/firstSelectedElement';
import { getSize, prepareSize } from '../../base/styles/fontSizes';
import { formatSelection } from './formatSelection';

/** By how much CSS makes text smaller that is raised or lowered. */
const smallerStep = 1.2;
const raised = 'sub, sup, [style*="vertical-align: su"]';

/** What a size comes to in text of that element, measured outside of the note. */
function measure(size: string, element: Element): number {
  const [around, text] = [document.createElement('div'), document.createElement('span')];
  around.style.fontSize = getComputedStyle(element).fontSize;
  text.style.fontSize = size;
  around.append(text);
  document.body.append(around);
  const measured = getSize(text);
  around.remove();
  return measured;
}

/** The size of the selected text, or of what is written next. */
export class FontSize extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('FontSize', 'fontsize');
  }

  override execCommand(_: string, size: string | number): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    // In view mode nothing is typed next.
    if (!range || (range.collapsed && !editor.inEditMode())) return false;
    formatSelection(editor, 'fontsize', prepareSize(size));
    editor.dispatchStyleChange();
    return true;
  }

  override queryCommandValue(): string {
    const element = firstSelectedElement(this.editor!.getRange());
    if (!element) return '';
    const chosen = this.editor!.caretFormat.chosen('fontsize');
    if (chosen) return String(measure(chosen, element));
    let scale = 1;
    for (let at = element.closest(raised); at; at = at.parentElement?.closest(raised) ?? null)
      scale *= smallerStep;
    return String(getSize(element, scale));
  }
}
