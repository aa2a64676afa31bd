/*
 * Drives one `Editor` through a repeatable random row of steps and checks each answer against a
 * model kept here. The model is the present note, the word lists it has held, and what the host
 * should know of its changes. `run` opens a first note, since the steps read the model, then draws
 * steps from `hostSteps` and from the writing or reading steps that fit the note. `nextNote`
 * replaces the model, `changed` adds to it, and `save` compares it with what the editor stores.
 * Words are compared as sorted lists, so their order in the note doesn't matter.
 */
import { expect } from 'vitest';
import type { Editor, Note } from './Editor.ts';

/** Every word names its note, so that a stranger shows. */
const wordsIn = (text: string): string[] => text.split(/\s+/).filter(Boolean).sort();

/**
 * The state stays within 32 bits through `| 0` and `Math.imul`, and `>>> 0` makes the result
 * unsigned before the division. So each number is at least 0 and below 1, which `pick` needs to
 * stay within its list, and the same seed gives the same numbers.
 */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** A random row of host calls, keys and clicks, and what the editor must answer after each. */
export class Row {
  /**
   * A step is added before it runs, so after a failure the last step named is the one that failed,
   * perhaps followed by the notes it opened.
   */
  readonly done: string[] = [];
  private readonly random: () => number;
  private count = 0;
  private note!: Note;
  /** The words that the note held after each change, the present ones last. */
  private states: string[][] = [];
  /** Whether the host has a change to read; unknown when an undo may have led back to what it has. */
  private unread: boolean | undefined = false;
  /**
   * True until the first `changed` of a note, and a save doesn't reset it. `unread === false` is
   * weaker: it also holds for a note that was written in and then saved.
   */
  private isUntouched = true;
  private isDark = false;

  constructor(
    private readonly editor: Editor,
    seed: number,
  ) {
    this.random = randomFrom(seed);
  }

  async run(length: number): Promise<void> {
    await this.nextNote();
    for (let step = 0; step < length; step++) {
      // Chosen anew for each step, since the step before may have opened another note or switched
      // `readOnly`.
      const own = this.note.readOnly ? this.readingSteps : this.writingSteps;
      // Nearly half of the steps lead to another note: drawn evenly, they would leave none for more than two.
      const isLast = this.random() < 0.2;
      const steps = Object.entries({ ...this.hostSteps, ...own });
      // The names decide here: a step whose name contains "note" counts as leading to another
      // note, so renaming one can move it to the other group. Adding or reordering steps changes
      // what a given seed draws.
      const [name, run] = this.pick(steps.filter(([name]) => name.includes('note') === isLast));
      this.done.push(name);
      await run();
    }
    this.done.push('last save');
    await this.save();
  }

  private readonly hostSteps = {
    save: () => this.save(),
    'next note': () => this.nextNote(),
    'cleanup, next note': async () => {
      await this.editor.call('cleanup');
      expect(await this.saved(), 'a save after cleanup').toBeUndefined();
      await this.nextNote();
    },
    'two notes at once': async () => {
      // This first note never enters the model, so the words of the second alone must be stored
      // and shown, even if the first is still loading.
      await this.editor.setup(this.newNote());
      await this.nextNote();
    },
    'unreadable note, next note': async () => {
      const { unreadable } = this.editor;
      if (!unreadable) return;
      const atOnce = await this.editor.setup(this.newNote(), unreadable);
      // Both the answer in the same turn and a later one must fail, or the host would overwrite a
      // note that the editor couldn't show.
      expect([await this.wordsOf(atOnce), await this.saved()], 'saves of it').toEqual([undefined, undefined]);
      await this.nextNote();
    },
    'dark or light': async () => {
      this.isDark = !this.isDark;
      await this.editor.exec('darkmode', String(this.isDark));
    },
    'read-only or not': async () => {
      this.note.readOnly = !this.note.readOnly;
      await this.editor.setReadOnly(this.note.readOnly);
    },
    search: async () => {
      await this.editor.search(this.pick(this.note.words));
      await this.editor.endSearch();
    },
    'search, next note': async () => {
      await this.editor.search(this.pick(this.note.words));
      await this.nextNote();
    },
    snapshot: async () => {
      // An earlier snapshot of the same note may have left this notification, and the wait below
      // would then end at once.
      await this.editor.forget('snapshotReady');
      await this.editor.exec('snapshotStart', { title: 'Note' });
      await expect.poll(() => this.editor.told()).toContain('snapshotReady');
      await this.editor.exec('snapshotFinish');
    },
    'half a snapshot, next note': async () => {
      await this.editor.exec('snapshotStart', { title: 'Note' });
      await this.nextNote();
    },
  };

