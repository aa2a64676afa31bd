import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import {
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { clearBetween, partsCells, removeEmptiedLine } from '../../base/document/deleteText';
import { randomBase64UrlId } from '../../base/document/ids';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { besideBox, isAtEnd, isAtStart } from '../../base/document/places';
import { changedRanges } from '../../base/document/selectionRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { takeInMovedCaret } from '../../base/editor/frameworkInternals';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { kordoL10n } from '../../base/l10n/localizer';
import { besideList, innermostList, isList, joinListsAt } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { lendCells } from '../../base/tables/LentCells';
import { findAnyTable, findCellOf, findSmartTable } from '../../base/tables/tableFinders';
import { textDiff } from '../../base/text/textDiff';
import { giveSelectionBack, lendSelection } from '../../base/writer/lendSelection';
import { belowPassage } from '../../base/writer/placeBelow';
import { answers } from '../answer/answers.carried';
import type { AIRequestInfo, AIResultBlock } from '../answer/answerTypes';
import type { AnswerPart, GrowingAnswer } from '../answer/GrowingAnswer';
import { AIGatewayClient } from './AIGatewayClient';
import { failureTextKey } from './aiConstants';
import { keepItems } from './keepItems';
import { countLines, keepMarks } from './keepMarks';
import { releaseBlock } from './releaseSplitBlocks';
import { rewrittenCells } from './rewrittenCells';
import type { AIWriteRecord, AIWriteSnapshot } from './writeRecords';

interface Range {
  start: number;
  end: number;
}

interface BlockRange extends Range {
  nodes: Node[];
}

/** An answer that is being typed into the note. */
interface Rendering {
  requestId: unknown;
  answer: GrowingAnswer;
  /** The blocks that each part became, as they were written. */
  made: Map<AnswerPart, Node[]>;
}

const selectedText = ({ selection }: EditorState): string => {
  const { content } = selection.content();
  return content.textBetween(0, content.size, ' ');
};

/** A selection that goes down to the start of a line means nothing of that. */
function beforeNextLine(selection: Selection): Selection {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || !isAtStart($to) || $from.sameParent($to)) return selection;
  const last = Selection.findFrom($to.doc.resolve($to.before()), -1, true);
  if (!last || last.head < $from.pos || partsCells($from, last.$head)) return selection;
  return beforeNextLine(TextSelection.create($to.doc, $from.pos, last.head));
}

/** Nor does one that begins at a line's end mean that line: the answer would run into its last word. */
function belowLineEnd(selection: Selection): Selection {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || !isAtEnd($from) || $from.sameParent($to)) return selection;
  const first = Selection.findFrom($from.doc.resolve($from.after()), 1, true);
  if (!first || first.head > $to.pos || partsCells(first.$head, $to)) return selection;
  return belowLineEnd(TextSelection.create($from.doc, first.head, $to.pos));
}

/** An answer has no blanks at its ends: those that part the selected words from others in their line stay. */
function betweenBlanks(selection: Selection): Selection {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection)) return selection;
  const first = isAtStart($from) ? '' : ($from.nodeAfter?.text ?? '');
  const last = isAtEnd($to) ? '' : ($to.nodeBefore?.text ?? '');
  const from = $from.pos + first.length - first.trimStart().length;
  const to = $to.pos - last.length + last.trimEnd().length;
  return from < to ? TextSelection.create($from.doc, from, to) : selection;
}

/** Nor is there a task without words: its box goes with them. */
function withBox(selection: Selection): Selection {
  const { $from, $to } = selection;
  const isWhole = $from.parentOffset === 1 && $to.pos >= $from.end() && $to.pos > $from.pos;
  if (!isWhole || $from.nodeBefore?.type.name !== 'todo') return selection;
  return TextSelection.create($from.doc, $from.pos - 1, $to.pos);
}

/** The blocks that are selected from the first one's start to the last one's end, with the list that holds no more. */
function wholeBlocks({ $from, $to, from, to }: Selection): Range | null {
  const range = $from.blockRange($to);
  if (!range) return null;
  let { depth, start, end } = range;
  if (from - start !== $from.depth - depth || end - to !== $to.depth - depth) return null;
  for (; depth && !$from.node(depth).type.spec.isolating; depth--) {
    if (start !== $from.start(depth) || end !== $from.end(depth)) break;
    start--;
    end++;
  }
  // A box holds lines only.
  return hasRole($from.node(depth), 'box') ? null : { start, end };
}

