/*
 * Plays the page and its host against `NoteLives`, the open edits, the access and `ChangeNotice`,
 * and checks that what somebody writes reaches the note first and the host after it. In `page`,
 * the host answers a notice by having the open edits write and then keeping the note's text. Time
 * is faked, so a wait of 250 ms is stepped over, not sat through. The last test runs random rows
 * of steps beside a simple model of two fields and compares the two after each step.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ChangeNotice } from './ChangeNotice';
import { NoteLives } from './NoteLives';

// The expectations on timing read `performance.now()`, so that clock has to move along with the
// faked timers.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page with one note, a title that somebody writes in, and a host that saves when it is told of a change. */
function page() {
  const lives = new NoteLives();
  const note = { text: '' };
  const saves: string[] = [];
  const notice = new ChangeNotice<string>(
    lives,
    () => {
      // This comes before the text is read: until then, what is in the open field isn't in the
      // note.
      lives.current.edits.write();
      saves.push(note.text);
    },
    { wait: 250 },
  );
  const field = { text: '', isOpen: false };
  const open = () => {
    field.isOpen = true;
    const untie = lives.current.edits.open({
      write() {
        // The host's answer to a notice runs this as well. If it noted a change with nothing new,
        // each notice would bring about the next.
        if (note.text === field.text) return;
        expect(lives.current.stands).toBe(true);
        note.text = field.text;
        notice.note('title');
      },
      close() {
        field.isOpen = false;
        untie();
      },
    });
  };
  // The field isn't opened again here, so a test can still see that the change of notes closed it.
  const begin = () => {
    lives.begin().access.setByHost(true);
    lives.current.stand();
  };
  begin();
  open();
  return { lives, note, saves, notice, field, begin, open };
}

test('a save holds what is being written, and leaves its field open', () => {
  const { lives, note, field } = page();
  field.text = 'Bees';
  lives.current.edits.write();
  expect([note.text, field.isOpen]).toEqual(['Bees', true]);
});

test.each(['another note', 'cleanup', 'the host makes it read-only', 'a search locks it'])(
  'what is being written when the note goes is written, closed and told: %s',
  async way => {
    const { lives, note, saves, field, begin } = page();
    field.text = 'Bees';
    if (way === 'another note') begin();
    else if (way === 'cleanup') lives.end();
    else if (way === 'a search locks it') lives.current.access.lock();
    else lives.current.access.setByHost(false);
    // Checked before any time passes: writing and closing happen within the call that ends or
    // locks the note. The `note` object outlasts a change of notes, so its text can still be read.
    expect([note.text, field.isOpen]).toEqual(['Bees', false]);
    await vi.advanceTimersByTimeAsync(300);
    expect(saves).toEqual(['Bees']);
  },
);

test('a burst is told once, and not at all when the host has read the note meanwhile', async () => {
  const { notice, saves } = page();
  notice.note('a');
  notice.note('b');
  // "a" and "b" share one wait and give one save. "c" is noted later, but `saved` drops it before
  // its own 250 ms are over, so the count stays at 1.
  await vi.advanceTimersByTimeAsync(300);
  notice.note('c');
  notice.saved();
  await vi.advanceTimersByTimeAsync(300);
  expect(saves).toHaveLength(1);
});

test('what changes while the host is told is told next', async () => {
  const told: string[][] = [];
  const notice = new ChangeNotice<string>(
    new NoteLives(),
    details => {
      told.push([...details]);
      if (told.length === 1) notice.note('b');
    },
    { wait: 250 },
  );
  notice.note('a');
  // Long enough for two waits, one after the other: "a" is told at 250, and "b", noted during that
  // call, by 500.
  await vi.advanceTimersByTimeAsync(600);
  expect(told).toEqual([['a'], ['b']]);
});

test.each([
  ['what waits', ''],
  ['what is being written', 'Bees'],
])('a page that is put away tells at once %s', (_what, text) => {
  const { notice, saves, field } = page();
  if (text) field.text = text;
  else notice.note('a');
  // The page is still visible at this event, so nothing may be told yet.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(saves).toEqual([]);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  // Undone before the expectations, so that one that fails doesn't leave the document hidden for
  // later tests.
  vi.restoreAllMocks();
  expect(saves).toEqual([text]);
  expect(field.isOpen).toBe(true);
});

test('whoever asks hears each time the answer is another one, for each note', () => {
  const { lives, begin } = page();
  const heard: boolean[] = [];
  lives.onAccess(() => heard.push(lives.current.access.canWrite));
  const { access } = lives.current;
  const unlock = access.lock();
  access.setByHost(false);
  unlock();
  access.setByHost(true);
  begin();
  // The lock gives the first false. Forbidding and unlocking leave the answer at false, so neither
  // is heard. Allowing gives true, the end of the old note false, and the host's leave for the new
  // one true.
  expect(heard).toEqual([false, true, false, true]);
});

