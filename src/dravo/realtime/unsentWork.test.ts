/*
 * Checks that text which the service still lacks can be restored from localStorage into another
 * document of the same note. The first test plays random steps in three windows against one
 * service document, then opens one more window and looks there for each word written. The second
 * fills the storage and expects a change to be kept all the same.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate } from 'yjs';
import type { Editor } from '../base/editor/Editor';
import { UnsentWork } from './UnsentWork';

const step = fc.record({
  window: fc.nat(2),
  act: fc.constantFrom('write', 'write', 'store', 'open anew'),
});

test('whatever windows write, store and close: what the service lacks is in the browser', () => {
  // Counts on across runs, because storage is cleared only after the last one and each run needs a
  // note of its own.
  let notes = 0;
  fc.assert(
    fc.property(fc.array(step, { maxLength: 20, size: 'max' }), steps => {
      const editor = { config: { note: { guid: `unsent ${++notes}` }, user: {} } } as Editor;
      const service = new Doc();
      const open = () => {
        const doc = new Doc();
        applyUpdate(doc, encodeStateAsUpdate(service));
        const unsent = new UnsentWork(editor, doc);
        unsent.restore();
        return { doc, unsent };
      };
      const windows = [open(), open(), open()];
      for (const [number, { window, act }] of steps.entries()) {
        const { doc, unsent } = windows[window];
        if (act === 'write') {
          doc.getText().insert(0, `[${number}]`);
          unsent.keepChanges();
        } else if (act === 'store') {
          // Updates go one way here: the window gets nothing back from the service until it is
          // opened anew.
          applyUpdate(service, encodeStateAsUpdate(doc));
          unsent.forget();
        } else {
          windows[window] = open();
          windows[window].unsent.keepChanges();
        }
      }
      const text = open().doc.getText().toString();
      // The brackets keep words apart: a bare 1 would also be found in 11.
      const written = steps.flatMap(({ act }, number) => (act === 'write' ? [`[${number}]`] : []));
      expect(written.filter(word => !text.includes(word))).toEqual([]);
    }),
    { numRuns: 60 },
  );
  localStorage.clear();
});

test('on a full device the changes take the room of what they replace', () => {
  const editor = { config: { note: { guid: 'full' }, user: {} } } as Editor;
  const doc = new Doc();
  doc.getText().insert(0, 'written offline');
  localStorage.setItem('dravo_unsent full  base', 'x'.repeat(1000));
  const { setItem } = Storage.prototype;
  const store = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
    this: Storage,
    key,
    value,
  ) {
    // What a key already holds counts too, even when that key is written: beside the 1000
    // characters, one more throws until they are removed.
    const used = Object.values(this).join('').length;
    if (used + value.length > 1000) throw new DOMException('', 'QuotaExceededError');
    setItem.call(this, key, value);
  });
  new UnsentWork(editor, doc).keepChanges();
  store.mockRestore();
  const next = new Doc();
  new UnsentWork(editor, next).restore();
  expect(next.getText().toString()).toBe('written offline');
  localStorage.clear();
});
