export type Deadline = Pick<IdleDeadline, 'timeRemaining'>;

function shortSlice(): Deadline {
  const start = performance.now();
  return { timeRemaining: () => Math.max(0, 50 - (performance.now() - start)) };
}

/** Calls back when the page has nothing else to do. Where the web view can't tell, or never rests: soon. */
export function whenIdle(run: (deadline: Deadline) => void): void {
  if (typeof requestIdleCallback !== 'function') setTimeout(() => run(shortSlice()), 1);
  else requestIdleCallback(deadline => run(deadline.didTimeout ? shortSlice() : deadline), { timeout: 200 });
}
