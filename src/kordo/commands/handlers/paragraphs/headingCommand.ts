/*
 * Turns the selected paragraphs and headings into headings of one level or back into paragraphs,
 * and reports the style they share. Executing considers only convertible top-level blocks, while
 * the query looks at all section nodes in the ranges.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../../base/commands/commandModule';
import { sectionNodesInRange, topLevelSectionNodesInRange } from '../../../base/utils/sectionNodes';
import { selectionInMarkers } from '../../tools/markers/markerGroups';

/**
 * "h3" gives 3; "h7", "p" or undefined give 0, which stands for a plain paragraph.
 */
const levelOf = (value: unknown) => Number(/^h([1-6])$/.exec(String(value))?.[1] ?? 0);

/** Where the selected paragraphs and headings start; blocks inside others stay what they are. */
function convertible({ ranges }: Selection): ResolvedPos[] {
  return ranges
    .flatMap(topLevelSectionNodesInRange)
    .filter(({ nodeAfter }) => ['p', 'h'].includes(nodeAfter?.type.name ?? ''));
}

const nameOf = ({ type, attrs }: Node) => (type.name === 'h' ? `h${attrs.level}` : type.name);

export const headingCommand: CommandModule = {
  execCommand(_name, value, { selection, schema, tr }, dispatch) {
    if (selectionInMarkers(selection)) return false;
    const blocks = convertible(selection);
    if (!blocks.length || !dispatch) return blocks.length > 0;
    const level = levelOf(value);
    // Changing a block's type or marks moves no positions, so those collected beforehand stay
    // valid throughout the loop.
    for (const { pos, nodeAfter } of blocks) {
      tr.setNodeMarkup(pos, level ? schema.nodes.h : schema.nodes.p, level ? { level } : null);
      // abbr marks carry line heights, among other things, and are taken off the whole text of a
      // new heading.
      if (level) tr.removeMark(pos + 1, pos + 1 + (nodeAfter?.content.size ?? 0), schema.marks.abbr);
    }
    dispatch(addAnalyticsMeta(tr, 'note-format', level ? String(value) : 'normal'));
    return true;
  },
  queryCommandValue(_name, _value, { selection }) {
    const names = new Set<string>();
    for (const range of selection.ranges) {
      for (const { nodeAfter } of sectionNodesInRange(range)) if (nodeAfter) names.add(nameOf(nodeAfter));
    }
    // Mixed styles give an empty string rather than the first one found.
    return names.size === 1 ? [...names][0] : '';
  },
};
