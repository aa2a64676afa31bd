/** How far the view can be zoomed out and in. */
export const scaleExtent: [number, number] = [0.03, 2];

const [smallest] = scaleExtent;
const range = Math.log(scaleExtent[1] / smallest);

/** The slider runs from 0 to 100; each step changes the scale by the same factor. */
export const levelToScale = (level: number) => smallest * Math.exp((level / 100) * range);
export const scaleToLevel = (scale: number) => (Math.log(scale / smallest) / range) * 100;

/** The scale of the views of one note's links. */
export const twoWayLinkScale = 0.7;

/** Titles can be read from here on. */
const readable = 0.8;
const largest = 1.2;
/** Up to so many notes are there to be read; more are seen as a shape. */
const readAtOnce = { mobile: 30, desktop: 40 };

interface Place {
  x?: number;
  y?: number;
}

/** Beside the outermost dots there is room for half a title, above and below for a line. */
const margin = { x: 72, y: 48 };

/** Shows all notes, as far as they can be read then, with `middle` in the middle of a screen of that size. */
export function initialScale(
  notes: readonly Place[],
  middle: Required<Place>,
  isMobile: boolean,
  width: number,
  height: number,
): number {
  let scale = largest;
  for (const { x = 0, y = 0 } of notes) {
    scale = Math.min(scale, width / 2 / (Math.abs(x - middle.x) + margin.x));
    scale = Math.min(scale, height / 2 / (Math.abs(y - middle.y) + margin.y));
  }
  const isRead = notes.length <= readAtOnce[isMobile ? 'mobile' : 'desktop'];
  return Math.max(scale, isRead ? readable : smallest);
}
