import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';

const quiet = 250;
const longest = 15_000;

/** Where a change came from, by the name under which the host hears of it. */
export type ChangeSource = 'fromSyncYDoc' | 'fromInitYDoc' | 'fromLocalUser';

const noSources = (): Record<ChangeSource, boolean> => ({
  fromSyncYDoc: false,
  fromInitYDoc: false,
  fromLocalUser: false,
});

let sources = noSources();
let firstChangeAt = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

function end(): void {
  firstChangeAt = 0;
  sources = noSources();
}

/**
 * The page's changes, gathered so that the host is told once for all of a short while. What is gathered
 * outlives the note's editor state.
 */
export const changeBurst = {
  /** `isEmpty` is asked when the host is told. */
  note(source: ChangeSource, isEmpty: () => boolean): void {
    sources[source] = true;
    const now = Date.now();
    firstChangeAt ||= now;
    if (timer !== undefined) return;
    const deadline = Math.min(now + quiet, firstChangeAt + longest);
    timer = setTimeout(() => {
      timer = undefined;
      if (Date.now() < deadline) {
        changeBurst.note(source, isEmpty);
        return;
      }
      const told = sources;
      end();
      // What the page has only drawn anew from the shared document, nobody has to save.
      if (told.fromInitYDoc && !told.fromLocalUser) return;
      const info = { isEmpty: isEmpty(), module: 'content', ...told, fromInitYDoc: false };
      HostNotifier.send('contentChanged', info);
    }, deadline - now);
  },

  cancel(): void {
    clearTimeout(timer);
    timer = undefined;
    end();
  },
};

// Told later, a change would pass for one of the next note.
noteLives.onEveryEnd(changeBurst.cancel);
