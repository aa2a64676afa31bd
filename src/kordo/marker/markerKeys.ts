import type { Fragment, Node, ResolvedPos } from 'prosemirror-model';
import {
  type Command,
  type EditorState,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isCodeblock } from '../base/blocks/codeBlocks';
import { platform } from '../base/config/platform';
import { replaceBlocks } from '../base/document/replaceBlocks';
import { isCut } from '../base/editor/sharedMetas';
import {
  isEmptySubgroup,
  markerGroupFinder,
  markerKind,
  markerPayload,
  markerRecord,
  summaryOf,
} from '../base/schema/markerGroupFinder';
import {
  type MarkerKindName,
  type MarkerPayload,
  markerSummaryCodec,
} from '../base/schema/markerSummaryCodec';
import { hasRole } from '../base/schema/nodeRoles';
import { refreshMarkerGroupClasses } from './markerClasses';

const caretOf = ({ selection }: EditorState): ResolvedPos | null =>
  selection instanceof TextSelection ? selection.$cursor : null;

const sameSummary = (a: Node | null | undefined, b: Node | null | undefined) =>
  !!a && !!b && a.attrs.summary === b.attrs.summary;

const nodeBeside = ($caret: ResolvedPos, side: -1 | 1): Node | null => {
  const { doc, depth } = $caret;
  if (!depth) return null;
  return side < 0 ? doc.resolve($caret.before()).nodeBefore : doc.resolve($caret.after()).nodeAfter;
};

/** Code never becomes text by the way. */
const isLine = (node: Node) => node.isTextblock && !node.type.spec.isolating;

const moveCaret = (tr: Transaction, pos: number) =>
  tr.setSelection(TextSelection.create(tr.doc, pos)).scrollIntoView();

/** Appends a text block to the marked paragraph before it. A plain paragraph takes its place at the end. */
function joinInto(tr: Transaction, end: number, block: Node): Transaction {
  const start = end + 1;
  const isLast = !tr.doc.resolve(start + block.nodeSize).nodeAfter;
  tr.delete(start, start + block.nodeSize);
  if (isLast) tr.insert(start, block.type.schema.nodes.p.create());
  return moveCaret(tr.insert(end, block.content), end);
}

/**
 * Deletes a selection over marked passages so that each passage keeps its parts: a part whose lines are all
 * selected stays as an empty line.
 */
export const deleteAcrossMarkerGroups: Command = ({ selection, doc, schema, tr }, dispatch) => {
  const { $from, $to, from, to, empty } = selection;
  if (empty || (!$from.parent.attrs.summary && !$to.parent.attrs.summary)) return false;
  const [start, end] = [markerRecord($from.parent), markerRecord($to.parent)];
  const [startKind, endKind] = [markerSummaryCodec.kindOf(start), markerSummaryCodec.kindOf(end)];
  const [startPayload, endPayload] = [markerSummaryCodec.payloadOf(start), markerSummaryCodec.payloadOf(end)];
  if (startKind === endKind && startPayload?.guid === endPayload?.guid) return false;

  const { groupsAt, firstSubgroup, lastSubgroup } = markerGroupFinder;
  const startGroup = groupsAt(from, doc);
  const first = firstSubgroup(startGroup);
  const last = lastSubgroup(startGroup);
  const firstAtEnd = firstSubgroup(groupsAt(to, doc));
  const { p } = schema.nodes;
  const kept: Node[] = [];
  const keep = (kind: MarkerKindName, payload: MarkerPayload, content?: Fragment) =>
    kept.push(p.create({ summary: summaryOf(kind, payload) }, content));

  if (startPayload) {
    if (first && last && first.from < last.from && from === first.from) keep(first.module, startPayload);
    if (last && from < last.from && to >= last.to) keep(last.module, startPayload);
  }
  if (endPayload) {
    const isOther = startPayload?.guid !== endPayload.guid;
    if (firstAtEnd && to > firstAtEnd.to && from < firstAtEnd.from && isOther)
      keep(firstAtEnd.module, endPayload);
    if (endKind) keep(endKind, endPayload, $to.parent.content.cut($to.parentOffset));
  }
  // Selected from its start on, the last part keeps that line.
  const keepsLine = !end && first !== last && from === last?.from && to >= last.to;
  if (!kept.length && !keepsLine) return false;
  if (!dispatch) return true;

  // With one end of the cut between blocks, the lines at its two sides don't run into each other.
  const [cutFrom, cutTo] = [start ? $from.after() : from, end ? $to.after() : to];
  tr.delete(cutFrom, cutTo);
  tr.insert(start ? cutFrom : tr.mapping.map(cutTo), kept);
  if (start) tr.delete(from, $from.end());
  dispatch(tr.setSelection(Selection.near(tr.doc.resolve(from))).scrollIntoView());
  return true;
};

