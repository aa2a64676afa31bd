/** The browser writes where a key has just led the focus, but the key's listeners were found before. */
export function keyToFocus(event: KeyboardEvent): void {
  const target = document.activeElement;
  // A key that has done its work is not to do it again there.
  if (!target || target === event.target || event.defaultPrevented) return;
  event.stopImmediatePropagation();
  if (!target.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
}
