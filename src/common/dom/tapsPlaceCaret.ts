/** A finger has made the press: Chromium's web views say so. */
export function isTap(
  press: MouseEvent & { sourceCapabilities?: { firesTouchEvents: boolean } | null },
): boolean {
  return press.sourceCapabilities?.firesTouchEvents === true;
}

/**
 * A tap on a text means the caret. Android leaves selected there what the page itself has selected, or formatted
 * since: the next letter would replace it.
 */
export function tapsPlaceCaret(): void {
  document.addEventListener('mousedown', event => {
    const { defaultPrevented, target } = event;
    const selection = document.getSelection();
    const isOnText = target instanceof HTMLElement && target.isContentEditable && !defaultPrevented;
    if (isTap(event) && isOnText && selection?.type === 'Range') selection.collapseToEnd();
  });
}
