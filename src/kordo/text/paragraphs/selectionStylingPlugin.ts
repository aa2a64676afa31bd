import { AllSelection, Plugin, PluginKey, TextSelection } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';

/** Blocks that can't show the text selection themselves get a class while they are in it. */
export const selectionStylingPlugin = () =>
  new Plugin({
    key: new PluginKey('selection'),
    props: {
      decorations({ selection, doc }) {
        const { from, to, empty } = selection;
        const isText = selection instanceof TextSelection || selection instanceof AllSelection;
        if (empty || !isText) return null;
        const found: Decoration[] = [];
        const spec = { isInSelection: true };
        doc.nodesBetween(from, to, (node, pos) => {
          const end = pos + node.nodeSize;
          if (node.type.spec.selectionStyling && pos >= from && end <= to)
            found.push(Decoration.node(pos, end, { class: 'selected' }, spec));
          // Plain text has nothing to mark.
          return !node.isTextblock || node.childCount !== 1 || !node.firstChild?.isText;
        });
        return found.length ? DecorationSet.create(doc, found) : null;
      },
    },
  });
