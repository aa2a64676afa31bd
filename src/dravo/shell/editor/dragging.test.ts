/*
 * Drags random pieces of random notes and checks where they land. The first test moves items,
 * tasks and tables and also watches the structure and depth of lists; the second drops selected
 * text at a point inside a line. Both work out the expected order of letters themselves, and a
 * drop that succeeds must be undone completely. For this the letters of a note must all differ,
 * and each text that isn't blank must hold just one.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { textsIn } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import type { ClipboardPayload } from '../../content/clipboard/copy';
import { start } from '../../content/drag/drag';
import { clear, dropItems } from '../../content/drag/drop';
import { updateDroppableTarget } from '../../content/drag/dropPlace';
import { block, write } from '../testing/randomNote';
import { savedContent, startEditor } from '../testing/startEditor';

// Each test loads and edits up to 120 notes in one go, which takes its time.
vi.setConfig({ testTimeout: 120_000 });

let editor: Editor;
afterEach(() => editor?.cleanup());

const lettersIn = (node: Node) =>
  textsIn(node)
    .map(({ data }) => data.trim())
    .join('');

/** How many lists the letter stands in. */
function depthOf(letter: string): number {
  let depth = 0;
  const text = textsIn(editor.field).find(({ data }) => data.includes(letter));
  // A letter in a list that is nested in another gives 2; one that isn't found has no parent to
  // start from and gives 0.
  for (let at = text?.parentElement; at; at = at.parentElement) depth += Number(at.matches('ul, ol'));
  return depth;
}

test('items, tasks and tables that are dragged stand whole behind the block they were dropped at, and nothing else moves', async () => {
  editor = await startEditor();
  const { field } = editor;
  const { dragState: state } = editor.context;
  let drops = 0;
  fc.assert(
    fc.property(
      fc.array(fc.oneof(block, block, fc.constant('task')), { minLength: 2, maxLength: 4 }),
      fc.nat(50),
      fc.nat(50),
      fc.constantFrom(5, 40),
      (blocks, from, to, across) => {
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${write(blocks)}</vq-note>` });
        document.getSelection()!.collapse(textsIn(field)[0], 0);
        const original = savedContent(editor);
        const all = lettersIn(field);
        const draggable = [...field.querySelectorAll<HTMLElement>('li, .vq-todo, vq-table')];
        if (!draggable.length) return;
        const node = draggable[from % draggable.length];
        // Its handle comes with the pointer.
        if (node.localName === 'vq-table') Object.assign(state, { dragType: 'table', target: node });
        const event = new MouseEvent('mousedown');
        expect(start(node, state, { event, editor, dragStartedInNote: true })).toBe(true);
        const moved = state.draggedNodes.map(lettersIn).join('');
        const line = textsIn(field).filter(({ data }) => data.trim())[to % all.length].parentElement!;
        const { left, bottom } = line.getBoundingClientRect();
        updateDroppableTarget({ clientX: left + 5, clientY: bottom + 5 }, state);
        // The second move differs from the first only across the line, by 35 or by nothing, so
        // that the sideways distance is tested too.
        updateDroppableTarget({ clientX: left + across, clientY: bottom + 5 }, state);
        // The target and the depth have to be read before the drop, which moves the very nodes
        // they are measured on.
        const { dropTarget, dropArea } = state;
        const target = dropTarget && lettersIn(dropTarget);
        // A drop goes one list deeper if the pointer stands in the right area, or if a nested list
        // already follows the target item, as the place right behind the target is then inside
        // that list.
        const isNested = dropArea === 'right' || dropTarget?.nextElementSibling?.matches('li + ul, li + ol');
        // Items that are dropped at something other than an item bring a list with them, which is
        // one level more.
        const isInList = state.dragType === 'list' && !dropTarget?.matches('li');
        // The two cases add one level together, not one each: a target in a single list with a
        // nested list behind it gives 1 + 1 = 2.
        const depth = target && depthOf(target[0]) + Number(isNested || isInList);
        const isDropped = dropItems(event, state, editor);
        clear(state);
        if (!isDropped) {
          // A refused drop must leave no trace in the note.
          expect(savedContent(editor)).toBe(original);
          return;
        }
        drops++;
        const rest = [...all].filter(letter => !moved.includes(letter));
        const before = [...target!].findLast(letter => !moved.includes(letter));
        // With b dragged from abcd to c, the rest is acd and the place is 2, behind the c. If the
        // whole target was dragged, the letters are expected where they were.
        const place = before ? rest.indexOf(before) + 1 : all.indexOf(moved);
        expect(lettersIn(field)).toBe(rest.toSpliced(place, 0, ...moved).join(''));
        // No item may stand outside a list, and a list may directly hold nothing but items and
        // lists.
        expect(field.querySelector(':not(ul, ol) > li, :is(ul, ol) > :not(li, ul, ol)')).toBeNull();
        // If nothing of the target stayed behind, there is no depth to compare with.
        if (before) expect(depthOf(moved[0])).toBe(depth);
        const dropped = savedContent(editor);
        editor.execCommand('undo');
        expect(savedContent(editor)).toBe(original);
        editor.execCommand('redo');
        expect(savedContent(editor)).toBe(dropped);
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${dropped}</vq-note>` });
        // Loading the saved content again shows that the order also survives being written and
        // read.
        expect(lettersIn(field)).toBe(rest.toSpliced(place, 0, ...moved).join(''));
      },
    ),
    { numRuns: 120 },
  );
  expect(drops).toBeGreaterThan(30);
});

