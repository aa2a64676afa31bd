import { Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { boxInWindow } from '../../base/geometry/domGeometry';
import { hasRole } from '../../base/schema/nodeRoles';

const modifiers = ['Shift', 'Control', 'Alt', 'Meta', 'CapsLock'];

const isRowKey = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  (key === 'ArrowUp' || key === 'ArrowDown') && !(ctrlKey || metaKey || altKey);

/** The column in which a row of Up and Down keys began, if it is known, and the row that the last one left. */
interface Course {
  left: number | undefined;
  top: number;
}

/** The end of a wrapped row is the start of the next one: nobody can ask in which the caret is shown. */
function isBetweenRows(view: EditorView, pos: number): boolean {
  const { parent, parentOffset } = view.state.doc.resolve(pos);
  const isWithin = parentOffset > 0 && parentOffset < parent.content.size;
  return isWithin && Math.abs(view.coordsAtPos(pos, -1).top - view.coordsAtPos(pos + 1, -1).top) > 2;
}

/** Safari's engine takes the start of a wrapped row for the end of the one above, but not what is behind it. */
const rowAt = (view: EditorView, pos: number) =>
  isBetweenRows(view, pos) ? view.coordsAtPos(pos + 1, -1) : view.coordsAtPos(pos);

const rightToLeft = /[\u0590-\u08ff]/;

/** Where the caret is shown, if that is known; a row's end is when a key has led there. */
function columnOf(view: EditorView, isRowEnd: boolean, extendsSelection: boolean): number | undefined {
  const { $head, head, empty } = view.state.selection;
  // From which end of a selection a key leads on is the web view's to say, and where two directions of writing meet.
  if ((!empty && !extendsSelection) || rightToLeft.test($head.parent.textContent)) return undefined;
  if (isRowEnd) return view.coordsAtPos(head, -1).left;
  return isBetweenRows(view, head) ? undefined : view.coordsAtPos(head).left;
}

/** The place in the caret's row that is nearest to the column, unless the caret is there. */
function placeInColumn(view: EditorView, { left, top }: Course): number | undefined {
  const { selection } = view.state;
  const { $head } = selection;
  if (left === undefined || !(selection instanceof TextSelection) || !hasRole($head.parent, 'line')) return;
  const row = rowAt(view, $head.pos);
  if (Math.abs(row.top - top) < 2 || Math.abs(row.left - left) < 2) return;
  const place = boxInWindow(view, { left, right: left, top: row.top, bottom: row.bottom });
  const found = view.posAtCoords({ left: place.left, top: (place.top + place.bottom) / 2 });
  if (!found || found.pos === $head.pos || found.pos < $head.start() || found.pos > $head.end()) return;
  return Math.abs(rowAt(view, found.pos).top - row.top) < 2 ? found.pos : undefined;
}

/** Up and Down keep their column on their way past short lines; the web view forgets it at an empty one. */
export function rowColumnPlugin(): Plugin {
  let course: Course | undefined;
  let isRowEnd = false;
  /** Whether the next change of the selection is a command's for the key, or the web view's own move. */
  let mover: 'command' | 'webView' | undefined;
  return new Plugin({
    props: {
      handleDOMEvents: {
        keydown(view, event) {
          if (modifiers.includes(event.key) || isInputMethodKey(event)) return false;
          mover = undefined;
          if (isRowKey(event) && view.state.selection instanceof TextSelection) {
            const { top } = rowAt(view, view.state.selection.head);
            course = { left: course ? course.left : columnOf(view, isRowEnd, event.shiftKey), top };
            mover = 'command';
            // After all that the editor does with the key.
            queueMicrotask(() => {
              mover = event.defaultPrevented ? undefined : 'webView';
            });
          } else course = undefined;
          isRowEnd = event.key === 'End' || (event.metaKey && event.key === 'ArrowRight');
          return false;
        },
        mousedown() {
          course = undefined;
          isRowEnd = false;
          return false;
        },
      },
    },
    view: () => ({
      update(view, before) {
        if (!course || before.selection.eq(view.state.selection)) return;
        if (mover === 'command') return;
        if (!mover || before.doc !== view.state.doc) {
          course = undefined;
          return;
        }
        mover = undefined;
        const isColumnKept = before.selection.$head.parent.childCount > 0;
        if (isColumnKept && isBetweenRows(view, view.state.selection.head)) return;
        const head = placeInColumn(view, course);
        if (head === undefined) return;
        const own = course;
        const { tr, doc, selection } = view.state;
        const anchor = selection.empty ? head : selection.anchor;
        view.dispatch(tr.setSelection(TextSelection.create(doc, anchor, head)));
        course = own;
      },
    }),
  });
}
