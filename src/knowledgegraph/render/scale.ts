/** How far the view can be zoomed out and in. */
export const scaleExtent: [number, number] = [0.03, 2];

const [smallest, largest] = scaleExtent;
const range = Math.log(largest / smallest);

/** The slider runs from 0 to 100; each step changes the scale by the same factor. */
export const levelToScale = (level: number) => smallest * Math.exp((level / 100) * range);
export const scaleToLevel = (scale: number) => (Math.log(scale / smallest) / range) * 100;

/** The scale of the views of one note's links. */
export const twoWayLinkScale = 0.7;

/** Up to so many notes, so large: most of the graph is on the screen, and what can be read is. */
interface ScaleTable {
  /** The area that the scales are meant for: a larger one shows everything larger. */
  area: number;
  scales: readonly (readonly [count: number, scale: number])[];
}

const mobileTable: ScaleTable = {
  area: 390 * 844,
  scales: [
    [12, 0.9],
    [30, 0.65],
    [80, 0.45],
    [200, 0.3],
    [500, 0.2],
    [1200, 0.13],
    [2500, 0.09],
    [Number.POSITIVE_INFINITY, 0.06],
  ],
};

const desktopTable: ScaleTable = {
  area: 1280 * 800,
  scales: [
    [40, 1],
    [100, 0.7],
    [250, 0.5],
    [600, 0.35],
    [1500, 0.22],
    [3000, 0.15],
    [Number.POSITIVE_INFINITY, 0.1],
  ],
};

export function initialScale(nodeCount: number, isMobile: boolean, width: number, height: number): number {
  const { area, scales } = isMobile ? mobileTable : desktopTable;
  const [, scale] = scales.find(([count]) => nodeCount <= count)!;
  const growth = Math.sqrt((width * height) / area);
  return Math.min(scale * Math.min(Math.max(growth, 0.8), 2), 1.2);
}
