/*
 * Turns points of the DOM selection into records of what lies around them, and sets the selection
 * or inserts nodes from there. Reading starts from the editor's normalized range; each end becomes
 * a record with its text or child, neighbours and paragraph. Insertion takes the start record to
 * choose between dividing text, filling an empty paragraph and adding a child. Apart from two
 * lookups, a record is a snapshot: after a change of the DOM it must be asked for anew.
 */
import { isEmpty } from '../dom/emptiness';
import { isBlockNode, isBr, isInlineObject, isInlineWrapper, isTextNode } from '../dom/nodeKinds';
import { endContent, startContent } from '../dom/walkNodes';
import { nextParagraph, paragraphFor, prevParagraph, segment } from '../paragraphs/paragraph';
import { normalize } from '../range/normalize';
import { fromInfo, selectRange } from '../range/rangePoints';
import { formattingAt } from '../styles/CaretFormat';
import type { Editor } from './Editor';

/** One end of the selection, and what is around it. */
export interface SelectionContext {
  node: Node;
  /**
   * Counts characters of the target when that is a text, otherwise children of the node; so it can
   * differ from the offset that was given.
   */
  offset: number;
  /** The text or the child that the end points at. */
  target: Node | null;
  isText: boolean;
  text: string | null;
  /**
   * Characters of the text, or else the number of the node's children, even where the target is
   * one of these.
   */
  length: number;
  el: Node;
  prev: Node | null;
  next: Node | null;
  /**
   * For a text the characters before the offset, possibly an empty string; otherwise the
   * neighbour, or null.
   */
  left: string | Node | null;
  right: string | Node | null;
  paragraph: HTMLElement | null;
  prevParagraph: HTMLElement | null;
  nextParagraph: HTMLElement | null;
  segment: Node | null;
  /**
   * Null unless the neighbour is a direct child of the paragraph.
   */
  prevSegment: Node | null;
  nextSegment: Node | null;
}

export interface SelectionRecord {
  start: SelectionContext;
  end: SelectionContext;
  collapsed: boolean;
  range: Range;
}

function contextAt(node: Node, given: number, isEnd: boolean): SelectionContext {
  let offset = given;
  // An end looks back and a start looks ahead, so both find what is inside the range. Around the
  // only child of a paragraph, 0 to 1, both find child 0.
  const child = isEnd ? node.childNodes[Math.max(offset - 1, 0)] : node.childNodes[offset];
  const target = isTextNode(node) ? node : (child ?? null);
  const isText = isTextNode(target);
  // A point between children becomes one in the text: for "abc" the start gets 0 and the end 3.
  // The node stays the element that was given.
  if (isText && target !== node) offset = isEnd ? target.length : 0;
  const text = isText ? target.data : null;
  const el = (isText ? target.parentNode : target) ?? node;
  // Text in an inline element has its neighbours outside that element, but only one level is
  // climbed.
  const wrapper = target && isInlineWrapper(target.parentNode) ? target.parentNode : target;
  const prev = wrapper ? wrapper.previousSibling : (node.childNodes[offset - 1] ?? null);
  const next = wrapper ? wrapper.nextSibling : (node.childNodes[offset + 1] ?? null);
  const paragraph = paragraphFor(target ?? el);
  return {
    node,
    offset,
    target,
    isText,
    text,
    length: text?.length ?? node.childNodes.length,
    el,
    prev,
    next,
    left: text === null ? prev : text.slice(0, offset),
    right: text === null ? next : text.slice(offset),
    paragraph,
    // Looked up only where asked: a note has many paragraphs.
    get prevParagraph() {
      // Runs at each reading, so it follows later changes of the page, unlike the plain fields.
      return paragraph && prevParagraph(paragraph);
    },
    get nextParagraph() {
      return paragraph && nextParagraph(paragraph);
    },
    segment: segment(paragraph, target ?? el),
    prevSegment: prev?.parentNode === paragraph ? prev : null,
    nextSegment: next?.parentNode === paragraph ? next : null,
  };
}

