import { expectPaste } from '../clipboard/pastePlace';
import { getEditorInstance } from '../editor/editorInstance';
import { HostNotifier } from '../host/hostNotifier';

/** The host lets the user choose, and hands the file over when one may have written on. */
export function askForFile(wanted?: { accept?: string; library?: boolean }): void {
  const view = getEditorInstance()?.view;
  if (view) expectPaste(view, true);
  HostNotifier.send('selectResource', wanted);
}
