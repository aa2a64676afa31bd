import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import type { Editor } from '../../base/editor/Editor';
import { formatLongSelection } from './formatLongSelection';

/** Runs one of the browser's own commands. It formats only what can be edited: in view mode, for that moment. */
export function formatNatively(editor: Editor, command: string, value?: string): void {
  if (formatLongSelection(editor, command, value)) return;
  const isLocked = !editor.inEditMode();
  if (isLocked) editor.field.setAttribute('contenteditable', 'true');
  runBrowserCommand(command, value);
  if (isLocked) editor.field.removeAttribute('contenteditable');
}
