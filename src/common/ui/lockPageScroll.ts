let locks = 0;
let unlock = () => {};

/** Holds the page still, without its content moving when the scroll bar goes. */
export function lockPageScroll(): () => void {
  if (locks++ === 0) {
    const { style } = document.body;
    const { overflow, paddingRight } = style;
    const scrollBar = window.innerWidth - document.documentElement.clientWidth;
    style.overflow = 'hidden';
    if (scrollBar > 0)
      style.paddingRight = `${Number.parseFloat(getComputedStyle(document.body).paddingRight) + scrollBar}px`;
    unlock = () => Object.assign(style, { overflow, paddingRight });
  }
  let held = true;
  return () => {
    if (held && --locks === 0) unlock();
    held = false;
  };
}