/** A whole list within a list. */
function isInnerList(doc: Node, { start, end }: Range): boolean {
  const { parent, nodeAfter } = doc.resolve(start);
  return isList(parent) && isList(nodeAfter) && start + nodeAfter.nodeSize === end;
}

/** Gives some of a list's items a list of their own, and answers where that stands: another kind would go into theirs. */
function partList(tr: Transaction, { start, end }: Range): Range {
  const $start = tr.doc.resolve(start);
  if (!isList($start.parent)) return { start, end };
  if (end < $start.end()) tr.split(end);
  if (!$start.nodeBefore) return { start: start - 1, end: end + 1 };
  tr.split(start);
  return { start: start + 1, end: end + 3 };
}

/** Parts a list or box from its lines below the selected text: they would go into the first one that is selected. */
function partBelow(tr: Transaction, { $from, $to }: Selection): number | undefined {
  const depth = $from.sharedDepth($to.pos) + 1;
  if (depth >= $to.depth || $from.node(depth)?.type === $to.node(depth).type) return;
  const end = $to.after(depth + 1);
  if (!hasRole($to.node(depth), 'list', 'box') || end === $to.end(depth)) return;
  tr.split(end);
  return end + 1;
}

/** Lists that have come between the halves of another kind's items part their list. */
function partAround(tr: Transaction, pos: number, lists: readonly Node[]): void {
  const $pos = tr.doc.resolve(pos);
  let { depth } = $pos;
  while (depth && !isList($pos.node(depth))) depth--;
  if (!depth || depth === $pos.depth) return;
  const start = $pos.after(depth + 1);
  if (!tr.doc.nodeAt(start)?.eq(lists[0])) return;
  const place = partList(tr, { start, end: start + Fragment.from(lists).size });
  tr.replaceWith(place.start, place.end, lists);
}

/** Whether it goes down to the start of a line that isn't meant. */
const endsAbove = ({ $from, $to }: Selection): boolean => !$from.sameParent($to) && isAtStart($to);

/** Leaves a caret in place of all that is selected above the line at whose start that ends: this one stays apart. */
function takeAbove(tr: Transaction, { $from, $to }: Selection): undefined {
  clearBetween(tr, $from, $to);
  tr.setSelection(TextSelection.create(tr.doc, $from.pos));
}

/** The place before all that begins there. */
function aboveStart($pos: ResolvedPos): ResolvedPos {
  return $pos.depth && !$pos.parentOffset ? aboveStart($pos.doc.resolve($pos.before())) : $pos;
}

/** Selects the text of an answer. A rule at its end is selected alone: what is written next goes below it. */
function selectAnswer(tr: Transaction, from: number, to: number): void {
  const { doc } = tr;
  const $to = doc.resolve(to);
  // What was parted for the answer goes on right behind it.
  const { nodeBefore } = $to.parent.isTextblock ? $to : aboveStart($to);
  let selection: Selection = TextSelection.between(doc.resolve(from), doc.resolve(to), -1);
  const hasNoEnd = selection.from < from || selection.to > to || (nodeBefore?.isBlock && nodeBefore.isLeaf);
  // Who writes in code has the caret of that.
  if (hasNoEnd && !hasRole(tr.selection.$from.parent, 'code'))
    doc.nodesBetween(from, to, (node, pos) => {
      if (node.isBlock && node.isLeaf) selection = NodeSelection.create(doc, pos);
    });
  tr.setSelection(selection);
}

/** The same words in other letters are nothing new. */
function addedText(old: string, text: string): string {
  const change = textDiff(old.toLowerCase(), text.toLowerCase());
  return change ? text.slice(change.from, change.from + change.text.length).trim() : '';
}

/** Blocks that `selectAIWriteBlock` looks into. */
const isLine = (node: Node) => hasRole(node, 'line');

/**
 * Files, pictures, cards, dates and locked text: the assistant has read nothing of them. Of a smart table it has read some
 * words, and nothing of its columns, people, options and ticks. Some have their place in the answer already.
 */
