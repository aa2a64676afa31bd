/** Calls back when the page has nothing else to do. Where the web view can't tell, or never rests: soon. */
export function whenIdle(run: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: 100 });
  else setTimeout(run, 1);
}