  private readonly writingSteps = {
    write: () => this.write(),
    'write and save': async () => {
      await this.write();
      await this.save();
    },
    'save while writing': async () => {
      await this.type();
      await expect.poll(() => this.saved()).toEqual(this.words);
      await this.editor.finishWriting();
      // The polling has read the content while changes were still coming in, so `save` can't
      // foretell what `hasChanges` answers.
      this.unread = undefined;
    },
    'next note while writing': async () => {
      await this.type();
      await this.nextNote();
    },
    'write and undo': async () => {
      await this.write();
      // Joined to strings, the lists can be compared by value. The present state is left out, so
      // an undo that changes nothing doesn't count as a step back.
      const before = this.states.slice(0, -1).map(String);
      let reached = -1;
      // The editor decides how much of the typing is one step.
      for (let tries = 0; tries < 20 && reached < 0; tries++) {
        await this.editor.exec('undo');
        reached = before.lastIndexOf(String(await this.saved()));
      }
      expect(reached, `undo leads to ${await this.saved()}, which never was`).not.toBe(-1);
      // Forgets the undone states. With three states and an undo that leads to the first,
      // `reached` is 0 and one state remains, which `words` then returns.
      this.states.length = reached + 1;
      this.unread = undefined;
    },
    'cut and paste': async () => {
      const word = this.pick(this.note.words);
      this.changed(this.words);
      const paste = await this.editor.cut(word);
      await expect.poll(() => this.saved()).not.toContain(word);
      // What the cut leaves is taken from the editor's answer. From [A] the states grow to [A, A],
      // then [A, A, C], and `at(-2)` below finds A again as what the paste must restore.
      this.states.push((await this.saved())!);
      await paste();
      await this.editor.finishWriting();
      this.changed(this.states.at(-2)!);
      await expect.poll(() => this.saved()).toEqual(this.words);
      this.unread = undefined;
    },
    'next note before an answer': async () => {
      const answer = await this.editor.ask(this.pick(this.note.words), `stranger${++this.count}`);
      await this.nextNote();
      // The late answer carries a stranger's word. If it got into the new note, the next `save`
      // would find a word too many, and `run` ends with one.
      await answer();
    },
  };

  private readonly readingSteps = {
    'try to write': async () => {
      const before = await this.editor.call('queryCommandValue', 'content');
      // The query above has handed over the content, so a change that was unread may now count as
      // read. If there was none, there must still be none after the keys.
      this.unread = this.unread === false ? false : undefined;
      const word = this.pick(this.note.words);
      await this.editor.press(word);
      await this.editor.press(word);
      for (const key of ['x', 'Enter', 'Tab', 'Backspace', 'Delete', 'Control+z', 'Control+b', 'Escape'])
        await this.editor.page.keyboard.press(key);
      const box = await this.editor.page.$('vq-note [class*=todo]:not(ul), vq-note [type=checkbox]');
      const place = await box?.boundingBox();
      if (place) await this.editor.page.mouse.click(place.x + 6, place.y + 10);
      const stored = (answer: string) => JSON.parse(answer).value.replace(/<img[^>]*>/g, '');
      expect(stored(await this.editor.call('queryCommandValue', 'content'))).toBe(stored(before));
    },
    'follow the link': async () => {
      const address = this.editor.page.url();
      await this.editor.forget('openLink');
      await this.editor.press(this.note.link);
      // Without this wait, a second `openLink` still on a timer would escape the count below. One
      // notification or none is accepted.
      await this.editor.hearOut();
      await this.save();
      expect(this.editor.page.url()).toBe(address);
      expect((await this.editor.told()).filter(name => name === 'openLink').length).toBeLessThan(2);
    },
  };

