import { withOwnBuiltins } from './builtins';

/** Runs a piecewise task to its end in one go. */
export function finish<T>(task: Generator<void, T>): T {
  for (;;) {
    const step = task.next();
    if (step.done) return step.value;
  }
}

const sliceLength = 30;
const pause = 5;

/**
 * Runs a piecewise task in slices short enough for the page to stay usable, and says false when it
 * hasn't ended after `longest` milliseconds: pages can grow faster than they are read.
 */
export function runInSlices(
  task: Generator<void, void>,
  longest: number,
  done: (ended: boolean) => void,
  failed: (error: unknown) => void,
): void {
  const deadline = performance.now() + longest;
  const slice = withOwnBuiltins(() => {
    try {
      const end = performance.now() + sliceLength;
      while (performance.now() < end) if (task.next().done) return done(true);
      if (performance.now() > deadline) return done(false);
      setTimeout(slice, pause);
    } catch (error) {
      failed(error);
    }
  });
  slice();
}