// The changes come at 0, 100 and so on up to 1900. With a wait alone, each puts the notice off,
// until 1900 + 250 = 2150. With a `maxWait` of 1000, the change at 0 is told at 1000, and the one
// at 1000 at 2000.
test.each([
  [{ wait: 250 }, [2150]],
  [{ wait: 250, maxWait: 1000 }, [1000, 2000]],
  [{ wait: 250, leading: true, maxWait: 500 }, [0, 500, 1000, 1500, 2000]],
])('who writes without a pause for two seconds: the host is told by %o', (timing, expected) => {
  const told: number[] = [];
  const notice = new ChangeNotice<string>(new NoteLives(), () => told.push(performance.now()), timing);
  // A first notice that is long over, so that `leading` is tested after a pause and not just on a
  // fresh object.
  notice.note('long before');
  vi.advanceTimersByTime(5000);
  told.length = 0;
  const start = performance.now();
  for (let change = 0; change < 20; change++) {
    notice.note('a');
    vi.advanceTimersByTime(100);
  }
  vi.advanceTimersByTime(5000);
  expect(told.map(time => Math.round(time - start))).toEqual(expected);
});

/**
 * "type" stands here three times to be drawn more often than the others.
 */
const rowSteps = 'type type type other save wait long lock unlock allow forbid hide next end'.split(' ');

test.each([{ wait: 250 }, { wait: 250, maxWait: 1000 }, { wait: 250, leading: true, maxWait: 250 }])(
  'all that one could write is known to the host, in any row of steps: %o',
  timing => {
    // Without `size`, fast-check would mostly draw rows much shorter than `maxLength` allows.
    fc.assert(
      fc.property(fc.array(fc.constantFrom(...rowSteps), { maxLength: 25, size: 'max' }), steps => {
        const lives = new NoteLives();
        // By note, and by field: what was typed, what is in the note, and what the host has read.
        let typed = ['', ''];
        let written = ['', ''];
        let read = '';
        const notice = new ChangeNotice(
          lives,
          () => {
            lives.current.edits.write();
            read = written.join();
          },
          timing,
        );
        const open = [false, false];
        const show = (field: number) => {
          if (open[field] || !lives.current.access.canWrite) return;
          open[field] = true;
          const untie = lives.current.edits.open({
            write() {
              if (written[field] === typed[field]) return;
              // A lock, a ban or the end of the note makes open fields write, and that has to
              // happen while the note can still be written in.
              expect(lives.current.access.canWrite).toBe(true);
              written[field] = typed[field];
              notice.note(undefined);
            },
            close() {
              open[field] = false;
              untie();
            },
          });
        };
        const begin = () => {
          lives.begin().access.setByHost(true);
          // Only after `begin`, as fields of the note before may still write into the old lists.
          // Two empty fields joined give ",", so the host starts out knowing everything.
          [typed, written, read] = [['', ''], ['', ''], ','];
          lives.current.stand();
        };
        const expectKnown = () => expect(read).toBe(typed.join());
        begin();
        let unlocks: (() => void)[] = [];
        let isAllowed = true;
        let count = 0;
        let unreadSince = 0;
        for (const step of steps) {
          const { access, edits } = lives.current;
          if (step === 'type' || step === 'other') {
            const field = Number(step === 'other');
            show(field);
            if (!open[field]) continue;
            // Starts the clock only if the host was up to date, so that later typing doesn't hide
            // how long the first change has waited.
            if (read === written.join()) unreadSince = performance.now();
            typed[field] += `${++count}`;
            // The other field writes only when it is asked to.
            if (!field) edits.write();
          } else if (step === 'save') {
            edits.write();
            read = written.join();
            notice.saved();
          } else if (step === 'wait') vi.advanceTimersByTime(200);
          else if (step === 'long') vi.advanceTimersByTime(260);
          else if (step === 'lock') unlocks.push(access.lock());
          else if (step === 'unlock') unlocks.pop()?.();
          else if (step === 'allow') access.setByHost(true);
          else if (step === 'forbid') access.setByHost(false);
          else if (step === 'hide') {
            const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
            document.dispatchEvent(new Event('visibilitychange'));
            hidden.mockRestore();
          } else {
            lives.end();
            // Without any time passing, and before `begin` replaces the lists that it compares.
            expectKnown();
            // These locks belonged to the note that ended; the new one starts without any.
            unlocks = [];
            begin();
          }
          if (step === 'allow' || step === 'forbid') isAllowed = step === 'allow';
          if (step === 'next' || step === 'end') isAllowed = true;
          expect(lives.current.access.canWrite).toBe(isAllowed && !unlocks.length);
          // After "long", the host has read what is in the note, though the other field may still
          // hold more. Only "save" and "hide" also fetch that.
          if (step === 'long' || step === 'hide') expect(read).toBe(written.join());
          if (step === 'save' || step === 'hide') expectKnown();
          if (timing.maxWait && read !== written.join())
            expect(performance.now() - unreadSince).toBeLessThan(timing.maxWait);
          expect(open.some(Boolean) && !lives.current.access.canWrite).toBe(false);
        }
        lives.end();
        expectKnown();
        // A timer left over from the last note would run now, and must not change what the host
        // knows.
        vi.advanceTimersByTime(5000);
        expectKnown();
      }),
    );
  },
);