function unreadIn(doc: Node, { from, to }: Pick<Selection, 'from' | 'to'>, answer: Fragment): Node[] {
  const found: Node[] = [];
  const kept = new Set<Node>();
  answer.descendants(node => {
    kept.add(node);
  });
  doc.nodesBetween(from, to, (node, pos) => {
    const isWhole = from <= pos && pos + node.nodeSize <= to;
    const isUnread =
      isWhole && (node.isAtom ? !!node.type.spec.selectOnDelete : node.type.name === 'smarttable');
    if (isUnread && !kept.has(node)) found.push(node);
    return !isUnread;
  });
  return found;
}

/** Puts them behind the answer: chips into its last line, blocks below that. */
function keepUnread(tr: Transaction, end: number, nodes: readonly Node[]): void {
  const { schema } = tr.doc.type;
  const chips = nodes.filter(({ isInline }) => isInline);
  const blocks = nodes.filter(({ isInline }) => !isInline);
  const $end = tr.doc.resolve(end);
  const isInLine = isLine($end.parent);
  if (chips.length && !isInLine) blocks.unshift(schema.nodes.p.create(null, chips));
  let { depth } = $end;
  while (depth && !hasRole($end.node(depth), 'cell')) depth--;
  if (blocks.length) tr.insert($end.depth > depth ? $end.after(depth + 1) : end, blocks);
  if (chips.length && isInLine) tr.insert(end, [schema.text(' '), ...chips]);
}

/** Below a table whose selected cells are no place for an answer: several, or one of numbers, dates and the like. */
function belowCells(selection: Selection): number | undefined {
  const { $to } = selection;
  const smart = findSmartTable($to);
  const cell = smart && findCellOf(smart, $to);
  const isOfValues = !!cell && typeInfoOf(cell.node).type !== 'text';
  const table = isOfValues ? smart : selection instanceof CellSelection && findAnyTable($to);
  return table ? table.pos + table.node.nodeSize : undefined;
}

interface Line extends Range {
  words: Fragment;
}

/** Code that an answer repeats stays as it is: read as plain text, it would come back as lines without their indent. */
function withCode(answer: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const textOf = (nodes: readonly Node[]) =>
    nodes
      .flatMap(({ textContent }) => textContent.split('\n'))
      .map(line => line.trim())
      .filter(Boolean);
  let nodes = answer;
  $from.doc.nodesBetween(from, to, code => {
    if (!hasRole(code, 'code')) return !code.isTextblock;
    const text = textOf([code]);
    // It comes as a block of code, or as a line for each of its own.
    for (const size of text.length ? [1, text.length] : []) {
      const at = nodes.findIndex((_, i) => textOf(nodes.slice(i, i + size)).join('\n') === text.join('\n'));
      if (at < 0) continue;
      nodes = [...nodes.slice(0, at), code, ...nodes.slice(at + size)];
      break;
    }
    return false;
  });
  return nodes;
}

/** What an answer has rewritten line by line stays what it is: items, tasks, headings, indented lines and cells. */
function rewrittenLines(answer: readonly Node[], { $from, from, to }: Selection): Line[] | undefined {
  const { doc } = $from;
  const news = answer.filter(({ childCount }) => childCount);
  const lines: Line[] = [];
  let isText = answer.every(node => node.type.name === 'p' || hasRole(node, 'code'));
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.type.name === 'smarttable') isText = false;
    if (!isText || !node.isTextblock) return isText;
    const box = node.firstChild?.type.name === 'todo' ? 1 : 0;
    const [start, end] = [Math.max(from, pos + 1 + box), Math.min(to, pos + 1 + node.content.size)];
    if (start >= end || !doc.textBetween(start, end, '', ' ').trim()) return false;
    const next = news[lines.length];
    isText = next === node || (isLine(node) && isLine(next));
    lines.push({ start, end, words: next?.content ?? Fragment.empty });
    return false;
  });
  return isText && lines.length > 0 && lines.length === news.length ? lines : undefined;
}

/** Lines that take the place of several items are items, too, be they more or fewer: all would be lines of the first. */
function asItems(lines: readonly Node[], { $from, $to }: Selection): readonly Node[] {
  const list = innermostList($from);
  const areItems = list !== null && list === innermostList($to) && $from.node(-1) !== $to.node(-1);
  const news = lines.filter(({ childCount }) => childCount);
  if (!areItems || news.length < 2 || lines.some(({ type }) => type.name !== 'p')) return lines;
  const { li } = $from.doc.type.schema.nodes;
  const items = news.map(line => li.create(null, line));
  return [list.type.create(list.attrs, items)];
}

