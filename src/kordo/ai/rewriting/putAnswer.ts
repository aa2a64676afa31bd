import { Fragment, type Node, Slice } from 'prosemirror-model';
import {
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { removeEmptiedLine } from '../../base/document/deleteText';
import { besideBox } from '../../base/document/places';
import { changedRanges } from '../../base/document/selectionRanges';
import { asAnswer } from '../../base/editor/sharedMetas';
import { besideList, isList, joinListsAt } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { lendCells } from '../../base/tables/LentCells';
import { giveSelectionBack, lendSelection } from '../../base/writer/lendSelection';
import { belowPassage } from '../../base/writer/placeBelow';
import { answers } from '../answer/answers.carried';
import type { AIResultBlock } from '../answer/answerTypes';
import { addedText } from './addedText';
import { endOfText } from './assistantSays';
import { opened, placeOfTitle, withCode, withMarkers, withTasks, withUnread } from './fitAnswer';
import { keepMarks } from './keepMarks';
import { keepUnread, unreadIn } from './keepUnread';
import {
  aboveStart,
  beforeNextLine,
  belowCells,
  endsAbove,
  isInnerList,
  meantText,
  wholeBlocks,
} from './meantText';
import { partAround, partBelow, partList, takeAbove } from './partLists';
import { rewrittenCells } from './rewrittenCells';
import { type Edits, onTop, rewrittenLines } from './rewrittenLines';
import { selectedLines } from './selectedLines';

export const selectedText = ({ selection }: EditorState): string => {
  const { content } = selection.content();
  return content.textBetween(0, content.size, ' ');
};

/** Selects the text of an answer. A rule at its end is selected alone: what is written next goes below it. */
function selectAnswer(tr: Transaction, from: number, to: number): void {
  const { doc } = tr;
  const $to = doc.resolve(to);
  // What was parted for the answer goes on right behind it.
  const { nodeBefore } = $to.parent.isTextblock ? $to : aboveStart($to);
  let selection = besideBox(TextSelection.between(doc.resolve(from), doc.resolve(to), -1));
  const hasNoEnd = selection.from < from || selection.to > to || (nodeBefore?.isBlock && nodeBefore.isLeaf);
  // Who writes in code has the caret of that.
  if (hasNoEnd && !hasRole(tr.selection.$from.parent, 'code'))
    doc.nodesBetween(from, to, (node, pos) => {
      if (node.isBlock && node.isLeaf) selection = NodeSelection.create(doc, pos);
    });
  tr.setSelection(selection);
}

const wordsOf = (nodes: readonly Node[]): string => nodes.map(({ textContent }) => textContent).join(' ');

const isLine = (node: Node) => hasRole(node, 'line');

/** Where a finished answer goes: after the line that holds the selection's end, before an empty one. */
function insertionPoint({ doc, selection }: EditorState): number {
  const { $to } = beforeNextLine(selection);
  const below = belowCells(selection);
  if (below !== undefined) return below;
  // Right below a picture, card or table with which the selection ends.
  if (!selection.empty && !selection.$to.parent.inlineContent) return selection.to;
  let start = $to.depth === 0 ? $to.pos : undefined;
  for (let depth = $to.depth; depth > 0 && start === undefined; depth--)
    if (isLine($to.node(depth)))
      start = $to.before(depth > 1 && $to.node(depth - 1).type.name === 'li' ? depth - 1 : depth);
  // Code that is selected with the text around it is text, too.
  if (start === undefined) return isLine(selection.$to.parent) ? $to.after() : doc.content.size;
  const next = doc.nodeAt(start);
  const point = start + (!next || (isLine(next) && !next.content.size) ? 0 : next.nodeSize);
  // A passage of a book stays in one piece.
  return belowPassage(doc.resolve(point)) ?? point;
}

/** Puts an answer below what it was asked about. Tells, as the others do, whether the note has taken it. */
export function insertAnswer(view: EditorView, blocks: readonly AIResultBlock[]): boolean {
  const nodes = answers().aiResultToNodes(blocks, view);
  if (!nodes.length || !view.editable) return false;
  let point = insertionPoint(view.state);
  // Whoever undoes this writes on in the line that was asked about, not over it.
  giveSelectionBack();
  const { tr } = view.state;
  // Inside a list there is place for another one only.
  if (!nodes.every(node => isList(node)))
    while (isList(tr.doc.resolve(point).parent)) point = besideList(tr, point);
  // What a quote or callout can't hold all of stands below that.
  const $point = tr.doc.resolve(point);
  const isTaken = nodes.every(({ type }) => $point.parent.type.contentMatch.matchType(type));
  if (hasRole($point.parent, 'box') && !isTaken) point = $point.after();
  tr.insert(point, nodes);
  const end = changedRanges(tr).at(-1)?.to ?? point;
  selectAnswer(tr, point, end);
  return putIn(view, asUndoStep(tr).scrollIntoView());
}

/** Puts an answer in place of the selected text, which was `asked` about as it was then. */
export function replaceByAnswer(view: EditorView, blocks: readonly AIResultBlock[], asked?: string): boolean {
  const given = answers().aiResultToNodes(blocks, view);
  if (!given.length || !view.editable) return false;
  const all = meantText(view.state.selection);
  const cells = all instanceof CellSelection && rewrittenCells(given, all);
  if (cells) return rewrite(view, { lines: cells, added: [], ticks: [] }, asked);
  // Somebody has written something else over the text that this was to replace, or several cells are selected.
  if ((all.empty && all.$to.parent.content.size) || all instanceof CellSelection)
    return insertAnswer(view, blocks);
  const { doc } = all.$from;
  const above = placeOfTitle(given, all);
  const answer = withCode(above === undefined ? given : given.slice(1), all);
  const title = above === undefined ? undefined : { pos: above, node: given[0] };
  const marked = withMarkers(answer, all);
  const edits = (marked && rewrittenLines(marked, all)) ?? rewrittenLines(answer, all);
  if (edits) {
    const added = title ? [...onTop(doc, title), ...edits.added] : edits.added;
    return rewrite(view, { ...edits, added }, asked);
  }
  // Where empty lines above it are selected, too, its place goes with them.
  const isAbove = title && title.pos <= all.from && !hasRole(doc.resolve(title.pos).parent, 'item');
  const top = isAbove ? title : undefined;
  const size = endOfText(answer, selectedLines(all));
  const text = keepMarks(withTasks(answer.slice(0, size), all), doc, all.from, all.to);
  const nodes = withUnread([...(title && !top ? [title.node] : []), ...text, ...answer.slice(size)], all);
  const areLists = nodes.every(node => isList(node));
  const whole = wholeBlocks(all);
  const isInner = areLists && !!whole && isInnerList(all.$to.doc, whole);
  // It keeps its level.
  const open = isInner ? new Slice(Fragment.from(nodes), 0, 0) : opened(nodes, all);
  // The last line goes on in nothing.
  const slice = whole && !open.openStart ? new Slice(open.content, 0, 0) : open;
  const selection = slice.openStart ? besideBox(all) : all;
  const { from, to } = selection;
  const now = selectedText(view.state);
  const unread = unreadIn(doc, selection, Fragment.from(nodes));
  giveSelectionBack();
  const { tr } = view.state;
  tr.setSelection(selection);
  const added = addedText(asked ?? now, now, wordsOf(nodes));
  if (whole && !slice.openStart && !slice.openEnd) {
    let place = isInner ? whole : partList(tr, whole);
    // Inside a list there is place for another one only.
    while (!areLists && isList(tr.doc.resolve(place.start).parent)) place = partList(tr, place);
    tr.replaceRange(place.start, place.end, slice);
  } else {
    const below = endsAbove(selection) ? takeAbove(tr, selection) : partBelow(tr, selection);
    const parted = tr.steps.length;
    tr.replaceSelection(slice);
    if (below !== undefined) joinListsAt(tr, tr.mapping.slice(parted).map(below));
    if (areLists && !slice.openStart && !slice.openEnd) partAround(tr, tr.mapping.map(from, -1), nodes);
  }
  const $to = tr.doc.resolve(tr.mapping.map(to));
  // Behind a table, a selection that goes down to the next line still ends in that.
  const end = endsAbove(all) ? aboveStart($to).pos : $to.pos;
  const steps = tr.steps.length;
  // Nobody has seen what others wrote there while the answer came: it stays, behind that.
  if (added) tr.insertText(` ${added}`, end);
  keepUnread(tr, end, unread);
  removeEmptiedLine(tr, end);
  removeEmptiedLine(tr, tr.mapping.map(from, -1));
  const [start, last] = [tr.mapping.map(from, -1), tr.mapping.slice(steps).map(end, -1)];
  const $last = tr.doc.resolve(last);
  // A line that was parted goes on below a list, a table or a rule.
  const isBelow = !slice.openEnd && $last.parent.isTextblock && !$last.parentOffset;
  const behind = isBelow ? $last.before() : last;
  if (top) tr.insert(top.pos, top.node);
  selectAnswer(tr, top?.pos ?? start, behind + (top?.node.nodeSize ?? 0));
  return putIn(view, asUndoStep(tr));
}

function rewrite(view: EditorView, { lines, added, ticks }: Edits, asked?: string): boolean {
  const now = selectedText(view.state);
  const others = addedText(asked ?? now, now, wordsOf(lines.flatMap(({ words }) => words.content)));
  giveSelectionBack();
  const { tr, doc } = view.state;
  for (const { pos, checked } of ticks) tr.setNodeAttribute(pos, 'checked', checked);
  const answer = lines.reduce((all, { words }) => all.append(words), Fragment.empty);
  for (const { start, end, words, heading, isGone } of [...lines].reverse()) {
    const unread = unreadIn(doc, { from: start, to: end }, answer);
    tr.replaceWith(start, end, words);
    if (heading) {
      const { textAlign } = doc.resolve(start).parent.attrs;
      tr.setNodeMarkup(start - 1, heading.type, { ...heading.attrs, textAlign });
    }
    keepUnread(tr, start + words.size, unread);
    if (isGone) removeEmptiedLine(tr, start);
  }
  for (const { pos, node } of [...added].reverse()) tr.insert(tr.mapping.map(pos, -1), node);
  const [first, last] = [added[0]?.pos ?? Infinity, added.at(-1)?.pos ?? 0];
  const start = tr.mapping.map(Math.min(first, lines[0].start), -1);
  let end = tr.mapping.map(Math.max(last, lines.at(-1)!.end));
  // Nobody has seen what others wrote there while the answer came: it stays, behind that.
  if (others) {
    end = Selection.near(tr.doc.resolve(end), -1).to;
    tr.insertText(` ${others}`, end);
  }
  if (tr.selection instanceof CellSelection) lendCells(tr);
  else selectAnswer(tr, start, end);
  return putIn(view, asUndoStep(tr));
}

/** The answer stays selected until one writes on. A note that has refused it has nothing there. */
function putIn(view: EditorView, tr: Transaction): boolean {
  view.dispatch(asAnswer(tr));
  if (view.state.doc === tr.before) return false;
  lendSelection(view, tr.selection);
  return true;
}
