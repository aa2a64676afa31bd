/** How many of the screen's pixels one of the page's is wide. */
export const getDevicePixelRatio = (): number => window.devicePixelRatio || 1;