test('text that is dragged stands whole where it was dropped, whatever lines it took along', async () => {
  editor = await startEditor();
  const { field } = editor;
  const { dragState: state } = editor.context;
  let drops = 0;
  fc.assert(
    fc.property(
      fc.array(fc.oneof(block, fc.constantFrom('line', 'task')), { minLength: 2, maxLength: 4 }),
      fc.nat(50),
      fc.nat(3),
      fc.nat(50),
      fc.boolean(),
      (blocks, from, length, to, isBehind) => {
        // Cells are selected in a way of their own.
        const content = write(blocks.filter(each => each !== 'cells'));
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${content}</vq-note>` });
        const texts = textsIn(field).filter(({ data }) => data.trim());
        if (!texts.length) return;
        const original = savedContent(editor);
        const all = lettersIn(field);
        const first = from % all.length;
        // With 5 letters, from 7 and length 3 select the letters 2 to 4: 7 % 5 is 2, and the end
        // is held at the last letter.
        const last = Math.min(first + length, all.length - 1);
        document.getSelection()!.setBaseAndExtent(texts[first], 0, texts[last], texts[last].length);
        // The drop is fed with what the editor's own copy command gives for the selection.
        const { html, plain } = editor.queryCommandValue('copy') as ClipboardPayload;
        const dataTransfer = new DataTransfer();
        dataTransfer.setData('text/html', html);
        dataTransfer.setData('text/plain', plain);
        const place = document.createRange();
        place.selectNodeContents(texts[to % all.length]);
        const { left, right, top, height } = place.getBoundingClientRect();
        // One pixel inside the text's edge and at half its height, the point still hits the text
        // but lies on the wanted side of the letter.
        const at = { clientX: isBehind ? right - 1 : left + 1, clientY: top + height / 2 };
        const event = new DragEvent('drop', { ...at, dataTransfer });
        const node = texts[first].parentElement!;
        expect(start(node, state, { event, editor, nativeDrag: true, dragStartedInNote: true })).toBe(true);
        const isDropped = dropItems(event, state, editor);
        clear(state);
        // This counts the places between letters: behind letter 3 is 4, the same as before letter
        // 4.
        const index = (to % all.length) + Number(isBehind);
        if (!isDropped) {
          // Only a drop inside the selection or at its very edges may be refused, as it would move
          // nothing.
          expect(index >= first && index <= last + 1).toBe(true);
          expect(savedContent(editor)).toBe(original);
          return;
        }
        drops++;
        const rest = all.slice(0, first) + all.slice(last + 1);
        // Places behind the selection move up by its length. With bc taken from abcde and dropped
        // at 4, the text lands at 4 - 2 = 2, which gives adbce.
        const landed = index > first ? index - (last + 1 - first) : index;
        expect(lettersIn(field)).toBe(
          rest.slice(0, landed) + all.slice(first, last + 1) + rest.slice(landed),
        );
        editor.execCommand('undo');
        expect(savedContent(editor)).toBe(original);
      },
    ),
    { numRuns: 120 },
  );
  // Refused drops end their run early, so the count makes sure that the order was really checked
  // often enough.
  expect(drops).toBeGreaterThan(30);
});
