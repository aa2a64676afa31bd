let element: HTMLElement | undefined;

/** Where the manager's own dialogs, menus and toasts are drawn. */
export function componentElement(): HTMLElement {
  if (!element?.isConnected) {
    element = document.createElement('vq-components');
    document.body.append(element);
  }
  return element;
}