/** The same for tasks: the first line goes on behind its box, and the others would have none. */
function asTasks(lines: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const { doc } = $from;
  const olds: Node[] = [];
  doc.nodesBetween(from, to, node => {
    if (node.isTextblock && node.childCount) olds.push(node);
  });
  const areTasks = olds.length > 1 && olds.every(({ firstChild }) => firstChild?.type.name === 'todo');
  if (!areTasks || lines.some(({ type }) => type.name !== 'p')) return lines;
  const { todo } = doc.type.schema.nodes;
  const withBox = (line: Node) => line.copy(line.content.addToStart(todo.create()));
  // Where the whole note is selected, its first box goes, too.
  const goesOn = $from.parent.isTextblock;
  return lines.map((line, i) => (line.childCount && (i || !goesOn) ? withBox(line) : line));
}

/** The lines at both ends go on in those that are selected, and so do the items of a list in one of its kind. */
function opened(nodes: readonly Node[], selection: Selection): Slice {
  const { $from, $to } = selection;
  const open = (node: Node, $side: ResolvedPos) =>
    (node.isTextblock && isLine(node)) || (isList(node) && node.type === innermostList($side)?.type);
  // The lines above and below a table aren't meant where the selection only comes to their edge.
  const isBelow = !$from.sameParent($to) && isAtEnd($from) && !isAtStart($from);
  const { content, openStart, openEnd } = Slice.maxOpen(Fragment.from(nodes));
  const [first] = nodes;
  const isOther = isLine(first) && isLine($from.parent) && first.type !== $from.parent.type;
  // What sums up a heading and the lines below it is none.
  const isSummary = isAtStart($from) && countLines(nodes) < countLines(selection.content().content.content);
  const goesOn = !isBelow && !(isOther && isSummary) && open(first, $from);
  return new Slice(
    content,
    goesOn ? openStart : 0,
    !endsAbove(selection) && open(nodes.at(-1)!, $to) ? openEnd : 0,
  );
}

/**
 * The assistant's hand in the note: it writes answers there and finds what it wrote. "removed" tells that the
 * writer has undone or deleted an answer while it was growing.
 */
export class AIBlockManager extends AIGatewayClient {
  prevRequestInfo: AIRequestInfo | null = null;
  aiWriteRecordList: AIWriteRecord[] = [];
  /** The caret goes along with the answer that is being typed. */
  isFollowed = true;
  private rendering?: Rendering;
  /** Where the caret was when an answer was asked for that goes into the note. */
  private askedAt?: KeptRange;
  /** The note as it was then. */
  protected askedIn?: Node;
  /** In a shared note, the step that made room for the answer. */
  private step?: object;
  /** The selected text that the conversation is about, as it was when that began. */
  private asked?: string;
  /** The last notice that was put in place of an answer. */
  private notice?: { id: string; requestId: string; text: string };
  /** The note as it was when an answer was asked for in a line that stood empty: there is no other step to undo. */
  unchanged?: Node;

  /** An answer has been typed into the note. */
  get hasWritten(): boolean {
    return this.rendering !== undefined;
  }

  protected rememberAsked(): void {
    this.asked = selectedText(this.view.state);
  }

  /** The first words may take seconds: they go where they were asked for, wherever one writes by then. */
  protected rememberPlace(): void {
    this.forgetPlace();
    const { state } = this.view;
    this.askedAt = keepRange(this.view, state.selection.to);
    this.askedIn = state.doc;
    this.step = pluginKeys.yUndo.getState(state)?.undoManager.longStep();
  }

  private forgetPlace(): void {
    this.askedAt?.drop();
    this.askedAt = undefined;
  }

  /** Nobody has gone to write elsewhere since an answer was asked for, or is growing. */
  private isCaretAt(all?: BlockRange): boolean {
    const { from, to } = this.view.state.selection;
    if (all) return from >= all.start && to <= all.end;
    return !this.askedAt || (!this.askedAt.isGone && to === this.askedAt.from);
  }

