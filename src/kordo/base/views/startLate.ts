import { noteLives } from '../editor/noteLives';

const longestPause = 30_000;

/**
 * Starts what a note needs only once its first text is there: the code comes with the components. A fetch that fails
 * is tried again. Answers what ends it.
 */
export function startLate(load: () => Promise<() => () => void>): () => void {
  let end: (() => void) | undefined;
  let isOver = false;
  const fetchIt = async (pause: number) => {
    try {
      const start = await load();
      if (!isOver) end = start();
    } catch {
      if (!isOver) noteLives.current.setTimeout(() => void fetchIt(Math.min(2 * pause, longestPause)), pause);
    }
  };
  void fetchIt(500);
  return () => {
    isOver = true;
    end?.();
  };
}
