/*
 * Reads annotations kept inside a note, as ins marks on text and as an attribute on images, and
 * makes a comment thread of each. For text, convert gathers the pieces of an annotation by id,
 * swaps the old marks for comment marks in a transaction and creates the threads. Images follow in
 * convertImage, whose threads carry an anchor instead of a mark. Both passes collect into fields
 * of the one exported converter, which are emptied so that no run sees another's finds.
 */
import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../common/dom/inertDocument';
import { getLogger } from '../../../common/log/loggers';
import { hasRole } from '../../base/schema/nodeRoles';
import { decodeBase64Text } from '../../base/text/base64';
import { guidOf } from '../steadyNames';
import { addCommentMark } from './commentAnchors';
import { encodePart, encodeQuote } from './commentCodecs';
import { quoteTextOfNode } from './commentSelection';
import { CommentStatus, ThreadStatus } from './commentStatus';
import { positionToAnchor } from './rangePositions';
import { currentUserId, delegatorOfNote } from './threadRecords';

const log = getLogger('annotations');

interface TextAnnotation {
  commentText: string;
  quoteText: string;
  /**
   * One entry for each unbroken stretch; an annotation that spans two lines has two.
   */
  range: { start: number; end: number; parentPos: number }[];
  threadId?: string;
}

interface ImageAnnotation {
  id: string;
  commentText: string;
  quoteText: string;
  pos: number;
}

/** Two devices may share the note at once: what each makes of an annotation is one thread. */
const threadGuidOf = (annotation: string) => guidOf(`${delegatorOfNote()?.noteMeta.guid} ${annotation}`);

function newThread(guid: string, text: string, now: number, range: number[], quote: Uint8Array): void {
  // The guid follows from the note and the annotation, so a repeated run, or another device's
  // thread that has arrived, ends here without a double.
  if (delegatorOfNote()?.threadExists(guid)) return;
  // The first comment shares the thread's guid; the thread card tells by this that deleting it
  // deletes the whole thread.
  const first = {
    threadGuid: guid,
    guid,
    text,
    author: currentUserId() || -1,
    status: CommentStatus.CREATED,
    createTime: now,
    updateTime: now,
    version: 1,
  };
  delegatorOfNote()?.newThread(first, Uint8Array.from(range), quote);
}

/** Turns the annotations of a note that has become a real-time note into comment threads. */
class AnnotationConverter {
  private readonly annotationMap = new Map<string, TextAnnotation>();
  private readonly annotationImageArray: ImageAnnotation[] = [];

  hasAnnotate(markup: string): boolean {
    const body = parseInert(markup);
    if (body.querySelector('ins')?.hasAttribute('lang')) return true;
    return [...body.querySelectorAll('vq-media')].some(media => {
      const value = (media as HTMLElement).style?.getPropertyValue('--vq-marks').trim();
      if (!value) return false;
      try {
        const text = atob(value);
        return text.startsWith('{') && text.endsWith('}') && Boolean(JSON.parse(text).id);
      } catch {
        return false;
      }
    });
  }

  convertAnnotateToCommentByRte(view: EditorView): void {
    // Each round starts from the view's current state, because a transaction built on an older
    // document can't be dispatched. Threads made in an earlier round are skipped by their guid.
    let tr = this.convert(view, view.state.tr);
    // The new threads may have changed the note: another device has shared its words as well.
    while (tr && !tr.before.eq(view.state.doc)) tr = this.convert(view, view.state.tr);
    if (tr !== false && tr.docChanged) view.dispatch(tr);
    // Its threads change the note's blocks at once.
    this.convertImage(view);
  }

  /** For a state that isn't shown yet. */
  convertAnnotateToComment(view: EditorView, state: EditorState): EditorState {
    // convertImage reads view.state, which doesn't hold this state yet, so it waits; it does
    // nothing if the view is destroyed by then.
    setTimeout(() => this.convertImage(view), 200);
    const tr = this.convert(view, state.tr);
    return tr !== false && tr.docChanged ? state.apply(tr) : state;
  }

