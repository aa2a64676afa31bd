/*
 * Sets and reads the alignment of the selected textblocks through one shared walk. The command
 * first runs it with a visitor that stops at once, just to learn whether there is a textblock,
 * then again for each piece of the selection to write attributes. The query stops as soon as two
 * blocks differ.
 */
import type { Node } from 'prosemirror-model';
import type { SelectionRange } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { editSelection } from '../../base/commands/editInPieces';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';

function eachTextblock(
  ranges: readonly SelectionRange[],
  visit: (block: Node, pos: number) => boolean | undefined,
): boolean {
  let found = false;
  let goOn = true;
  for (const { $from, $to } of ranges) {
    $from.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (node.isTextblock && goOn) {
        found = true;
        goOn = visit(node, pos) !== false;
      }
      return goOn && !node.isTextblock;
    });
  }
  return found;
}

/**
 * The order counts: 'justifyfull' becomes 'full' and then 'justify', while 'justifyright' ends as
 * 'right'.
 */
const alignmentOf = (name: string) => name.replace('justify', '').replace('full', 'justify');

export const alignCommand: CommandModule = {
  execCommand({ name, state: { selection, tr }, dispatch }) {
    const textAlign = alignmentOf(name);
    const found = eachTextblock(selection.ranges, () => false);
    if (!found || !dispatch) return found;
    editSelection(tr, (piece, range) =>
      eachTextblock([range], ({ attrs, type }, pos) => {
        const aligned = 'textAlignLast' in attrs ? { textAlign, textAlignLast: textAlign } : { textAlign };
        // A textblock whose type declares no textAlign is left alone, though it still counts as
        // found.
        if (type.spec.attrs?.textAlign) piece.step(new SetAttrsStep(pos, { ...attrs, ...aligned }));
        return true;
      }),
    );
    dispatch(tr);
    return true;
  },
  /** The alignment that all selected text shares; none when it differs. */
  queryCommandValue({ state: { selection } }) {
    let shared: string | undefined;
    eachTextblock(selection.ranges, ({ attrs }) => {
      const own = attrs.textAlign || 'left';
      const same = shared === undefined || shared === own;
      // An empty string records a difference; undefined would mean that no block has been seen
      // yet.
      shared = same ? own : '';
      return same;
    });
    return shared || '';
  },
};
