import { Plugin, Selection, TextSelection } from 'prosemirror-state';

/** How far a hand moves that means to press. */
const still = 5;

/**
 * The line that is pressed can move away, as when a long memo above it is left and shows whole. A hand is never quite
 * still: the browser would select all that lies between, and the next letter would replace it.
 */
export const pressedPlacePlugin = (): Plugin =>
  new Plugin({
    props: {
      handleDOMEvents: {
        mousedown(view, { clientX, clientY, button, detail, shiftKey }) {
          if (button !== 0 || detail > 1 || shiftKey) return false;
          // One may scroll on while one selects.
          const inNote = (y: number) => y - view.dom.getBoundingClientRect().top;
          const height = inNote(clientY);
          const { selection: before } = view.state;
          const onRelease = (event: MouseEvent) => {
            const { doc, selection, tr } = view.state;
            const isStill = Math.hypot(event.clientX - clientX, event.clientY - clientY) < still;
            // A press on a control leaves selected what was, or selects cells.
            const isDrawn = selection instanceof TextSelection && !selection.empty && !selection.eq(before);
            if (!isStill || !isDrawn) return;
            const { top, bottom } = view.coordsAtPos(selection.anchor);
            if (inNote(top) - still < height && height < inNote(bottom) + still) return;
            view.dispatch(tr.setSelection(Selection.near(doc.resolve(selection.anchor))));
          };
          document.addEventListener('mouseup', onRelease, { capture: true, once: true });
          return false;
        },
      },
    },
  });
