import { Fragment, type Mark, type Node, Slice } from 'prosemirror-model';
import { Plugin, TextSelection } from 'prosemirror-state';
import { findLineHeightMark, isLineHeightMark, takesLineHeight } from '../../base/document/lineHeightMarks';

const lineHeightOf = (node: Node | null) => findLineHeightMark(node?.marks ?? []) ?? undefined;

/** Gives the text of pasted paragraphs this line height, or none. */
function withLineHeight(content: Fragment, mark: Mark | undefined, isInParagraph: boolean): Fragment {
  const nodes: Node[] = [];
  content.forEach(node => {
    if (!node.isText) nodes.push(node.copy(withLineHeight(node.content, mark, node.type.name === 'p')));
    else if (!isInParagraph) nodes.push(node);
    else {
      const others = node.marks.filter(other => !isLineHeightMark(other));
      nodes.push(node.mark(mark ? mark.addToSet(others) : others));
    }
  });
  return Fragment.from(nodes);
}

/** Text that is pasted into a line takes the line's height. */
export const lineHeightPastePlugin = () =>
  new Plugin({
    props: {
      transformPasted(slice, view) {
        const { selection } = view.state;
        if (!(selection instanceof TextSelection) || !selection.empty) return slice;
        const { $from } = selection;
        const { nodeBefore, nodeAfter, parent, depth } = $from;
        const isEligible = depth > 0 && takesLineHeight(parent, $from.node(depth - 1));
        // Alone in an empty line, the text keeps what it brings.
        if (!nodeBefore && !nodeAfter && isEligible) return slice;
        const adjacent = isEligible ? (lineHeightOf(nodeBefore) ?? lineHeightOf(nodeAfter)) : undefined;
        return new Slice(withLineHeight(slice.content, adjacent, false), slice.openStart, slice.openEnd);
      },
    },
  });