  /** What the assistant types and takes back is no step to undo: it goes with the one that made room for it. */
  private dispatchUnrecorded(tr: Transaction): void {
    this.view.dispatch(tr.setMeta('addToHistory', false).setMeta(pluginKeys.yUndo, { step: this.step }));
  }

  /** Shows an answer as far as it has come, in place of what the note already has of it. */
  appendAIBlockToView({ safeMessageText, requestInfo }: AIWriteSnapshot): void {
    const requestId = requestInfo?.requestId ?? '';
    const known = this.rendering?.requestId === requestId ? this.rendering : undefined;
    const answer = known?.answer ?? new (answers().GrowingAnswer)(requestInfo ?? undefined);
    const before = known ? answer.parts : [];
    const parts = answer.update(safeMessageText);
    let same = 0;
    while (same < parts.length && parts[same] === before[same]) same++;

    const made = new Map(parts.slice(0, same).map(part => [part, known!.made.get(part)!]));
    for (const part of parts.slice(same))
      made.set(part, answers().aiResultToNodes([...part.blocks], this.view));
    const nodes = parts.slice(same).flatMap(part => made.get(part)!);
    const replaced = known && before.slice(same).flatMap(part => known.made.get(part)!);
    const isKnown = before.some(part => known!.made.get(part)!.length);
    this.rendering = { requestId, answer, made };
    if (this.isRemoved(requestId, isKnown)) this.trigger('removed');
    else if (nodes.length || replaced?.length) this.write(requestId, nodes, replaced);
  }

  /** The writer has undone or deleted what the answer has made, or the line that it was to begin in. */
  private isRemoved(requestId: string, hasBegun: boolean): boolean {
    return hasBegun ? !this._findCurrentAIBlockInfo(requestId) : !!this.askedAt?.isGone;
  }

  /** Puts the nodes in place of those that were written before, or of all that the request has made. */
  private write(requestId: string, nodes: readonly Node[], replaced?: readonly Node[]): void {
    // On a phone the page hears late of a tap, and the caret would go on with the answer.
    if (!this.view.composing) takeInMovedCaret(this.view);
    const { tr, doc, selection } = this.view.state;
    const all = this._findCurrentAIBlockInfo(requestId);
    const place = all && this.rangeOf(all, replaced);
    let end: number;
    let isOwnStep = false;
    if (place) {
      const last = Selection.near(doc.resolve(Math.max(all.end - 1, 0)), -1);
      // Whoever writes elsewhere meanwhile keeps the caret there.
      this.isFollowed = selection.empty && selection.head === last.head;
      end = answers().replaceDifference(tr, place.start, place.end, nodes, replaced);
    } else {
      this.isFollowed = this.isCaretAt();
      const { from, to } = this.insertionRange();
      this.forgetPlace();
      // Somebody has written into the line that was made for it, or deleted that: no other step would take it away.
      isOwnStep = from === to && !this.step;
      tr.replaceWith(from, to, [...nodes]);
      end = from + nodes.reduce((size, { nodeSize }) => size + nodeSize, 0);
    }
    // Behind a table the caret would be in the next line, as if its user wrote there.
    if (this.isFollowed) tr.setSelection(Selection.near(tr.doc.resolve(Math.max(end - 1, 0)), -1));
    if (isOwnStep) this.view.dispatch(asUndoStep(tr));
    else if (tr.docChanged || this.isFollowed) this.dispatchUnrecorded(tr);
  }

  private rangeOf(all: BlockRange, written?: readonly Node[]): Range {
    if (!written) return all;
    const ids = new Set(written.map(({ attrs }) => attrs.aiBlockId));
    let start: number | undefined;
    let end = all.end;
    this.view.state.doc.nodesBetween(all.start, all.end, (node, pos) => {
      if (ids.has(node.attrs.aiBlockId)) {
        start ??= pos;
        end = pos + node.nodeSize;
      }
      return false;
    });
    return { start: start ?? all.end, end: start === undefined ? all.end : end };
  }

  /** An answer takes the place of an empty line, and never cuts one that has text. */
  private insertionRange(): { from: number; to: number } {
    const { askedAt } = this;
    const { doc, selection } = this.view.state;
    const $to = askedAt && !askedAt.isGone ? doc.resolve(askedAt.from) : selection.$to;
    if ($to.depth === 0) return { from: $to.pos, to: $to.pos };
    const isEmptyLine = $to.depth === 1 && $to.parent.isTextblock && !$to.parent.content.size;
    return { from: isEmptyLine && !askedAt?.isGone ? $to.before(1) : $to.after(1), to: $to.after(1) };
  }

