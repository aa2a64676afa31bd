import { noteLives } from '../editor/noteLives';

const longestPause = 30_000;

/** Fetches code for `use`. A fetch that fails is tried again, ever more seldom. Answers what gives it up. */
export function fetchPatiently<Piece>(load: () => Promise<Piece>, use: (piece: Piece) => void): () => void {
  let isOver = false;
  const fetchIt = async (pause: number) => {
    try {
      const piece = await load();
      if (!isOver) use(piece);
    } catch {
      if (!isOver) noteLives.current.setTimeout(() => void fetchIt(Math.min(2 * pause, longestPause)), pause);
    }
  };
  void fetchIt(500);
  return () => {
    isOver = true;
  };
}

/**
 * Starts what a note needs only once its first text is there: the code comes with the components. Answers what ends it.
 */
export function startLate(load: () => Promise<() => () => void>): () => void {
  let end: (() => void) | undefined;
  const giveUp = fetchPatiently(load, start => {
    end = start();
  });
  return () => {
    giveUp();
    end?.();
  };
}
