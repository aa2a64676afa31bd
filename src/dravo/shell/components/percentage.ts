/** Rounded down, yet 0.57 is 57% though a hundred times it falls just short of that. */
export const percentage = (scale: number): string => `${Math.floor(scale * 100 + 1e-6)}%`;