  private get words(): string[] {
    return this.states.at(-1)!;
  }

  private pick<Item>(items: Item[]): Item {
    return items[Math.floor(this.random() * items.length)];
  }

  /**
   * For a count of 5 the words are n5a, n5b and n5c, and the link is n5link. The count also
   * numbers typed words and strangers, so no number comes twice in a row. About a quarter of the
   * notes are read-only.
   */
  private newNote(): Note {
    const name = `n${++this.count}`;
    const words = ['a', 'b', 'c'].map(letter => name + letter);
    return { guid: name, words, link: `${name}link`, readOnly: this.random() < 0.25 };
  }

  private async nextNote(): Promise<void> {
    const { editor } = this;
    const note = this.newNote();
    this.done.push(`(${note.guid}${note.readOnly ? ', read-only' : ''})`);
    [this.note, this.states] = [note, [[...note.words, note.link].sort()]];
    [this.unread, this.isUntouched] = [false, true];
    const atOnce = await this.wordsOf(await editor.setup(note));
    // An editor that is still loading may fail this first save, but if it answers, the answer must
    // already be the new note.
    if (atOnce) expect(atOnce, 'a save straight after setup').toEqual(this.words);
    await expect.poll(() => this.saved(), { message: 'the note stands' }).toBeDefined();
    await editor.exec('undo');
    expect(await this.saved(), 'a new note, with nothing to undo').toEqual(this.words);
    // Finds the note names in the visible text: n5a and n5link both give n5. Polled, because the
    // note before may stay on screen for a moment.
    const shown = async () => (await editor.page.innerText('body')).match(/n\d+(?=[a-z])/g) ?? [];
    await expect
      .poll(async () => [...new Set(await shown())], { message: 'notes shown' })
      .toEqual([note.guid]);
  }

  private async type(): Promise<void> {
    const word = `${this.note.guid}t${++this.count}`;
    await this.editor.putCaretAfter(this.pick(this.note.words));
    // Forgotten just before the keys, so that the `contentChanged` which `save` waits for belongs
    // to this typing.
    await this.editor.forget('contentChanged');
    await this.editor.page.keyboard.type(` ${word}`);
    this.changed([...this.words, word].sort());
  }

  private async write(): Promise<void> {
    await this.type();
    await this.editor.finishWriting();
  }

  private changed(words: string[]): void {
    this.states.push(words);
    [this.unread, this.isUntouched] = [true, false];
  }

  private async save(): Promise<void> {
    const { editor } = this;
    if (this.unread) await expect.poll(() => editor.told()).toContain('contentChanged');
    if (this.isUntouched) expect(await editor.told(), 'only looked at').not.toContain('contentChanged');
    const hasChanges = await editor.hasChanges();
    // An unknown `unread` skips only this comparison. The words are still compared below, and
    // after that the host has read everything.
    if (this.unread !== undefined) expect(hasChanges, 'has changes').toBe(this.unread);
    // Dark mode may load the note anew, and until then a save fails.
    await expect.poll(() => this.saved()).toBeDefined();
    expect(await this.saved()).toEqual(this.words);
    this.unread = false;
  }

  private async saved(): Promise<string[] | undefined> {
    return this.wordsOf(await this.editor.call('queryCommandValue', 'content'));
  }

  /** Nothing if the save failed. */
  private async wordsOf(answer: string | undefined): Promise<string[] | undefined> {
    // An empty answer and a JSON null both end up without `success`, and so count as a failed
    // save.
    const { success, value } = JSON.parse(answer || '{}') ?? {};
    return success ? wordsIn(await this.editor.textOf(value)) : undefined;
  }
}
