import { placeKeeping } from './placeKeeping';

const pending = new Set<() => void>();

/** Tells how to do at once what is put off and will move the note's text. Answers how to take that back. */
export function putOffLayout(finish: () => void): () => void {
  pending.add(finish);
  return () => pending.delete(finish);
}

/** Before the host is told where something stands: it must stay there. */
export function finishLayout(): void {
  // Another width or zoom adds to what is put off.
  placeKeeping.catchUp?.();
  for (const finish of pending) {
    pending.delete(finish);
    finish();
    placeKeeping.catchUp?.();
  }
}
