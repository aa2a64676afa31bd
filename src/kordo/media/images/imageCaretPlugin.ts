/*
 * Follows the selection and marks a picture that an empty text selection touches. Each transaction
 * works the caret out anew from the new selection, and the decoration is then drawn from that
 * state.
 */
import { Plugin, PluginKey, type Selection, TextSelection } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';

interface ImageCaret {
  head: number;
  height: unknown;
  /** On which side of the picture the caret is. */
  side: 'before' | 'after';
}

const key = new PluginKey<ImageCaret | null>('imageCaret');

function caretOf(selection: Selection): ImageCaret | null {
  if (!(selection instanceof TextSelection) || !selection.empty) return null;
  const { pos: head, nodeAfter, nodeBefore } = selection.$head;
  // The node after the caret is asked first, so between two pictures the second one is marked.
  if (nodeAfter?.type.name === 'image') return { head, height: nodeAfter.attrs.height, side: 'before' };
  return nodeBefore?.type.name === 'image' ? { head, height: nodeBefore.attrs.height, side: 'after' } : null;
}

/** Shows a caret that stands directly beside a picture, as high as the picture is. */
export const imageCaretPlugin = () =>
  new Plugin<ImageCaret | null>({
    key,
    state: { init: () => null, apply: (_tr, _caret, _before, { selection }) => caretOf(selection) },
    props: {
      decorations(state) {
        const caret = key.getState(state);
        if (!caret) return null;
        // A node decoration must span exactly the picture, one position wide: a caret at 4 behind
        // it gives 3 to 4.
        const from = caret.side === 'before' ? caret.head : caret.head - 1;
        return DecorationSet.create(state.doc, [
          Decoration.node(from, from + 1, { class: `image-caret-${caret.side}` }),
        ]);
      },
    },
  });
