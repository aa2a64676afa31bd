import type { NoteLife, Untie } from '../../../common/note/NoteLife';

/**
 * The host asks at every letter that its user types: only the last of a burst is looked for. `begin` takes the marks of
 * the search before, and answers what sets the new ones, if anything does. They lock the texts, so whoever turns to a
 * text in the meantime, or writes on in one, calls the search off.
 */
export function searchSoon(life: NoteLife, begin: () => (() => void) | undefined): Untie {
  const ties: Untie[] = [];
  const stop = () => {
    for (const untie of ties.splice(0)) untie();
  };
  const callOff = (event: Event) => {
    if ((event.composedPath()[0] as HTMLElement).isContentEditable) stop();
  };
  ties.push(
    life.listen(document, 'focusin', callOff, true),
    life.listen(document, 'beforeinput', callOff, true),
    life.setTimeout(() => {
      const mark = begin();
      if (!mark) return stop();
      const run = () => {
        stop();
        mark();
      };
      ties.push(life.setTimeout(run, 100));
    }, 500),
  );
  return stop;
}