/** What is typed over such a selection goes where it began. */
export function typeAcrossMarkerGroups(view: EditorView, text: string): boolean {
  return deleteAcrossMarkerGroups(view.state, tr => view.dispatch(tr.insertText(text)));
}

/**
 * The same for a word that an input method begins to compose. On Android code that gets the focus now would take the
 * first letter twice: the word stays in the passage below it.
 */
export function composeAcrossMarkerGroups(view: EditorView): boolean {
  const { $from, $to } = view.state.selection;
  const staysBelow = platform.getIsAndroid() && isCodeblock($from.parent);
  return deleteAcrossMarkerGroups(view.state, tr => {
    const rest = $to.end() - $to.pos;
    if (staysBelow)
      tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map($to.after()) - 1 - rest)).scrollIntoView();
    // The word belongs to the same undo step only where that ended.
    const caret = tr.selection.from;
    view.dispatch(tr.insertText(' ', caret).delete(caret, caret + 1));
  });
}

/** The same for a selection that is cut: the clipboard has taken it out as plain text. */
export function keepPartsOfCut(
  transactions: readonly Transaction[],
  before: EditorState,
  { tr }: EditorState,
): Transaction | null {
  if (!transactions.some(isCut)) return null;
  let kept: Transaction | undefined;
  deleteAcrossMarkerGroups(before, deletion => {
    kept = deletion;
  });
  if (!kept) return null;
  replaceBlocks(tr, kept.doc.children);
  return tr.setSelection(Selection.near(tr.doc.resolve(kept.selection.from)));
}

function backspaceInGroup($caret: ResolvedPos, tr: Transaction): Transaction | null {
  const { pos, doc, parent } = $caret;
  const bounds = markerGroupFinder.subgroupBounds(pos, doc);
  if (!bounds) return null;
  const [first, last] = bounds;
  const isEmptyGroup =
    first.from === pos && isEmptySubgroup(first) && (first === last || isEmptySubgroup(last));
  if (isEmptyGroup) {
    tr.delete(first.from - 1, last.to);
    if (!tr.doc.childCount) tr.insert(0, parent.type.create());
    const near = Selection.near(tr.doc.resolve(Math.min(Math.max(1, pos - 2), tr.doc.content.size)), -1);
    return tr.setSelection(near).scrollIntoView();
  }
  const before = nodeBeside($caret, -1);
  if (!before || sameSummary(before, parent)) return null;
  const isFirstOfLast = pos === last.from;
  const end = Selection.near(doc.resolve(pos - 2), -1);
  if (isFirstOfLast && !isEmptySubgroup(last) && !parent.childCount) {
    tr.delete(pos - 1, pos + 1);
    return tr.setSelection(Selection.near(tr.doc.resolve(end.to), -1)).scrollIntoView();
  }
  // Book text and thoughts never run into each other: only the caret goes on.
  return tr.setSelection(end).scrollIntoView();
}

export const markerBackspace: Command = (state, dispatch, view) => {
  const $caret = caretOf(state);
  if (!$caret) return deleteAcrossMarkerGroups(state, dispatch, view);
  if ($caret.parentOffset > 0 || !$caret.depth) return false;
  const { parent, pos } = $caret;
  if (markerRecord(parent)) {
    const tr = backspaceInGroup($caret, state.tr);
    if (tr) dispatch?.(tr);
    return !!tr;
  }
  if (!isLine(parent) || parent.attrs.summary || !markerRecord(nodeBeside($caret, -1))) return false;
  dispatch?.(joinInto(state.tr, pos - 2, parent));
  return true;
};

