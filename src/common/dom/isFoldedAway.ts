/** A web view that isn't on screen may have no size, or that of a single pixel: what is measured in it says nothing. */
export const isFoldedAway = ({ clientWidth, clientHeight }: Element = document.documentElement): boolean =>
  clientWidth <= 1 || clientHeight <= 1;
