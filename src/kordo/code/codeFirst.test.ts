/*
 * Checks with random edits that undo and redo lose nothing, whether a step is asked for from code
 * or from elsewhere. Each run edits a small note, with some steps in between, redoes what is left
 * and takes the result as the end. It then undoes everything, redoes it and undoes it again while
 * the caret's place changes, and compares the note with the start or the end each time.
 */
import * as fc from 'fast-check';
import { closeHistory, history, redo, undo } from 'prosemirror-history';
import { EditorState, type Transaction } from 'prosemirror-state';
import { test } from 'vitest';
import { changeCodeBlock } from '../base/blocks/codeBlocks';
import { block, p, schema } from '../base/testing/noteView';
import { codeFirst } from './codeFirst';

const start = schema.topNodeType.create(null, [
  p('first'),
  block('codeblock', 'one'),
  block('ul', block('li', p('second'))),
  block('codeblock', 'two'),
  p('third'),
]);

interface Press {
  place: number;
  share: number;
  kind: 'write' | 'name' | 'delete' | 'format' | 'remove' | 'add' | 'step';
}

const presses = fc.array(
  fc.record<Press>({
    place: fc.nat(4),
    share: fc.nat(9),
    kind: fc.constantFrom('write', 'write', 'name', 'delete', 'format', 'remove', 'add', 'step'),
  }),
  { minLength: 2, maxLength: 14, size: 'max' },
);

const codeAt = ({ doc }: EditorState, index: number): number[] => {
  const found: number[] = [];
  doc.forEach((node, pos) => {
    if (node.type.name === 'codeblock') found.push(pos);
  });
  // A slice gives an empty list for a missing block: with two blocks, index 2 finds none and index
  // 3 the first again.
  return found.slice(index % 3, (index % 3) + 1);
};

function edit(state: EditorState, { place, share, kind }: Press): Transaction | undefined {
  const { tr, doc } = state;
  const texts: [from: number, to: number][] = [];
  doc.descendants((node, pos) => {
    if (node.isTextblock) texts.push([pos + 1, pos + 1 + node.content.size]);
  });
  if (kind === 'name') {
    const [code] = codeAt(state, place);
    return code === undefined
      ? undefined
      : changeCodeBlock(tr, code, doc.nodeAt(code)!, { title: `${share}` });
  }
  if (kind === 'format') return tr.addMark(0, doc.content.size, schema.mark('fontsize', { value: share }));
  const [from, to] = texts[place % texts.length];
  // With text from 1 to 6 and a share of 5 this is 3. A share is 9 at most, so only empty text
  // leaves nothing to delete.
  const at = from + Math.floor(((to - from) * share) / 10);
  if (kind === 'write') return tr.insertText(String(share), at);
  if (kind === 'delete') return at < to ? tr.delete(at, to) : undefined;
  const $from = doc.resolve(from);
  const pos = $from.before(1);
  if (kind === 'add') return tr.insert(pos, place % 2 ? p('new') : block('codeblock', 'new'));
  // Two blocks stay at least, so later edits still find text.
  return doc.childCount > 2 ? tr.delete(pos, pos + doc.nodeAt(pos)!.nodeSize) : undefined;
}

test('undone from code and from elsewhere in any order, all comes back, and again goes on to the end', () => {
  fc.assert(
    fc.property(presses, fc.array(fc.nat(3), { minLength: 1, maxLength: 6 }), (row, carets) => {
      let state = EditorState.create({ doc: start, plugins: [history()] });
      const step = (direction: 'undo' | 'redo', caret: number): boolean => {
        const before = state;
        // Caret 0 steps the plain history; 1 to 3 ask for a code block, which may be missing.
        const [code] = caret ? codeAt(state, caret - 1) : [];
        const from = code === undefined ? state : codeFirst(state, code, direction);
        (direction === 'undo' ? undo : redo)(from, tr => {
          // The transaction may stem from the state that `codeFirst` gave, but ProseMirror applies
          // it here only if both documents are equal.
          state = state.apply(tr);
        });
        return state !== before;
      };
      for (const press of row) {
        if (press.kind === 'step') step(press.share % 3 ? 'undo' : 'redo', press.place % 4);
        else {
          const tr = edit(state, press);
          // Each edit becomes an undo step of its own; the history would otherwise join
          // neighbouring edits made in quick succession.
          if (tr) state = state.apply(closeHistory(tr));
        }
      }
      // Uses up the redo steps left over from the row, so that `end` is as far as redo can go.
      while (step('redo', 0));
      const end = state.doc;
      for (const [direction, expected] of [
        ['undo', start],
        ['redo', end],
        ['undo', start],
      ] as const) {
        let count = 0;
        while (step(direction, carets[count++ % carets.length]));
        if (!state.doc.eq(expected)) throw new Error(`${direction}: ${state.doc} is not ${expected}`);
      }
    }),
    { numRuns: 500 },
  );
});