export const markerDelete: Command = (state, dispatch, view) => {
  const $caret = caretOf(state);
  if (!$caret) return deleteAcrossMarkerGroups(state, dispatch, view);
  const { parent, pos, parentOffset, doc } = $caret;
  const kind = markerKind(parent);
  const next = kind && parentOffset === parent.content.size ? nodeBeside($caret, 1) : null;
  if (!next) return false;
  if (!isLine(next)) {
    // The only line of a part stays, though nobody has written in it yet.
    const isOnly = !parent.childCount && !sameSummary(nodeBeside($caret, -1), parent);
    return isOnly && !next.type.spec.selectOnDelete && !hasRole(next, 'box');
  }
  const nextKind = markerKind(next);
  if (!nextKind) {
    dispatch?.(joinInto(state.tr, pos, next));
    return true;
  }
  if (nextKind === kind) return false;
  const start = pos + 1;
  if (sameSummary(doc.resolve(start + next.nodeSize).nodeAfter, next)) return false;
  const { tr } = state;
  tr.delete(start + 1, start + 1 + next.content.size).insert(pos, next.content);
  dispatch?.(moveCaret(tr, pos));
  return true;
};

/** The position classes follow once Enter has made a new line. */
function refreshAfterEnter($caret: ResolvedPos, view: EditorView | undefined): void {
  if (markerKind($caret.parent) !== 'userExperience' || !view) return;
  const isAfterBox = $caret.nodeBefore?.type.name === 'todo' && !$caret.nodeAfter;
  if (isAfterBox) return;
  const element = view.nodeDOM($caret.before());
  if (element instanceof Element) element.classList.remove('footer');
  refreshMarkerGroupClasses();
}

/** What is deleted leaves its two sides on lines of their own, as Enter wants them: the caret goes to the second. */
export const enterAcrossMarkerGroups: Command = (state, dispatch, view) =>
  deleteAcrossMarkerGroups(
    state,
    dispatch &&
      (tr => {
        const next = Selection.findFrom(tr.doc.resolve(tr.selection.$from.after()), 1, true);
        dispatch(next ? tr.setSelection(next) : tr);
      }),
    view,
  );

/** An empty line of a passage lets the writer go on: to its other part, or out of it. */
export const markerEnter: Command = (state, dispatch, view) => {
  const $caret = caretOf(state);
  if (!$caret) return enterAcrossMarkerGroups(state, dispatch, view);
  if (!$caret.depth) return false;
  const { parent, pos } = $caret;
  const payload = markerPayload(parent);
  if (!payload || parent.childCount > 0) {
    refreshAfterEnter($caret, view);
    return false;
  }
  const [before, after] = [nodeBeside($caret, -1), nodeBeside($caret, 1)];
  const { tr, schema } = state;
  const { p } = schema.nodes;
  if (payload.guid && markerPayload(after)?.guid !== payload.guid) {
    const isAlone = markerPayload(before)?.guid !== payload.guid || markerKind(before) !== markerKind(parent);
    if (isAlone) moveCaret(tr.insert(pos + 1, p.create()), pos + 2);
    else tr.setNodeAttribute(pos - 1, 'summary', null).scrollIntoView();
  } else if (sameSummary(after, parent)) {
    moveCaret(tr.insert(pos + 1, p.create({ summary: parent.attrs.summary })), pos + 2);
  } else if (sameSummary(before, parent)) {
    moveCaret(tr.delete(pos - 1, pos + 1), pos);
  } else moveCaret(tr, pos + 2);
  dispatch?.(tr);
  return true;
};

export const markerArrowLeft: Command = (state, dispatch) => {
  const $caret = caretOf(state);
  if (!$caret || $caret.pos <= 1 || $caret.parentOffset > 0 || $caret.parent.type.name !== 'p') return false;
  if (!markerRecord(nodeBeside($caret, -1))) return false;
  dispatch?.(moveCaret(state.tr, $caret.pos - 2));
  return true;
};

export const markerArrowRight: Command = (state, dispatch) => {
  const $caret = caretOf(state);
  if (!$caret || $caret.pos <= 1 || !markerRecord($caret.parent)) return false;
  const next = $caret.parentOffset === $caret.parent.content.size ? nodeBeside($caret, 1) : null;
  if (!next || next.isAtom) return false;
  let found: number | null = null;
  state.doc.nodesBetween($caret.pos + 1, state.doc.content.size, (node, pos) => {
    if (found === null && node.type.name === 'p' && pos > $caret.pos) found = pos + 1;
    return found === null && !node.isTextblock;
  });
  if (found === null) return false;
  dispatch?.(moveCaret(state.tr, found));
  return true;
};
