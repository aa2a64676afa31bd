/** Where the mouse went down, while it is down. */
export const mouseDownTracker = {
  lastMouseDownTarget: null as EventTarget | null,
  lastMouseDownPosition: null as { x: number; y: number } | null,
};

document.addEventListener('mousedown', ({ target, clientX, clientY }) => {
  mouseDownTracker.lastMouseDownTarget = target;
  mouseDownTracker.lastMouseDownPosition = { x: clientX, y: clientY };
});
document.addEventListener('mouseup', () => {
  mouseDownTracker.lastMouseDownTarget = null;
  mouseDownTracker.lastMouseDownPosition = null;
});

/** Whether the press that ends here has begun here: text may as well have been selected up to this place. */
export const isPressedIn = (element: Element | null | undefined): boolean =>
  !!element?.contains(mouseDownTracker.lastMouseDownTarget as Node | null);
