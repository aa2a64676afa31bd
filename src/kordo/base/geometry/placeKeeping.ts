interface PlaceKeeping {
  /** Takes in how the page has scrolled and changed since the last frame. */
  catchUp?: () => void;
  /** Hears that the page was shifted to keep the text in place, which ends a smooth scroll. */
  onShift?: () => void;
}

/** Between what keeps the reader's place and those who lead to another. */
export const placeKeeping: PlaceKeeping = {};

/** Where this leads is the reader's place from now on, even if the lines break anew in the same frame. */
export function scrollOnPurpose(scroll: () => void): void {
  placeKeeping.catchUp?.();
  scroll();
  placeKeeping.catchUp?.();
}