/** Divides the text, and each inline element around it, and puts the node between the halves. */
function insertInText(text: Text, offset: number, node: Node, paragraph: Node | null): void {
  // At either edge nothing is split, which would leave an empty text behind.
  if (offset === 0) text.before(node);
  else if (offset === text.length) text.after(node);
  else text.splitText(offset).before(node);
  // Climbs one inline element per round, as the node moves out behind it. With the caret after
  // "ab" in a bold "abcd", this gives bold "ab", the node, bold "cd". At offset 0 the emptied
  // original goes and its copy holds the text.
  for (let at = node.parentElement; at && at !== paragraph && isInlineWrapper(at); at = node.parentElement) {
    const rest = at.cloneNode();
    while (node.nextSibling) rest.appendChild(node.nextSibling);
    at.after(node, ...(rest.firstChild ? [rest] : []));
    if (!at.firstChild) at.remove();
  }
}

/** Places the caret, tells what is around it, and keeps it across changes. */
export class EditorSelection {
  constructor(private readonly editor: Editor) {}

  /** A caret, or a range when an end is given. */
  select(node: Node | null | undefined, offset = 0, endNode?: Node, endOffset = 0): boolean {
    if (!node) return false;
    const start = { container: node, offset };
    // Only a caret is normalized; a range is selected with the ends it was given.
    selectRange(
      endNode ? fromInfo(start, { container: endNode, offset: endOffset }) : normalize(fromInfo(start)),
    );
    return true;
  }

  selectContent(element: Node, atStart: boolean): void {
    const leaf = atStart ? startContent(element) : endContent(element);
    if (isTextNode(leaf)) this.select(leaf, atStart ? 0 : leaf.length);
    else if (isInlineObject(leaf) && leaf.parentNode) {
      const range = document.createRange();
      // Behind a line break the caret would stand on the next line, so even the end is placed
      // before it.
      if (atStart || isBr(leaf)) range.setStartBefore(leaf);
      else range.setStartAfter(leaf);
      range.collapse(true);
      selectRange(range);
    }
  }

  selectStart(element: Node): void {
    this.selectContent(element, true);
  }

  selectEnd(element: Node): void {
    this.selectContent(element, false);
  }

  placeCursorAtStart(): void {
    this.selectStart(this.editor.field);
  }

  placeCursorAtEnd(): void {
    this.selectEnd(this.editor.field);
  }

  getSelectionContext(node?: Node | null, offset?: number | null, isEnd = false): SelectionContext | null {
    // Checks the type because 0 is a valid offset.
    return node && typeof offset === 'number' ? contextAt(node, offset, isEnd) : null;
  }

  getSelection(): SelectionRecord | null {
    const range = normalize(this.editor.getRange());
    if (!range) return null;
    const { collapsed } = range;
    const start = contextAt(range.startContainer, range.startOffset, false);
    // At a caret both ends are the same object, which looks ahead like a start.
    const end = collapsed ? start : contextAt(range.endContainer, range.endOffset, true);
    return { start, end, collapsed, range };
  }

  /** Puts the node at the caret, outside the formatting there; what is written next goes on in that formatting. */
  insertNodeAtCursor(node: Node | null, { selectNode = false, removePendingStyle = false } = {}): void {
    // Only the start of a range counts: what is selected stays.
    const start = node && this.getSelection()?.start;
    if (!start) return;
    const { isText, target, offset, paragraph, right } = start;
    const { caretFormat } = this.editor;
    // Read before the insertion, which may divide the elements that carry the formatting.
    const formatting = formattingAt(target ?? start.node);
    caretFormat.keep(() => {
      if (isText && target?.parentNode) insertInText(target as Text, offset, node, paragraph);
      else if (paragraph && isEmpty(paragraph)) paragraph.replaceChildren(node);
      else (start.node as Element).insertBefore(node, start.node.childNodes[offset] ?? null);
      if (selectNode) this.selectEnd(node);
    });
    // Forgetting wins over going on. The formatting is taken up again only if the caret follows
    // the node and nothing stood to its right: after bold "ab", but not between "ab" and "cd".
    if (removePendingStyle) caretFormat.forget();
    else if (selectNode && !right && formatting.length) caretFormat.goOn(formatting);
    // A paragraph in a paragraph is none.
    if (isBlockNode(node) && paragraph?.contains(node) && node !== paragraph)
      node.replaceWith(...node.childNodes);
  }
}
