/*
 * Checks that pages which write the same saved note into separate shared documents end up with one
 * note once their updates are merged. Each case writes a first version per page, encodes it as a
 * Yjs update, applies the updates to a fresh document and checks the VQML rendered from that.
 */
import type { Node } from 'prosemirror-model';
import { expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate } from 'yjs';
import { forRandomNotes } from '../../../../common/testing/storedNotes';
import { schema } from '../../../base/testing/noteView';
import { generateNoteDoc } from '../../../base/vqml/generateNoteDoc';
import { getVQML } from '../../../base/vqml/vqmlWriter';
import { renderDoc } from '../renderShared';
import { Mapping, noteFragment } from '../sharedTypes';
import { writeFirstVersion } from './firstVersion';

vi.setConfig({ testTimeout: 120_000 });

const read = (content: string): Node => generateNoteDoc(`<vq-note>${content}</vq-note>`, schema);

function firstVersionOf(...args: [note: Node, saved: Node, sent?: Uint8Array]): Uint8Array {
  const doc = new Doc({ gc: false });
  writeFirstVersion(doc, ...args);
  return encodeStateAsUpdate(doc);
}

/** What everybody sees who has these updates, without the names that each page makes up. */
function shown(...updates: Uint8Array[]): string {
  const doc = new Doc({ gc: false });
  for (const update of updates) applyUpdate(doc, update);
  return stored(renderDoc(noteFragment(doc), { schema, mapping: new Mapping(), useFallback: true }));
}

/**
 * Each declaration goes up to its semicolon; one without it would stay and make equal notes
 * differ.
 */
const stored = (note: Node) => getVQML(note, schema).replace(/other-props:[^;]*;|--vq-blockId:[^;]*;/g, '');

/**
 * Answers a copy, so the note passed in can still serve as `saved`.
 */
const typed = (note: Node, text: string, at: 'firstChild' | 'lastChild') => {
  const line = schema.nodes.p.create(null, schema.text(text));
  return note.copy(at === 'firstChild' ? note.content.addToStart(line) : note.content.addToEnd(line));
};

test('a note that is shared twice is one note, with what either page has added', () =>
  forRandomNotes(content => {
    const [one, other] = [read(content), read(content)];
    // The documents have client IDs of their own, but the saved blocks are written under one
    // derived from their content, so merging doesn't double them.
    const twice = [firstVersionOf(one, one), firstVersionOf(other, other)];
    const expected = stored(one);
    expect(shown(twice[0])).toBe(expected);
    expect(shown(...twice)).toBe(expected);
    expect(shown(...twice.reverse())).toBe(expected);
    const [start, end] = [typed(one, 'start', 'firstChild'), typed(other, 'end', 'lastChild')];
    const both = stored(typed(start, 'end', 'lastChild'));
    expect(shown(firstVersionOf(start, one), firstVersionOf(end, other))).toBe(both);
    const sent = firstVersionOf(start, one);
    // With `sent`, the second page starts from the first one's state instead of `saved`. Its note
    // lacks 'start', so that line is deleted and 'end' stays.
    expect(shown(sent, firstVersionOf(end, other, sent))).toBe(stored(end));
  }));

test.each([
  [1, 2],
  [2, 1],
])('page %i gives a column a title that stays though page %i shares the old note', (one, other) => {
  const titled = (title: string) => {
    const heads = `--vq-headInfos:[{"text":"${title}"}]`;
    return read(`<table style='--vq-type:smarttable;${heads}'><tr><td>a</td></tr></table>`);
  };
  const updates = [titled('Price'), titled('Column')].map((note, i) => {
    const doc = new Doc({ gc: false });
    // Yjs lets the higher client ID win when two pages set one key concurrently. With 1 and 2,
    // 'Price' would lose if the other page also wrote its unchanged 'Column'.
    doc.clientID = [one, other][i];
    writeFirstVersion(doc, note, titled('Column'));
    return encodeStateAsUpdate(doc);
  });
  expect(shown(...updates)).toContain('Price');
});
