/** Whatever is dragged, and wherever it is dropped, nothing of the note is gone, doubled or torn. */
import fc from 'fast-check';
import { undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState, NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { isInGroup } from '../../base/document/findNodes';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { setDrag } from '../../base/editor/frameworkInternals';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { describeNote } from '../testing/describeNote';
import { testInOpenNote } from '../testing/startPage';

vi.setConfig({ testTimeout: 120_000 });
testInOpenNote();
// `elementFromPoint` finds nothing outside the viewport, so the note has to fit into it for the
// events to reach their places.
beforeAll(() => page.viewport(800, 1600));

const picture = (hash: string) =>
  `<vq-media hash="${hash}" type="image/png" width="20" height="20"></vq-media>`;
/** Every letter stands there once. */
const note =
  '<vq-note><h2>ab</h2><div>c<b>de</b>f</div><ul><li>gh</li><ul><li>ij</li></ul><li>kl</li></ul>' +
  `${picture('aa')}<div>mn</div><div style="--vq-blockquote:true"><p>op</p><p>qr</p></div>` +
  '<div style="--vq-callout:true"><p>st</p><p>uv</p></div><ol><li>wx</li><li>yz</li></ol>' +
  '<div style="--vq-codeblock:true;">AB\nCD</div><table><tr><td>EF</td><td><ul><li>GH</li></ul></td></tr></table>' +
  `${picture('bb')}<div>IJ</div></vq-note>`;

/**
 * Line breaks and blanks fall away, so that only the order of the letters is compared.
 */
const lettersOf = (doc: Node) => doc.textContent.replace(/[^a-z]/gi, '');
/**
 * Sorted, as a picture may change its place; one that is lost or doubled still changes the result.
 * The note at the start gives "aa,bb".
 */
const filesOf = (doc: Node) => {
  const files: string[] = [];
  doc.descendants(node => {
    if (isInGroup(node, 'resource')) files.push(node.attrs.hash);
  });
  return files.sort().join();
};

/** A place in the note, as a part of its length. */
const part = fc.nat(999).map(part => part / 1000);

test('what is dragged comes to one place whole, all else stays, and one step takes it back', () => {
  const { view } = getEditorInstance()!;
  const start = generateNoteDoc(note, view.state.schema);
  const moved = new Set<string>();
  fc.assert(
    fc.property(part, part, part, fc.boolean(), fc.boolean(), (a, b, to, isBlock, isCopy) => {
      const at = (part: number) => Math.floor(part * start.content.size);
      const $a = start.resolve(at(a));
      // `b` chooses one of the blocks around the place, from the outermost to the innermost: at
      // depth 3, 0.5 gives 1 + 1, the second. As it stays below 1, the depth is never exceeded.
      // For text, the same number gives the other end of the selection.
      const pos = $a.depth ? $a.before(1 + Math.floor(b * $a.depth)) : $a.pos;
      const block = isBlock ? start.nodeAt(pos) : null;
      const wanted =
        block?.isBlock && NodeSelection.isSelectable(block)
          ? NodeSelection.create(start, pos)
          : TextSelection.between($a, start.resolve(at(b)));
      // A new state also starts a new history, so the undo below can't reach into an earlier run.
      view.updateState(EditorState.create({ doc: start, plugins: view.state.plugins }));
      view.focus();
      // Tables that it reaches into are taken in whole.
      view.dispatch(view.state.tr.setSelection(wanted));
      const { selection } = view.state;
      if (selection.empty) return;

      const dataTransfer = new DataTransfer();
      const fire = (type: string, pos: number) => {
        const { left, top, bottom } = view.coordsAtPos(pos);
        const [clientX, clientY] = [left + 1, (top + bottom) / 2];
        const target = document.elementFromPoint(clientX, clientY) ?? view.dom;
        const more = { clientX, clientY, dataTransfer, ctrlKey: isCopy, bubbles: true, cancelable: true };
        target.dispatchEvent(new DragEvent(type, more));
      };
      fire('dragstart', selection.from + 1);
      // Read after `dragstart`, so it is what the view has selected once the drag is under way.
      const { content } = view.state.selection.content();
      const dragged = lettersOf(view.state.schema.topNodeType.create(null, content));
      const place = Selection.near(start.resolve(at(to))).from;
      for (const type of ['dragenter', 'dragover', 'drop']) fire(type, place);
      view.dom.dispatchEvent(new DragEvent('dragend', { bubbles: true }));
      // By itself this takes a moment.
      setDrag(view, null);

      const { doc } = view.state;
      doc.check();
      // A drop that changes nothing is allowed, but isn't counted among the ways that were tried.
      if (doc.eq(start)) return;
      const way = place < selection.from ? 'up' : 'down';
      moved.add(
        `${wanted instanceof NodeSelection ? 'block' : 'text'} ${isCopy ? 'copied' : 'moved'} ${way}`,
      );
      // A copy leaves every letter; a move takes out the dragged ones, which can be told by the
      // letter alone because none occurs twice.
      const stays = (text: string) =>
        isCopy ? text : [...text].filter(letter => !dragged.includes(letter)).join('');
      const [rest, after] = [stays(lettersOf(start)), lettersOf(doc)];
      // In the block where it was dropped, or beside that.
      const $place = start.resolve(place);
      // How many of the staying letters come before the top-level block of the drop, and how many
      // up to its end. If "ab" is moved into the bullet list, "cdef" comes before it and
      // "cdefghijkl" up to its end: 4 and 10.
      const [first, last] = [$place.before(1), $place.after(1)].map(
        end => stays(lettersOf(start.cut(0, end))).length,
      );
      // The dragged letters in one piece at each place from `first` to `last`, both included:
      // seven candidates for 4 and 10. The result has to be one of them.
      const places = Array.from(
        { length: last - first + 1 },
        (_, i) => rest.slice(0, first + i) + dragged + rest.slice(first + i),
      );
      // Pictures are compared for moves alone, since a copy may double them.
      const faults = [
        !places.includes(after) && 'text',
        !isCopy && filesOf(doc) !== filesOf(start) && 'files',
      ];
      // Described before the undo, which replaces the state that the message has to show.
      const dropped = describeNote(view.state);
      undo(view.state, view.dispatch);
      faults.push(!view.state.doc.eq(start) && 'undone');
      const found = faults.filter(Boolean).join();
      // Throwing inside the property lets fast-check look for a smaller case that still fails.
      if (found)
        throw new Error(
          `${found}: ${dragged} of\n${describeNote(EditorState.create({ doc: start, selection }))}\ndropped at ${place}\n${dropped}`,
        );
    }),
    { numRuns: 150 },
  );
  const ways = ['copied down', 'copied up', 'moved down', 'moved up'];
  // Runs with an empty selection or without a change pass silently, so this makes sure that blocks
  // and text were each really moved and copied in both directions.
  expect([...moved].sort()).toEqual(['block', 'text'].flatMap(what => ways.map(way => `${what} ${way}`)));
});