  /** On a tablet the selection stays drawn while the assistant has the focus. */
  setVirtualSelection(): void {
    if (!platform.getIsPad()) return;
    noteLives.current.setTimeout(() => getEditorInstance()?.execCommand('virtualselection', true));
  }

  clearAIBlock(): void {
    this.deleteAIBlock(undefined, true);
    this.view.focus();
  }

  /** Deletes what a request has made, or all that the assistant has; answers where that began. */
  deleteAIBlock(requestId?: string | null, all = false): number {
    const { tr, doc, selection } = this.view.state;
    const found: { node: Node; from: number }[] = [];
    doc.forEach((node, pos) => {
      const { aiBlockId } = node.attrs;
      if (all ? aiBlockId : requestId && this.isMadeBy(requestId, node)) found.push({ node, from: pos });
    });
    if (!found.length) return selection.from;
    for (const { node, from } of [...found].reverse()) this.takeAway(tr, node, from);
    const start = found[0].from;
    const { node, from } = found.at(-1)!;
    if (this.isCaretAt({ start, end: from + node.nodeSize, nodes: [] }))
      tr.setSelection(Selection.near(tr.doc.resolve(Math.min(start, tr.doc.content.size)))).scrollIntoView();
    this.dispatchUnrecorded(tr);
    this.rendering = undefined;
    return start;
  }

  /** The caret is left in a notice: what the user has written there stays. */
  private takeAway(tr: Transaction, node: Node, pos: number): void {
    const { id, text = '' } = this.notice ?? {};
    const present = node.attrs.aiBlockId === id ? node.textBetween(0, node.content.size, '', ' ') : text;
    if (text.includes(present)) {
      tr.delete(pos, pos + node.nodeSize);
      return;
    }
    const index = present.indexOf(text);
    if (index >= 0) tr.delete(pos + 1 + index, pos + 1 + index + text.length);
    releaseBlock(tr, pos);
  }

