import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import {
  type MarkerKindName,
  type MarkerPayload,
  type MarkerSummary,
  markerSummaryCodec,
} from './markerSummaryCodec';

/** One kind's paragraphs within a group: from the first one's text to the end of the last. */
export interface MarkerGroupRange {
  module: MarkerKindName;
  from: number;
  to: number;
}

export type MarkerGroup = Partial<Record<MarkerKindName, MarkerGroupRange>>;

/** A paragraph's record, when it belongs to a marked passage. */
export function markerRecord(node: Node | null | undefined): MarkerSummary | null {
  if (node?.type.name !== 'p' || !node.attrs.summary) return null;
  const record = markerSummaryCodec.decode(node.attrs.summary);
  return markerSummaryCodec.kindOf(record) ? record : null;
}

export const markerKind = (node: Node | null | undefined): MarkerKindName | null =>
  markerSummaryCodec.kindOf(markerRecord(node));

export const markerPayload = (node: Node | null | undefined): MarkerPayload | undefined =>
  markerSummaryCodec.payloadOf(markerRecord(node));

/** Before the marked paragraph around a position, or the position itself beside one. */
function startPoint($pos: ResolvedPos): ResolvedPos | null {
  if ($pos.depth && markerRecord($pos.parent)) return $pos.doc.resolve($pos.before());
  return markerRecord($pos.nodeAfter) || markerRecord($pos.nodeBefore) ? $pos : null;
}

/** The group of marked paragraphs around a position, by kind. */
function groupsAt(pos: number, doc: Node): MarkerGroup | null {
  const $start = startPoint(doc.resolve(pos));
  if (!$start) return null;
  const { parent } = $start;
  const guid = markerPayload($start.nodeAfter?.attrs.summary ? $start.nodeAfter : $start.nodeBefore)?.guid;
  if (!guid) return null;

  const group: MarkerGroup = {};
  const add = (node: Node, from: number): boolean => {
    const module = markerPayload(node)?.guid === guid ? markerKind(node) : null;
    if (!module) return false;
    const known = group[module];
    const to = from + node.nodeSize;
    group[module] = {
      module,
      from: Math.min(known?.from ?? from + 1, from + 1),
      to: Math.max(known?.to ?? to, to),
    };
    return true;
  };
  const index = $start.index();
  let at = $start.pos;
  for (let i = index - 1; i >= 0; i--) {
    at -= parent.child(i).nodeSize;
    if (!add(parent.child(i), at)) break;
  }
  at = $start.pos;
  for (let i = index; i < parent.childCount && add(parent.child(i), at); i++) at += parent.child(i).nodeSize;
  return group;
}

function firstSubgroup(group: MarkerGroup | null): MarkerGroupRange | null {
  const { bookFragment, userExperience } = group ?? {};
  if (!bookFragment || !userExperience) return bookFragment ?? userExperience ?? null;
  return bookFragment.from < userExperience.from ? bookFragment : userExperience;
}

function lastSubgroup(group: MarkerGroup | null): MarkerGroupRange | null {
  const { bookFragment, userExperience } = group ?? {};
  if (!bookFragment) return userExperience ?? null;
  return userExperience && userExperience.from > bookFragment.from ? userExperience : bookFragment;
}

export const markerGroupFinder = {
  groupsAt,
  firstSubgroup,
  lastSubgroup,
  subgroupBounds(pos: number, doc: Node): [MarkerGroupRange, MarkerGroupRange] | null {
    const group = groupsAt(pos, doc);
    const first = firstSubgroup(group);
    const last = lastSubgroup(group);
    return first && last ? [first, last] : null;
  },
};

/** A part that is one empty paragraph. */
export const isEmptySubgroup = ({ from, to }: MarkerGroupRange): boolean => to - from === 1;

/** Whether the selection touches a passage of a book note, or the reader's notes on one. */
export function selectionInMarkers({ ranges }: Selection, kind?: MarkerKindName): boolean {
  const matches = (node: Node) => {
    const found = markerKind(node);
    return found !== null && (!kind || found === kind);
  };
  return ranges.some(({ $from, $to }) => {
    let found = matches($from.parent) || matches($to.parent);
    if (!found && !$from.sameParent($to)) {
      $from.doc.nodesBetween($from.pos, $to.pos, node => {
        found ||= matches(node);
        return !found && !node.isTextblock;
      });
    }
    return found;
  });
}

/** The paragraphs of the passage at a position: its text and the reader's thoughts on it, which stand together. */
export function markerGroupAround($pos: ResolvedPos): { from: number; to: number } | null {
  if (!markerRecord($pos.doc.maybeChild($pos.index(0)))) return null;
  const bounds = markerGroupFinder.subgroupBounds($pos.pos, $pos.doc);
  return bounds && { from: bounds[0].from - 1, to: Math.max(bounds[0].to, bounds[1].to) };
}

/** The `summary` of a paragraph of one kind in a group. */
export const summaryOf = (kind: MarkerKindName, payload: MarkerPayload): string | null =>
  markerSummaryCodec.encode({ [kind]: payload });
