import type { Untie } from './NoteLife';
import { runAll } from './runAll';

/** A field, menu, picker or panel in which somebody is writing something for the note. */
export interface OpenEdit {
  /**
   * Puts what is written so far into the note, and stays open. May run often, also with nothing new. A form
   * that waits for "OK" has none.
   */
  write?(): void;
  close(): void;
}

/** What a person is writing beside the note's text. It belongs to the note as much as the text does. */
export class OpenEdits {
  private readonly edits = new Set<OpenEdit>();

  open(edit: OpenEdit): Untie {
    // The same field may appear twice, each time with its own end.
    const opened: OpenEdit = { write: () => edit.write?.(), close: () => edit.close() };
    this.edits.add(opened);
    return () => void this.edits.delete(opened);
  }

  /** The host saves: what is written must be in the note, and nobody may be interrupted. */
  write(): void {
    runAll([...this.edits].map(edit => () => edit.write?.()));
  }

  /** The note ends, or may no longer be written in. Writes, then closes, the latest first. */
  close(): void {
    const latestFirst = [...this.edits].reverse();
    runAll(
      latestFirst.flatMap(edit => {
        // One that went with a later one has nothing to write any more.
        const ifOpen = (run: () => void) => () => this.edits.has(edit) && run();
        return [ifOpen(() => edit.write?.()), ifOpen(() => this.edits.delete(edit) && edit.close())];
      }),
    );
  }
}
