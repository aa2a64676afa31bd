import { Plugin, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isStill, stillReach } from '../../../common/dom/isStill';
import { takeForClick } from '../../base/editor/frameworkInternals';
import { focusedTitleField } from '../../base/editor/noteHeader';
import { isUnplaced } from '../../base/writer/beginAt';

/** How far a hand moves that never means to select, not even the narrowest letter. */
const trembling = 2;

/**
 * With Shift one selects from where one writes. Who hasn't written in the note yet, or writes in its title, begins here:
 * all up to the note's start or end would be selected, and the next letter would replace it.
 */
function beginHere(view: EditorView, { clientX: left, clientY: top }: MouseEvent): void {
  const { state, dom } = view;
  if (!view.editable || dom.contains(document.activeElement)) return;
  const place = isUnplaced(state) || focusedTitleField() ? view.posAtCoords({ left, top }) : null;
  if (!place) return;
  view.dispatch(state.tr.setSelection(Selection.near(state.doc.resolve(place.pos))));
  view.focus();
}

/**
 * The line that is pressed can move away, as when a long memo above it is left and shows whole. A hand is never quite
 * still: the browser would select all that lies between, or the letter whose middle it has crossed, and the next letter
 * would replace it.
 */
export const pressedPlacePlugin = (): Plugin =>
  new Plugin({
    props: {
      handleDOMEvents: {
        mousedown(view, press) {
          const { clientX, clientY, button, detail, shiftKey } = press;
          if (button === 0 && shiftKey) beginHere(view, press);
          if (button !== 0 || detail > 1 || shiftKey) return false;
          // One may scroll on while one selects.
          const inNote = (y: number) => y - view.dom.getBoundingClientRect().top;
          const height = inNote(clientY);
          const { selection: before } = view.state;
          const onRelease = (event: MouseEvent) => {
            const { doc, selection, tr } = view.state;
            const isThere = Math.hypot(event.clientX - clientX, inNote(event.clientY) - height) <= trembling;
            const isClick = isThere && takeForClick(view);
            // A press on a control leaves selected what was, or selects cells.
            const isDrawn = selection instanceof TextSelection && !selection.empty && !selection.eq(before);
            if (!isStill(press, event) || !isDrawn) return;
            const { top, bottom } = view.coordsAtPos(selection.anchor);
            const isInLine = inNote(top) - stillReach < height && height < inNote(bottom) + stillReach;
            if (isInLine && !isClick) return;
            view.dispatch(tr.setSelection(Selection.near(doc.resolve(selection.anchor))));
          };
          document.addEventListener('mouseup', onRelease, { capture: true, once: true });
          return false;
        },
      },
    },
  });
