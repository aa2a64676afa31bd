interface Placed {
  $triggerDom?: Element;
  xPosition?: number;
  yPosition?: number;
  clientX?: number;
  clientY?: number;
}

/** Where a popup stands: beside the element that opened it, or at a point of the window. */
export const anchorOf =
  ({ $triggerDom, xPosition, yPosition, clientX, clientY }: Placed) =>
  (): DOMRect =>
    $triggerDom?.isConnected
      ? $triggerDom.getBoundingClientRect()
      : new DOMRect(xPosition ?? clientX ?? 0, yPosition ?? clientY ?? 0, 0, 0);
