import { type Command, Selection } from 'prosemirror-state';
import { windowCoords } from '../../base/geometry/domGeometry';
import { frameTop, scrollingWindow } from '../../base/geometry/scrollingWindow';
import { hasRole } from '../../base/schema/nodeRoles';
import { anchorFor, edgeBehindBlock, isApple, lineFrom, type Side, select } from './caretSteps';

/**
 * The web view goes nowhere when code or an empty heading stands at the note's edge, takes in no block there, and
 * doesn't scroll to a caret that is there already. Right after the focus came, the framework undoes its move.
 */
const toNoteEdge =
  (side: Side, { extendsSelection = false } = {}): Command =>
  ({ selection, doc }, _dispatch, view) => {
    if (!view) return false;
    const $edge = doc.resolve(side < 0 ? 0 : doc.content.size);
    const inward = side < 0 ? 1 : -1;
    const block = edgeBehindBlock(view, side);
    // No picture is selected here: the next letter would take its place.
    const text = block === null ? null : Selection.findFrom($edge, inward, true);
    const isCode = !!text && hasRole(text.$head.parent, 'code');
    const head =
      (extendsSelection ? block : isCode ? text.head : null) ?? lineFrom(view, $edge, inward, true);
    return head !== null && select(view, extendsSelection ? anchorFor(selection, side) : head, head);
  };

/** Of the window's height: the last rows stay in sight. */
const pageShare = 0.85;

/**
 * The note moves under the caret, which goes to the line that comes to its place. The web view would put it
 * into whatever is there, the title or a toolbar too, where no key reaches the note any more.
 */
const byPage =
  (side: Side, { extendsSelection = false } = {}): Command =>
  ({ selection, doc }, _dispatch, view) => {
    if (!view) return false;
    const { left, top, bottom } = windowCoords(view, selection.head);
    const scroller = scrollingWindow();
    const { scrollY, innerHeight } = scroller;
    const page = innerHeight * pageShare;
    const middle = frameTop() + (top + bottom) / 2;
    scroller.scrollBy(0, side * page);
    const isWholePage = Math.abs(scroller.scrollY - scrollY) > page - 1;
    // Clear of the toolbar.
    const y = Math.min(Math.max(middle, innerHeight - page), page) - frameTop();
    const found = isWholePage ? view.posAtCoords({ left, top: y }) : null;
    const $pos = doc.resolve(found?.pos ?? (side < 0 ? 0 : doc.content.size));
    const isInSight = (pos: number) => {
      const row = windowCoords(view, pos);
      return frameTop() + row.bottom > 0 && frameTop() + row.top < innerHeight;
    };
    const head = [lineFrom(view, $pos, side, true), lineFrom(view, $pos, side < 0 ? 1 : -1, true)].find(
      (pos): pos is number => pos !== null && isInSight(pos),
    );
    // A page of pictures or code leaves the caret where it is.
    return (
      head === undefined || select(view, extendsSelection ? anchorFor(selection, side) : head, head, false)
    );
  };

const [start, end] = isApple ? ['Meta-ArrowUp', 'Meta-ArrowDown'] : ['Ctrl-Home', 'Ctrl-End'];

/** To the note's start and end, and by a page. */
export const farMoveKeymap: Record<string, Command> = {
  [start]: toNoteEdge(-1),
  [end]: toNoteEdge(1),
  [`Shift-${start}`]: toNoteEdge(-1, { extendsSelection: true }),
  [`Shift-${end}`]: toNoteEdge(1, { extendsSelection: true }),
  PageUp: byPage(-1),
  PageDown: byPage(1),
  'Shift-PageUp': byPage(-1, { extendsSelection: true }),
  'Shift-PageDown': byPage(1, { extendsSelection: true }),
};
