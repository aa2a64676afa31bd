/**
 * One of the browser's own editing commands. WebKit announces these with `beforeinput`, as if a person had
 * pressed a key; whoever answers that key with this command would answer it again, without end.
 */
export function runBrowserCommand(command: string, value?: string, page = document): boolean {
  const hide = (event: Event) => event.stopImmediatePropagation();
  const view = page.defaultView!;
  view.addEventListener('beforeinput', hide, true);
  try {
    return page.execCommand(command, false, value);
  } finally {
    view.removeEventListener('beforeinput', hide, true);
  }
}
