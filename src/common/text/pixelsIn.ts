/** How many pixels a unit of length has, in text of the usual size. Office programs measure on paper. */
export const pixelsIn: Record<string, number> = {
  px: 1,
  pt: 4 / 3,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 9.6 / 2.54,
  em: 16,
  rem: 16,
  ex: 8,
};
