/*
 * Checks how notes are kept as files, on real temporary folders that each test makes anew.
 * `openFolder` gives two sample notes; the tests change them through `update`, or behind its back
 * by writing to the folder, and read them again to see whose text stands. What decides is `from`:
 * the writer, the count of its writes and the `updated` it has seen.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { Conflict, NotesFolder } from './notesFolder.mjs';

async function openFolder() {
  const samples = mkdtempSync(path.join(tmpdir(), 'samples-'));
  for (const [guid, updated] of [
    ['older', 1],
    ['newer', 2],
  ])
    writeFileSync(
      path.join(samples, `${guid}.json`),
      JSON.stringify({ guid, title: guid, vqml: '<vq-note></vq-note>', updated }),
    );
  // The inner `notes` folder must not exist yet, or `prepare` would copy no samples. They have no
  // seal until it gives them one, which keeps the dates 1 and 2 that the order of the list rests
  // on.
  const notes = new NotesFolder(path.join(mkdtempSync(path.join(tmpdir(), 'notes-')), 'notes'));
  await notes.prepare(samples);
  return notes;
}

const titles = async (notes: NotesFolder) => (await notes.list()).map(({ title }) => title);

test('what another program has written in a note is a conflict, whatever it left as it was', async () => {
  const notes = await openFolder();
  const note = await notes.read('older');
  const from = (count: number) => ({ writer: 'a', count, updated: note.updated });
  await notes.update('older', { vqml: 'mine', from: from(1) });
  const file = notes.fileOf('older');
  // The old seal no longer fits the text, so `read` takes the file's time as `updated` and empties
  // `writes`. Otherwise writer `a` would count as the last one and could go on with count 2.
  writeFileSync(file, readFileSync(file, 'utf8').replace('mine', 'theirs'));
  await expect(notes.update('older', { vqml: 'more', from: from(2) })).rejects.toThrow(Conflict);
  const { updated, vqml } = await notes.read('older');
  expect(vqml).toBe('theirs');
  expect(
    await notes.update('older', { vqml: 'after', from: { writer: 'b', count: 1, updated } }),
  ).toBeTruthy();
});

test('the shelf holds notes only, each under its own name', async () => {
  const notes = await openFolder();
  expect(await titles(notes)).toEqual(['newer', 'older']);
  const put = (name: string, text: string) => writeFileSync(path.join(notes.folder, name), text);
  // The title that is no text and the list without `vqml` fail `isNote`, and `{` can't be parsed:
  // `read` gives null for each. The copy still says `older` inside, but goes by its file name.
  put('settings.json', '{"title": {"en": "x"}, "vqml": ""}');
  put('list.json', '[1]');
  put('broken.json', '{');
  put('copied.json', readFileSync(notes.fileOf('older'), 'utf8'));
  expect((await notes.list()).map(({ guid }) => guid).sort()).toEqual(['copied', 'newer', 'older']);
});

test('neither a failed write nor a killed server leaves a draft', async () => {
  const notes = await openFolder();
  // A folder in the file's place lets the draft be written in full, and makes the `rename` fail.
  mkdirSync(notes.fileOf('taken'));
  await expect(notes.writeFile(notes.fileOf('taken'), 'text')).rejects.toThrow();
  // As on a disk that is full: the note stays as it was.
  async function* breaksOff() {
    yield '{"title": ';
    throw new Error('ENOSPC');
  }
  const file = notes.fileOf('older');
  const before = readFileSync(file, 'utf8');
  await expect(notes.writeFile(file, breaksOff())).rejects.toThrow('ENOSPC');
  expect(readFileSync(file, 'utf8')).toBe(before);
  const drafts = () => readdirSync(notes.folder).filter(name => name.endsWith('.draft'));
  expect(drafts()).toEqual([]);
  writeFileSync(path.join(notes.folder, 'older.json.11111111-2222-3333-4444-555555555555.draft'), '{');
  await notes.prepare(notes.folder);
  expect(drafts()).toEqual([]);
});

test('writes that come at once, overtake each other, fail or are late take their turns', async () => {
  const notes = await openFolder();
  const { guid, updated } = await notes.create({ title: 'Bees', vqml: '' });
  const write = (writer: string, count: number, vqml: unknown, seen = updated) =>
    notes.update(guid, { vqml, from: { writer, count, updated: seen } }).then(
      () => 'taken',
      error => (error instanceof Conflict ? 'refused' : error.name),
    );
  const stored = async () => (await notes.read(guid))?.vqml;
  // All have seen the same version and take turns in this order: a2 is stored; a1 has a lower
  // count and is answered without a write; b1 comes from an old version; a3 is no text, fails and
  // leaves no count; a4 goes on from a2, as `a` wrote last; b2 fares like b1.
  const answers = [write('a', 2, 'a2'), write('a', 1, 'a1'), write('b', 1, 'b1'), write('a', 3, 3)];
  expect(await Promise.all([...answers, write('a', 4, 'a4'), write('b', 2, 'b2')])).toEqual([
    'taken',
    'taken',
    'refused',
    'SyntaxError',
    'taken',
    'refused',
  ]);
  expect(await stored()).toBe('a4');
  // Another goes on from there: what the first had still under way neither comes back nor counts as refused.
  expect(await write('b', 3, 'b3', (await notes.read(guid)).updated)).toBe('taken');
  // `writes` now holds b3 and a4. So a4 is known and changes nothing, while a5 is new, comes from
  // an old version, and `a` is no longer the last writer.
  expect(await write('a', 4, 'a4')).toBe('taken');
  expect(await write('a', 5, 'a5')).toBe('refused');
  expect(await stored()).toBe('b3');
  // A write that was on its way to a deleted note makes no new one.
  const late = [notes.remove(guid), write('b', 4, 'b4'), notes.writeShared(guid, Buffer.from('x'))];
  // After the removal `update` finds no note and answers null, which counts as taken here.
  expect(await Promise.all(late)).toEqual([undefined, 'taken', false]);
  expect(readdirSync(notes.folder).filter(name => name.startsWith(guid))).toEqual([]);
});

test('a closing window that sends once more what is stored leaves the next one its version', async () => {
  const notes = await openFolder();
  const write = async (writer: string, count: number, vqml: string, updated: number) => {
    await notes.update('older', { vqml, from: { writer, count, updated } });
    return (await notes.read('older')).updated;
  };
  const seen = await write('closed', 1, 'a', 1);
  // The same text keeps `updated` but records count 2. So `next` can write on from `seen`, and the
  // late count 1 is dropped.
  expect(await write('closed', 2, 'a', 1)).toBe(seen);
  await write('next', 1, 'ab', seen);
  // What the closed one had sent before may come last.
  await write('closed', 1, 'old', 1);
  expect((await notes.read('older'))?.vqml).toBe('ab');
});

test.each([
  [false, false],
  [false, true],
  [true, false],
  [true, true],
])(
  'over a newer version goes only what is shared by both: the note %s, the writer %s',
  async (shared, knows) => {
    const notes = await openFolder();
    const { updated } = await notes.read('older');
    const from = (writer: string, isShared: boolean) => ({ writer, count: 1, updated, shared: isShared });
    await notes.update('older', { vqml: 'theirs', shared, from: from('a', false) });
    // Writer `b` has seen the version before the one of `a` and isn't the last writer, so it gets
    // in only if both its `from` and the stored note say `shared`.
    const late = notes.update('older', { vqml: 'mine', from: from('b', knows) });
    await (shared && knows ? late : expect(late).rejects.toThrow(Conflict));
    expect((await notes.read('older')).vqml).toBe(shared && knows ? 'mine' : 'theirs');
  },
);
