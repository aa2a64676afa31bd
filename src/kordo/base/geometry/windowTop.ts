/** Where the window's text begins, below the toolbar. */
export const windowTop = (): number =>
  Number.parseFloat(document.documentElement.style.scrollPaddingTop) || 0;
