import { expect, test } from 'vitest';
import { make, p } from '../testing/testEditor';
import { isStoredAlike } from './vqmlWriter';

test('a file that gets another name is a change of the note, wherever it stands', () => {
  const named = (filename: string) =>
    ['file', 'audio', 'video', 'image'].map(type => make(type, [], { hash: 'h', filename }));
  const places = [
    ...named('a').map((_, i) => (name: string) => named(name)[i]),
    ...named('a').map(
      (_, i) => (name: string) =>
        make('table', make('tr', [make('td', p('x')), make('td', [p('y'), named(name)[i]])])),
    ),
  ];
  for (const place of places) {
    const doc = (name: string) => make('doc', [p('before'), place(name), p('after')]);
    doc('a').check();
    expect(isStoredAlike(doc('a'), doc('b')), String(doc('a'))).toBe(false);
    expect(isStoredAlike(doc('a'), doc('a')), String(doc('a'))).toBe(true);
  }
});
