import type { Node } from 'prosemirror-model';
import { type EditorState, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { randomBase64UrlId } from '../../base/document/ids';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { takeInMovedCaret } from '../../base/editor/frameworkInternals';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { kordoL10n } from '../../base/l10n/localizer';
import { hasRole } from '../../base/schema/nodeRoles';
import { answers } from '../answer/answers.carried';
import type { AIRequestInfo, AIResultBlock } from '../answer/answerTypes';
import type { AnswerPart, GrowingAnswer } from '../answer/GrowingAnswer';
import { AnswerRoom } from '../growing/AnswerRoom';
import { idsIn } from '../growing/idsIn';
import type { Range } from '../rewriting/meantText';
import { insertAnswer, replaceByAnswer, selectedText } from '../rewriting/putAnswer';
import { AIGatewayClient } from './AIGatewayClient';
import { failureTextKey } from './aiConstants';
import type { AIWriteRecord, AIWriteSnapshot } from './writeRecords';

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

/** Makes a block the writer's. It still goes when the step is undone that made room for the answer. */
const leaveToWriter = (tr: Transaction, pos: number) => tr.setNodeAttribute(pos, 'aiBlockId', '');

/**
 * The assistant's hand in the note: it writes answers there and finds what it wrote. "removed" tells that the
 * writer has undone or deleted an answer while it was growing.
 */
export class AIBlockManager extends AIGatewayClient {
  prevRequestInfo: AIRequestInfo | null = null;
  aiWriteRecordList: AIWriteRecord[] = [];
  /** The caret goes along with the answer that is being typed. */
  isFollowed = true;
  /** The letter that the answer has left the caret behind. Who types or deletes there moves the caret away from it. */
  private left?: KeptRange;
  private rendering?: Rendering;
  readonly room = new AnswerRoom(this.view);
  /** The selected text that the conversation is about, as it was when that began. */
  private asked?: string;
  /** The last notice that was put in place of an answer, and those that earlier visits have left: they say the same. */
  private notice?: { id: string; requestId: string; text: string; others: readonly Node[] };

  /** An answer has been typed into the note. */
  get hasWritten(): boolean {
    return this.rendering !== undefined;
  }

  protected rememberAsked(): void {
    this.asked = selectedText(this.view.state);
  }

  /** Shows an answer as far as it has come, in place of what the note already has of it. */
  appendAIBlockToView({ safeMessageText, requestInfo }: AIWriteSnapshot): void {
    const requestId = requestInfo?.requestId ?? '';
    const known = this.rendering?.requestId === requestId ? this.rendering : undefined;
    const answer = known?.answer ?? new (answers().GrowingAnswer)(requestInfo ?? undefined);
    const before = [...(known?.made.keys() ?? [])];
    const parts = answer.update(safeMessageText);
    let same = 0;
    while (same < parts.length && parts[same] === before[same]) same++;

    const made = new Map(parts.slice(0, same).map(part => [part, known!.made.get(part)!]));
    for (const part of parts.slice(same))
      made.set(part, answers().aiResultToNodes([...part.blocks], this.view));
    const isKnown = before.some(part => known!.made.get(part)!.length);
    // "[1]: https:" makes no block: were what has begun to go, nobody would know where the answer goes on.
    if (isKnown && !parts.some(part => made.get(part)!.length)) return;
    const nodes = parts.slice(same).flatMap(part => made.get(part)!);
    const replaced = known && before.slice(same).flatMap(part => known.made.get(part)!);
    this.rendering = { requestId, answer, made };
    if (this.isRemoved(requestId, isKnown)) this.trigger('removed');
    else if (nodes.length || replaced?.length) this.write(requestId, nodes, replaced);
  }

  /** The writer has undone or deleted what the answer has made, or the line that it was to begin in. */
  private isRemoved(requestId: string, hasBegun: boolean): boolean {
    return this.room.isLost(hasBegun) || (hasBegun && !this._findCurrentAIBlockInfo(requestId));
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
      // Whoever writes meanwhile, elsewhere or right here, keeps the caret there: their words stay whole.
      this.isFollowed &&=
        selection.empty &&
        selection.head === last.head &&
        !this.left?.isGone &&
        selection.head === this.left?.to;
      end = answers().replaceDifference(tr, place.start, place.end, nodes, replaced);
      // Of a line that becomes a table nothing is left to keep the caret in the answer.
      this.isFollowed ||= selection.head < place.end && tr.selection.head >= end;
    } else {
      this.isFollowed = this.room.hasCaret;
      const taken = this.room.take();
      isOwnStep = taken.isOwnStep;
      tr.replaceWith(taken.from, taken.to, [...nodes]);
      end = taken.from + nodes.reduce((size, { nodeSize }) => size + nodeSize, 0);
    }
    // Behind a table the caret would be in the next line, as if its user wrote there.
    if (this.isFollowed) tr.setSelection(Selection.near(tr.doc.resolve(Math.max(end - 1, 0)), -1));
    if (isOwnStep) this.view.dispatch(asUndoStep(tr));
    else if (tr.docChanged || this.isFollowed) this.view.dispatch(this.room.asPartOfStep(tr));
    if (!place) this.room.noteStep(requestId, isOwnStep);
    this.left?.drop();
    const { head, $head } = this.view.state.selection;
    this.left = keepRange(this.view, head - Math.min($head.parentOffset, 1), head);
  }

  /** The step that made room for an answer may have been undone. */
  takeRest(...change: [readonly Transaction[], before: EditorState, after: EditorState]): Transaction | null {
    return this.room.takeRest(...change, this.notice?.requestId);
  }

  private rangeOf(all: BlockRange, written?: readonly Node[]): Range {
    if (!written) return all;
    // A kind that can't carry an id is known by having none.
    const ids = new Set(written.flatMap(node => [node.attrs.aiBlockId, ...idsIn(node)]));
    let start: number | undefined;
    let end = all.end;
    this.view.state.doc.nodesBetween(all.start, all.end, (node, pos) => {
      if ([node.attrs.aiBlockId, ...idsIn(node)].some(id => ids.has(id))) {
        start ??= pos;
        end = pos + node.nodeSize;
      }
      return false;
    });
    return { start: start ?? all.end, end: start === undefined ? all.end : end };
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
    if (selection.from >= start && selection.to <= from + node.nodeSize)
      tr.setSelection(Selection.near(tr.doc.resolve(Math.min(start, tr.doc.content.size)))).scrollIntoView();
    this.view.dispatch(this.room.asPartOfStep(tr));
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
    leaveToWriter(tr, pos);
  }

  insert(blocks: readonly AIResultBlock[]): void {
    if (insertAnswer(this.view, blocks)) this.setVirtualSelection();
  }

  replace(blocks: readonly AIResultBlock[]): void {
    if (replaceByAnswer(this.view, blocks, this.asked)) this.setVirtualSelection();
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
    this.view.dispatch(
      this.room.asPartOfStep(tr.setMeta(pluginKeys.selectMenu, { ignoreSelectionChange: true })),
    );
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
    const { start = 0, end = 0 } = this._findCurrentAIBlockInfo(requestId) ?? {};
    const isWritten = ({ attrs, textContent }: Node) =>
      written.some(node => node.attrs.aiBlockId === attrs.aiBlockId && node.textContent === textContent);
    const kept = this.view.state.doc.cut(start, end).children.filter(node => !isWritten(node));
    this.write(requestId, [...kept, schema.nodes.p.create(ids, notice)]);
    const { tr, doc } = this.view.state;
    const text = notice.textContent;
    const others = doc.children.filter(block => block.textContent === text && !block.attrs.aiBlockId);
    this.notice = { id: ids.aiBlockId, requestId, text, others };
    doc.forEach(({ attrs }, pos) => {
      if (attrs.aiRequestId === requestId && attrs.aiBlockId !== ids.aiBlockId) leaveToWriter(tr, pos);
    });
    // What one writes next has no part in its colour.
    this.view.dispatch(this.room.asPartOfStep(this.isFollowed ? tr.setStoredMarks([]).scrollIntoView() : tr));
  }

  /** A notice that comes back by redo in a shared note is known by its text alone. */
  private isMadeBy(requestId: string, block: Node): boolean {
    const { aiRequestId, aiBlockId } = block.attrs;
    if (aiRequestId) return aiRequestId === requestId && !!aiBlockId;
    const { id, requestId: refused, text, others } = this.notice ?? {};
    if (refused !== requestId || block.textContent !== text || others!.includes(block)) return false;
    return !this.view.state.doc.children.some(({ attrs }) => attrs.aiBlockId === id);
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
