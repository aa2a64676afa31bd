/*
 * Turns the selected lines into headings or plain paragraphs, and tells which kind of block the
 * selection is in. Changing and asking share one vocabulary: `h1` to `h6` for headings, and for
 * other blocks the name of their type. A second command reports the note's guid together with its
 * folded blocks.
 */
import type { Node } from 'prosemirror-model';
import type { SelectionRange } from 'prosemirror-state';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import { foldedBlockIds } from '../../base/blocks/foldedBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { editSelection } from '../../base/commands/editInPieces';
import { editorConfig } from '../../base/config/editorConfig';
import { isInGroup } from '../../base/document/findNodes';
import { type PlacedBlock, topLevelBlocksInRange } from '../../base/document/sectionNodes';
import { selectionInMarkers } from '../../base/schema/markerGroupFinder';
import { hasRole } from '../../base/schema/nodeRoles';
import { editorStore } from '../../base/store/editorStore';

/**
 * The answer is plain `false` in history mode. With no configuration at all the mode is undefined,
 * so the object is still returned.
 */
export const headingStateCommand: CommandModule = {
  queryCommandValue: ({ state }) =>
    editorConfig.getConfig()?.mode !== 'history' && {
      noteGuid: editorStore.getState().noteInformation.guid,
      folded: foldedBlockIds(state),
    },
};

/**
 * "h3" gives 3; "h7", "normal" or undefined give 0, which stands for a plain paragraph below.
 */
const levelOf = (value: unknown) => Number(/^h([1-6])$/.exec(String(value))?.[1] ?? 0);

/** The selected paragraphs and headings; blocks inside others stay what they are. */
function* convertible(range: SelectionRange): Generator<PlacedBlock> {
  for (const block of topLevelBlocksInRange(range)) {
    if (hasRole(block.node, 'line')) yield block;
  }
}

const nameOf = ({ type, attrs }: Node) => (type.name === 'h' ? `h${attrs.level}` : type.name);

export const headingCommand: CommandModule = {
  execCommand({ value, state: { selection, schema, tr }, dispatch }) {
    // Asking each generator for one block is enough to learn whether there is anything to convert.
    if (selection.ranges.every(range => convertible(range).next().done) || selectionInMarkers(selection))
      return false;
    // Without `dispatch` the caller only asks whether the command applies, so nothing is built.
    if (!dispatch) return true;
    const level = levelOf(value);
    editSelection(tr, (piece, range) => {
      for (const { pos, node } of convertible(range)) {
        // A heading stays the one that it is: a new identifier would be a change to be told and undone.
        const attrs = level ? { level, blockId: node.attrs.blockId } : null;
        // The node keeps its size, so the positions still to come stay valid. Attributes that
        // aren't passed fall back to their defaults.
        piece.setNodeMarkup(pos, level ? schema.nodes.h : schema.nodes.p, attrs);
        if (level) piece.removeMark(pos + 1, pos + 1 + node.content.size, schema.marks.abbr);
      }
    });
    dispatch(addAnalyticsMeta(tr.scrollIntoView(), 'note-format', level ? String(value) : 'normal'));
    return true;
  },
  /** The kind of block that the selection is in, or holds; none when it touches several. */
  queryCommandValue({ state: { selection } }) {
    const names = new Set<string>();
    for (const { $from, $to } of selection.ranges) {
      const add = (node: Node) => isInGroup(node, 'section') && names.add(nameOf(node));
      let { depth } = $from;
      // Climbs from the innermost block to the nearest one in the group; `add` returns the set,
      // which is truthy, once it has found it. The document itself, at depth 0, is never tried.
      while (depth > 0 && !add($from.node(depth))) depth--;
      $from.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
        // `nodesBetween` also visits ancestors that begin before the range, and the position test
        // leaves these out. Two names already settle the answer, so the walk stops there.
        if (pos >= $from.pos && pos < $to.pos && names.size < 2) add(node);
        return names.size < 2 && !node.isTextblock;
      });
    }
    // Two `h2` blocks give "h2", since the set holds the name once; an `h2` and a `p` give an
    // empty string.
    return names.size === 1 ? [...names][0] : '';
  },
};
