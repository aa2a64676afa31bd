const MIN_IMAGE_WIDTH = 72;
const MAX_IMAGE_WIDTH = 400;
/** The proportions of a picture that has none. */
const RATIO = 1;

/** The size that a node's picture takes when the user pulls it to a width. */
export function repairAngle(width: number, naturalWidth: number, naturalHeight: number) {
  const least = Math.min(MIN_IMAGE_WIDTH, naturalWidth);
  const allowed = Math.max(least, Math.min(MAX_IMAGE_WIDTH, width));
  const ratio = naturalWidth / naturalHeight || RATIO;
  return { width: allowed, height: Math.max(Math.round(allowed / ratio), 0) };
}
