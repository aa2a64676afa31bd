/*
 * Drags random items, tasks and tables to random places in an editor and compares the letters of
 * the whole note before and after. Each run loads a note, starts the drag, moves the pointer and
 * drops; a drop that succeeds is then undone, redone and loaded again. The expected order is found
 * by looking letters up, so the letters of a note must all differ.
 */
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { textsIn } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { start } from '../../content/drag/drag';
import { clear, dropItems } from '../../content/drag/drop';
import { updateDroppableTarget } from '../../content/drag/dropPlace';
import { block, write } from '../testing/randomNote';
import { savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const lettersIn = (node: Node) =>
  textsIn(node)
    .map(({ data }) => data.trim())
    .join('');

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
        // The number of letters serves as the number of texts here, which holds while each text
        // that isn't blank has one letter.
        const line = textsIn(field).filter(({ data }) => data.trim())[to % all.length].parentElement!;
        const { left, bottom } = line.getBoundingClientRect();
        updateDroppableTarget({ clientX: left + 5, clientY: bottom + 5 }, state);
        // The pointer first arrives 5 into the line and then goes to the drawn distance, so 40
        // means a move of 35 sideways and 5 none.
        updateDroppableTarget({ clientX: left + across, clientY: bottom + 5 }, state);
        const target = state.dropTarget && lettersIn(state.dropTarget);
        const isDropped = dropItems(event, state, editor);
        clear(state);
        if (!isDropped) {
          expect(savedContent(editor)).toBe(original);
          return;
        }
        drops++;
        const rest = [...all].filter(letter => !moved.includes(letter));
        // The target can hold moved letters itself, so the last one that stays marks the place. If
        // none stays, the old place is expected.
        const before = [...target!].findLast(letter => !moved.includes(letter));
        const place = before ? rest.indexOf(before) + 1 : all.indexOf(moved);
        // With b dragged from abcd to c, the rest is acd and the place 2, which gives acbd.
        expect(lettersIn(field)).toBe(rest.toSpliced(place, 0, ...moved).join(''));
        const dropped = savedContent(editor);
        editor.execCommand('undo');
        expect(savedContent(editor)).toBe(original);
        editor.execCommand('redo');
        expect(savedContent(editor)).toBe(dropped);
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${dropped}</vq-note>` });
        expect(lettersIn(field)).toBe(rest.toSpliced(place, 0, ...moved).join(''));
      },
    ),
    { numRuns: 120 },
  );
  // Notes without anything to drag and refused drops return early, so this proves that enough runs
  // reached the checks.
  expect(drops).toBeGreaterThan(30);
});