  convert(_view: EditorView, tr: Transaction): Transaction | false {
    const delegator = delegatorOfNote();
    if (!delegator) return false;
    this.annotationMap.clear();
    this.annotationImageArray.length = 0;
    let parentPos = 0;
    tr.doc.descendants((node, pos) => {
      // The walk meets a line before its text, so parentPos is the line that the text stands in.
      if (hasRole(node, 'line')) parentPos = pos;
      if (node.isText) this.resolveInsMark(node, pos, parentPos);
    });
    const { ins } = tr.doc.type.schema.marks;
    for (const [name, annotation] of this.annotationMap) {
      const id = threadGuidOf(name);
      annotation.threadId = id;
      for (const { start, end } of annotation.range) {
        // Taking a mark off moves no positions, so the ranges gathered in the walk still hold.
        tr.removeMark(start, end, ins);
        addCommentMark(tr, start, end, { id, status: ThreadStatus.CREATED });
      }
    }
    const now = Date.now();
    delegator.transact(() => {
      for (const { threadId, commentText, quoteText } of this.annotationMap.values())
        newThread(threadId!, commentText, now, [], encodeQuote('text', quoteText));
    }, 'LOCAL');
    this.annotationMap.clear();
    // Undo must not bring the old marks back, as the threads are already made.
    return tr.setMeta('addToHistory', false);
  }

  convertImage(view: EditorView): void {
    const delegator = delegatorOfNote();
    if (!delegator || view.isDestroyed) return;
    view.state.doc.descendants((node, pos) => {
      if (node.type.name === 'image') this.resolveImage(node, pos);
      // Only tables, rows and cells are entered; the children of other blocks are passed over.
      return hasRole(node, 'table', 'row', 'cell');
    });
    const now = Date.now();
    delegator.transact(() => {
      for (const [i, { id, commentText, quoteText, pos }] of this.annotationImageArray.entries()) {
        const anchor = positionToAnchor(view.state, pos);
        const range = anchor ? encodePart(anchor) : [];
        // The index keeps pictures with the same id apart: two with id x become "0 x" and "1 x".
        // It also makes the guid depend on the order of the pictures.
        newThread(threadGuidOf(`${i} ${id}`), commentText, now, range, encodeQuote('image', quoteText));
      }
    }, 'LOCAL');
    this.annotationImageArray.length = 0;
  }

  /**
   * Text with other marks comes in several nodes. With "ab" at 5 and "cd" at 7 in one line, the
   * range 5–7 grows to 5–9 and the quote becomes "abcd"; a gap or a new line starts another range.
   */
  resolveInsMark(node: Node, start: number, parentPos: number): void {
    const mark = node.marks.find(({ type }) => type.name === 'ins');
    const decoded = mark && this.decodeAnnotation(mark.attrs.lang);
    if (!decoded) return;
    const text = node.text ?? '';
    const end = start + node.nodeSize;
    const known = this.annotationMap.get(decoded.id);
    if (!known) {
      const range = [{ start, end, parentPos }];
      this.annotationMap.set(decoded.id, { commentText: decoded.text, quoteText: text, range });
      return;
    }
    known.quoteText += text;
    const last = known.range.at(-1);
    if (last?.parentPos === parentPos && last.end === start) last.end = end;
    else known.range.push({ start, end, parentPos });
  }

  /**
   * The node keeps its attribute, so a later run finds it again and relies on newThread to skip
   * it.
   */
  resolveImage(node: Node, pos: number): void {
    const { marks } = node.attrs;
    const decoded = marks ? this.decodeAnnotation(marks) : null;
    if (!decoded) return;
    const { id, text: commentText } = decoded;
    this.annotationImageArray.push({ id, commentText, quoteText: quoteTextOfNode(node), pos });
  }

  decodeAnnotation(value: string | null): { id: string; text: string } | null {
    if (!value) return null;
    try {
      // A picture that was aligned since keeps it beside its alignment.
      const text = value.startsWith('%7B') ? decodeURIComponent(value) : decodeBase64Text(value);
      if (!text.startsWith('{') || !text.endsWith('}')) return null;
      const { id, content } = JSON.parse(text);
      // Without content there is nothing to say, and no thread is made; an empty string still
      // counts as content.
      if (content === undefined) return null;
      // The content is markup; only its plain text goes into the comment.
      return { id, text: parseInert(content).textContent ?? '' };
    } catch (error) {
      // The parser's message quotes the comment.
      log.error('decodeAnnotation 失败', error instanceof Error ? error.name : typeof error);
      return null;
    }
  }
}

export const annotationConverter = new AnnotationConverter();
