/** What is copied from one note and pasted into another stands there whole, and the note around it is as it was. */
import fc from 'fast-check';
import { undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { AllSelection, type EditorState, Selection, TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { anyBlocks, lettersIn, lines, writeNote } from '../../../common/testing/lettersOnce';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { showDoc, testInOpenNote, vq } from '../testing/startPage';

vi.setConfig({ testTimeout: 120_000 });
testInOpenNote();

/**
 * Uses the schema of the open editor, so it can only be called while a test runs.
 */
const read = (markup: string) =>
  generateNoteDoc(`<vq-note>${markup}</vq-note>`, getEditorInstance()!.view.state.schema);
/**
 * Cuts off the opening tag of the note with all before it, and the closing tag, so that only the
 * content is searched for letters.
 */
const lettersOf = (doc: Node) =>
  lettersIn(getVQML(doc, doc.type.schema).replace(/^.*?<vq-note[^>]*>|<\/vq-note>\s*$/g, ''));

/**
 * Gives back the state after the dispatch, because plugins may have changed the selection. Callers
 * must go by that one and not by the one they asked for.
 */
function select(doc: Node, selection: Selection): EditorState {
  const view = showDoc(doc);
  view.focus();
  view.dispatch(view.state.tr.setSelection(selection));
  return view.state;
}
/**
 * Turns a number from 0 to 999 into a place in text: 500 starts the search halfway through, first
 * forwards, then backwards, and falls back to the end.
 */
function textAt(doc: Node, part: number): number {
  const $pos = doc.resolve(Math.floor((part / 1000) * doc.content.size));
  return (Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true) ?? Selection.atEnd(doc))
    .from;
}

/** The letters and files between two places. */
function between(doc: Node, from: number, to: number): string {
  let found = '';
  // Text is clipped to the range: for a node at 5 and a range of 7 to 9 it takes slice(2, 4).
  // Another node counts only if it starts within the range, so a block reaching in from before
  // adds nothing.
  doc.nodesBetween(from, to, ({ text, attrs }, pos) => {
    if (text) found += text.slice(Math.max(from - pos, 0), to - pos);
    else if (pos >= from) found += attrs.hash ?? '';
  });
  // Keeps only the characters that the notes are written with; anything else in a text or hash
  // would upset the comparison.
  return found.replace(/[^\u4e00-\u6fff]/g, '');
}

const blocks = (block: typeof lines) => fc.array(block, { minLength: 1, maxLength: 3 });
const part = fc.nat(999);

test('what is copied in one note comes whole into another, which stays as it is around that', () =>
  fc.assert(
    fc.property(
      blocks(anyBlocks),
      part,
      part,
      fc.boolean(),
      blocks(lines),
      part,
      (from, a, b, isAll, to, place) => {
        const source = read(writeNote(from));
        const ends = [a, b].map(part => textAt(source, part)).sort((a, b) => a - b);
        const wanted = isAll ? new AllSelection(source) : TextSelection.create(source, ends[0], ends[1]);
        // Of a table the selection takes in whole cells.
        const { selection } = select(source, wanted);
        // Two ends may fall on the same place, and then there is nothing to copy.
        if (selection.empty) return;
        const copied = between(source, selection.from, selection.to);
        const { html, plain } = JSON.parse(vq().execCommand('copy') as string);

        // The second note starts its letters elsewhere, as the check below looks up places by
        // letter and must not take a pasted one for one of the target's own.
        const target = read(writeNote(to, 0x5e00));
        const caret = textAt(target, place);
        select(target, TextSelection.create(target, caret));
        const { view } = getEditorInstance()!;
        const values = [
          { type: 'text/html', value: html },
          { type: 'text/plain', value: plain },
        ];
        vq().execCommand('paste', { values } as never);
        view.state.doc.check();
        const after = lettersOf(view.state.doc);
        const [head, tail] = [between(target, 0, caret), between(target, caret, target.content.size)];
        // The copied letters must stand exactly at the caret, in their order, with nothing lost on
        // either side.
        expect(after.map(({ letter }) => letter).join('')).toBe(head + copied + tail);
        const { parent } = target.resolve(caret);
        // The block that holds the caret is left out, since the paste may split it or change its
        // form. All other letters must be found with the same details as before.
        const rest = lettersOf(target).filter(({ letter }) => !parent.textContent.includes(letter));
        const places = new Map(after.map(each => [each.letter, each]));
        expect(rest.map(({ letter }) => places.get(letter))).toEqual(rest);
        // A single undo has to take back the whole paste.
        undo(view.state, view.dispatch);
        expect(view.state.doc.eq(target)).toBe(true);
      },
    ),
    { numRuns: 80 },
  ));

test('a note that is copied into an empty one is the same there', () =>
  fc.assert(
    fc.property(blocks(anyBlocks), from => {
      const source = read(writeNote(from));
      select(source, new AllSelection(source));
      const { html } = JSON.parse(vq().execCommand('copy') as string);
      const empty = read('<div><br/></div>');
      select(empty, Selection.atEnd(empty));
      // Here the markup goes in as a plain string, the other form of value that a paste takes
      // besides a list of typed values.
      vq().execCommand('paste', html as never);
      // Compares all that is known of each letter, not just their order, so lost formats or
      // nesting would show as far as the records tell of them.
      expect(lettersOf(getEditorInstance()!.view.state.doc)).toEqual(lettersOf(source));
    }),
    { numRuns: 50 },
  ));
