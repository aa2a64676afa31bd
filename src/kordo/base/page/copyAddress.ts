import { getEditorInstance } from '../editor/editorInstance';
import { HostNotifier } from '../host/hostNotifier';

/** Copies an address alone, through a field of its own: what is selected in the note stays out of it. */
export function copyAddress(href: string): void {
  const input = document.createElement('input');
  input.value = href;
  input.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0';
  document.body.append(input);
  input.select();
  if (!document.execCommand('copy')) HostNotifier.send('copy');
  setTimeout(() => input.remove(), 200);
  getEditorInstance()?.view.focus();
}
