/**
 * One of the browser's own editing commands. WebKit announces these with `beforeinput`, as if a person had
 * pressed a key; whoever answers that key with this command would answer it again, without end.
 */
export function runBrowserCommand(command: string, value?: string): boolean {
  const hide = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener('beforeinput', hide, true);
  try {
    return document.execCommand(command, false, value);
  } finally {
    window.removeEventListener('beforeinput', hide, true);
  }
}
