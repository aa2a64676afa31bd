/** Chromium's web views say what has made a press. */
export interface Press extends MouseEvent {
  sourceCapabilities?: { firesTouchEvents: boolean } | null;
}

/**
 * A tap on a text means the caret. Android leaves selected there what the page itself has selected, or formatted
 * since: the next letter would replace it.
 */
export function tapsPlaceCaret(): void {
  document.addEventListener('mousedown', ({ sourceCapabilities, defaultPrevented, target }: Press) => {
    const selection = document.getSelection();
    const isOnText = target instanceof HTMLElement && target.isContentEditable && !defaultPrevented;
    if (sourceCapabilities?.firesTouchEvents && isOnText && selection?.type === 'Range')
      selection.collapseToEnd();
  });
}