  /** Where a finished answer goes: after the line that holds the selection's end, before an empty one. */
  private insertionPoint(): number {
    const { doc, selection } = this.view.state;
    const { $to } = beforeNextLine(selection);
    const below = belowCells(selection);
    if (below !== undefined) return below;
    // Right below a picture or card that is selected.
    if (selection instanceof NodeSelection && selection.node.isBlock) return selection.to;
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

  insert(blocks: readonly AIResultBlock[]): void {
    const nodes = answers().aiResultToNodes(blocks, this.view);
    if (!nodes.length || !this.view.editable) return;
    let point = this.insertionPoint();
    // Whoever undoes this writes on in the line that was asked about, not over it.
    giveSelectionBack();
    const { tr } = this.view.state;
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
    this.putIn(asUndoStep(tr).scrollIntoView());
  }

  replace(blocks: readonly AIResultBlock[]): void {
    const given = answers().aiResultToNodes(blocks, this.view);
    if (!given.length || !this.view.editable) return;
    const all = withBox(betweenBlanks(belowLineEnd(beforeNextLine(this.view.state.selection))));
    const cells = all instanceof CellSelection && rewrittenCells(given, all);
    if (cells) {
      this.rewrite(cells);
      return;
    }
    // Somebody has written something else over the text that this was to replace, or several cells are selected.
    if ((all.empty && all.$to.parent.content.size) || all instanceof CellSelection) {
      this.insert(blocks);
      return;
    }
    const answer = keepItems(given, all);
    const marked = keepMarks(withCode(answer, all), all.$to.doc, all.from, all.to);
    const lines = rewrittenLines(marked, all);
    if (lines) {
      this.rewrite(lines);
      return;
    }
    const nodes = asItems(asTasks(marked, all), all);
    const areLists = nodes.every(node => isList(node));
    const whole = wholeBlocks(all);
    const isInner = areLists && !!whole && isInnerList(all.$to.doc, whole);
    // It keeps its level.
    const slice = isInner ? new Slice(Fragment.from(nodes), 0, 0) : opened(nodes, all);
    const selection = slice.openStart ? besideBox(all) : all;
    const { from, to } = selection;
    const now = selectedText(this.view.state);
    const unread = unreadIn(all.$to.doc, selection, Fragment.from(nodes));
    giveSelectionBack();
    const { tr } = this.view.state;
    tr.setSelection(selection);
    const added = addedText(this.asked ?? now, now);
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
    selectAnswer(tr, start, isBelow ? $last.before() : last);
    this.putIn(asUndoStep(tr));
  }

  private rewrite(lines: readonly Line[]): void {
    const now = selectedText(this.view.state);
    const added = addedText(this.asked ?? now, now);
    giveSelectionBack();
    const { tr, doc } = this.view.state;
    for (const { start, end, words } of [...lines].reverse()) {
      const unread = unreadIn(doc, { from: start, to: end }, words);
      tr.replaceWith(start, end, words);
      keepUnread(tr, start + words.size, unread);
    }
    const [start, end] = [lines[0].start, tr.mapping.map(lines.at(-1)!.end)];
    // Nobody has seen what others wrote there while the answer came: it stays, behind that.
    if (added) tr.insertText(` ${added}`, end);
    if (tr.selection instanceof CellSelection) lendCells(tr);
    else selectAnswer(tr, start, end);
    this.putIn(asUndoStep(tr));
  }

  /** The answer stays selected until one writes on. A note that has refused it has nothing there. */
  private putIn(tr: Transaction): void {
    this.view.dispatch(tr);
    if (this.view.state.doc === tr.before) return;
    lendSelection(this.view, tr.selection);
    this.setVirtualSelection();
  }

  /** Selects the text of what a request has made. */
  selectAIWriteBlock(requestId: string): void {
    const { tr, doc } = this.view.state;
    let start: number | undefined;
    let end = 0;
    doc.descendants((node, pos) => {
      if (node.attrs.aiRequestId === requestId) {
        start ??= pos;
        end = Math.max(end, pos + node.nodeSize);
      }
      return hasRole(node, 'list', 'item');
    });
    if (start === undefined) return;
    tr.setSelection(TextSelection.between(doc.resolve(start + 1), doc.resolve(end - 1)));
    this.dispatchUnrecorded(tr.setMeta(pluginKeys.selectMenu, { ignoreSelectionChange: true }));
    this.view.focus();
  }

  /** Says in place of an answer why there is none. What the user has written in that stays. */
  _undoAIBlock(requestId: string): void {
    const { rendering } = this;
    const written = rendering?.requestId === requestId ? [...rendering.made.values()].flat() : [];
    if (this.isRemoved(requestId, written.length > 0)) return;
    const { schema } = this.view.state;
    const notice = schema.text(kordoL10n.t(failureTextKey(AIErrorCode.AUDIT_FAILED)), [
      schema.marks.forecolor.create({ color: '#ff0000' }),
    ]);
    const ids = { aiBlockId: randomBase64UrlId(), aiRequestId: requestId };
    this.notice = { id: ids.aiBlockId, requestId, text: notice.textContent };
    this.write(requestId, [schema.nodes.p.create(ids, notice)], written);
    const { tr, doc } = this.view.state;
    doc.forEach(({ attrs }, pos) => {
      if (attrs.aiRequestId === requestId && attrs.aiBlockId !== ids.aiBlockId) releaseBlock(tr, pos);
    });
    // What one writes next has no part in its colour.
    this.dispatchUnrecorded(this.isFollowed ? tr.setStoredMarks([]).scrollIntoView() : tr);
  }

  /** A notice that comes back by redo in a shared note is known by its text alone. */
  private isMadeBy(requestId: string, block: Node): boolean {
    const { requestId: refused, text } = this.notice ?? {};
    return block.attrs.aiRequestId === requestId || (refused === requestId && block.textContent === text);
  }

  /** The top-level blocks that a request has made. */
  _findCurrentAIBlockInfo(requestId: string): BlockRange | undefined {
    let found: BlockRange | undefined;
    if (!requestId) return;
    this.view.state.doc.forEach((node, pos) => {
      if (!this.isMadeBy(requestId, node)) return;
      found ??= { start: pos, end: pos, nodes: [] };
      found.end = pos + node.nodeSize;
      found.nodes.push(node);
    });
    return found;
  }
}
