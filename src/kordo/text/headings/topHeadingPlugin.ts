import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { platform } from '../../base/config/platform';

/** Tells a heading that the note starts with it, in the web views whose "Select All" minds that. */
export const topHeadingPlugin = () =>
  new Plugin({
    props: {
      decorations({ doc }) {
        const first = doc.firstChild;
        if (first?.type.name !== 'h' || !(platform.getIsMac() || platform.getIsIos())) return null;
        return DecorationSet.create(doc, [Decoration.node(0, first.nodeSize, {}, { inDocTopHeading: true })]);
      },
    },
  });
