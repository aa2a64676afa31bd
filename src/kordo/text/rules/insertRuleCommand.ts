/*
 * Inserts a horizontal rule at the selection, or below it where placeBelow names a position, once
 * both ends of each range can take one.
 */
import type { ResolvedPos } from 'prosemirror-model';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../base/commands/commandModule';
import { canWrapIn } from '../../base/document/placementChecks';
import { placeBelow } from '../../base/writer/placeBelow';
import { insertHorizontalRule } from './insertHorizontalRule';

export const insertRuleCommand: CommandModule = {
  execCommand({ state, dispatch, view }) {
    const { selection, schema } = state;
    // Asks the parent of the block at the position: the note itself for a top-level paragraph, and
    // also at depth 0.
    const takesRule = ($pos: ResolvedPos) =>
      canWrapIn($pos.node(Math.max($pos.depth - 1, 0)).type, schema.nodes.hr);
    if (!selection.ranges.every(({ $from, $to }) => takesRule($from) && takesRule($to))) return false;
    // Without dispatch this only tells whether the command applies.
    if (!dispatch) return true;
    const below = placeBelow(state);
    const tr = insertHorizontalRule(state, below ?? selection.from, below ?? selection.to);
    dispatch(addAnalyticsMeta(tr, 'note-insert', 'divider'));
    view.focus();
    return true;
  },
};
