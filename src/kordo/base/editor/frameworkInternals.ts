import { history } from 'prosemirror-history';
import {
  ContentMatch,
  DOMParser,
  type Mark,
  type Node,
  type NodeType,
  type ResolvedPos,
  type Schema,
  type Slice,
} from 'prosemirror-model';
import type { EditorState, PluginKey, SelectionBookmark, Transaction } from 'prosemirror-state';
import type { Step, StepMap } from 'prosemirror-transform';
import type { Decoration, EditorView } from 'prosemirror-view';
import * as prosemirrorView from 'prosemirror-view';
import { keepFormats } from './keepFormats';
import type { DragRecord } from './viewHooks';

/**
 * All that the editor takes from the editing framework beyond its published interface. After an upgrade the
 * test beside this file says what has moved.
 */
const inside = <Private>(owner: object) => owner as Private;

interface PageRange {
  eq(other: PageRange): boolean;
}

interface ViewInternals {
  input: {
    shiftKey: boolean;
    lastIOSEnter: number;
    lastKeyCode: number | null;
    lastFocus: number;
    composing: boolean;
    compositionID: number;
    compositionEndedAt: number;
    compositionNode: globalThis.Node | null;
    mouseDown: { done(): void; didMove: boolean; mightDrag: { pos: number } | null } | null;
    mouseSelecting: object | null;
  };
  focused: boolean;
  domObserver: { started: boolean; start(): void; stop(): void; forceFlush(always?: boolean): void };
  /** The framework keeps its own, smaller record in the same place. */
  dragging: DragRecord | null;
  domSel: { range: PageRange; readRange(): PageRange; onSelectionChange(): void; sync(): void };
  docView: { matchesNode(): boolean; update(): boolean };
}

export const isShiftHeld = (view: EditorView): boolean => inside<ViewInternals>(view).input.shiftKey;

const insertKey = 45;

/** Shift asks for plain text, unless it is what makes the Insert key paste. */
export function isPlainPaste(view: EditorView): boolean {
  const { shiftKey, lastKeyCode } = inside<ViewInternals>(view).input;
  return shiftKey && lastKeyCode !== insertKey;
}

/**
 * The framework runs Enter by itself: on iOS if nothing has come of it after a while, on Android if the caret moves
 * soon after the key.
 */
export function forgetPendingEnter(view: EditorView): void {
  Object.assign(inside<ViewInternals>(view).input, { lastIOSEnter: 0, lastKeyCode: null });
}

/**
 * For a moment after the focus came, the framework takes a caret at the note's start for the web view's doing, and
 * puts it back. What a person does with a key or the pointer stays.
 */
export function leaveCaretToPerson(view: EditorView): void {
  inside<ViewInternals>(view).input.lastFocus = 0;
}

/** Where the caret stands in the page: on a busy one the next key comes before the news of where the last one has led. */
export const takeInSelection = (view: EditorView): void =>
  inside<ViewInternals>(view).domSel.onSelectionChange();

/**
 * The same before the note is drawn anew, which would put a caret back that a tap or a key has moved since: it would
 * seem to stay, and the next words would come into the old line.
 */
export function takeInMovedCaret(view: EditorView): void {
  const { focused, domObserver, domSel } = inside<ViewInternals>(view);
  if (focused && domObserver.started && view.hasFocus() && !domSel.range.eq(domSel.readRange()))
    domSel.onSelectionChange();
}

/** The page's caret goes where the note has it. */
export const showSelection = (view: EditorView): void => inside<ViewInternals>(view).domSel.sync();

/** The framework doesn't hear of a composition's end while nobody may write, and would wait for it in the next note. */
export function leaveComposition(view: EditorView): void {
  if (!view.composing) return;
  const { input } = inside<ViewInternals>(view);
  Object.assign(input, { composing: false, compositionEndedAt: Date.now(), compositionNode: null });
}

/**
 * Changes a word that is being composed. The framework would leave the text as it is in which that stands, and make
 * each change an undo step of its own.
 */
export function changeComposed(view: EditorView, tr: Transaction): void {
  const { input } = inside<ViewInternals>(view);
  const { composing, compositionID } = input;
  input.composing = false;
  view.dispatch(tr.setMeta('composition', compositionID));
  input.composing = composing;
}

/** The next change finds nothing in the page that it could keep: each element and text comes new. */
export function drawAnew(view: EditorView): void {
  const no = () => false;
  Object.assign(inside<ViewInternals>(view).docView, { matchesNode: no, update: no });
}

interface DrawnNode {
  node?: Node;
  children: DrawnNode[];
  matchesNode(node: Node, ...rest: unknown[]): boolean;
  update(node: Node, ...rest: unknown[]): boolean;
}

/**
 * Safari's engine knows the place of a composed word by counting the letters of its text. Where an undo makes these more
 * or fewer, the text comes new: the rest of the word would be written over what stands behind it.
 */
export function keepLettersOfWord(view: EditorView): void {
  const text = document.getSelection()?.focusNode;
  const drawn = text && inside<{ pmViewDesc?: DrawnNode }>(text).pmViewDesc;
  if (!(text instanceof Text) || !drawn) return;
  const { update }: DrawnNode = Object.getPrototypeOf(drawn);
  drawn.update = (node, ...rest) =>
    (!view.composing || node.text?.length === text.length) && update.call(drawn, node, ...rest);
}

/**
 * The view draws a new block in the place of the old one that comes next, and takes away what stands before a block that
 * it finds again. Neither happens here to the line of `$before`, and the blocks around it: a word may be composed there.
 */
export function keepLineInPlace(
  view: EditorView,
  $before: ResolvedPos,
  $now: ResolvedPos,
  draw: () => void,
): void {
  const kept: DrawnNode[] = [];
  let drawn: DrawnNode | undefined = inside<{ docView: DrawnNode }>(view).docView;
  for (let depth = 0; drawn && depth < Math.min($before.depth, $now.depth); depth++) {
    const ahead = new Set($now.node(depth).children.slice(0, $now.index(depth)));
    const rest: DrawnNode[] = drawn.children.filter(({ node }) => node).slice($before.index(depth));
    for (const block of rest) {
      const { matchesNode, update } = block;
      block.matchesNode = (node, ...more) => !ahead.has(node) && matchesNode.call(block, node, ...more);
      block.update = (node, ...more) => !ahead.has(node) && update.call(block, node, ...more);
    }
    kept.push(...rest);
    drawn = rest[0];
  }
  draw();
  for (const block of kept) {
    Reflect.deleteProperty(block, 'matchesNode');
    Reflect.deleteProperty(block, 'update');
  }
}

export const isPressed = (view: EditorView): boolean => Boolean(inside<ViewInternals>(view).input.mouseDown);

/** The selection is following the pointer at this moment. */
export const isMouseSelecting = (view: EditorView): boolean =>
  Boolean(inside<ViewInternals>(view).input.mouseSelecting);

/** Ends the wait for what becomes of a press; answers where the draggable node stands that was pressed. */
export function finishPress(view: EditorView): number | null {
  const { mouseDown } = inside<ViewInternals>(view).input;
  const pos = mouseDown?.mightDrag?.pos ?? null;
  mouseDown?.done();
  return pos;
}

/** Whether the pointer has selected since it was pressed. The release is then that of a click all the same. */
export function takeForClick(view: EditorView): boolean {
  const { mouseDown } = inside<ViewInternals>(view).input;
  if (!mouseDown?.didMove) return false;
  mouseDown.didMove = false;
  return true;
}

/** Changes the page without the framework's observer, which takes changes for typing. */
export function unobserved(view: EditorView, change: () => void): void {
  const { domObserver } = inside<ViewInternals>(view);
  domObserver.stop();
  change();
  domObserver.start();
}

/**
 * What was typed into the page a moment ago is in the document at once. Whoever reads the note for the host, or
 * changes it for somebody else, calls this first.
 */
export const takeInTypedText = (view: EditorView): void =>
  inside<ViewInternals>(view).domObserver.forceFlush(true);

/** The same for a Backspace on Android alone, after which the framework waits before it reads the page. */
export const takeInDelayedText = (view: EditorView): void =>
  inside<ViewInternals>(view).domObserver.forceFlush();

export const dragOf = (view: EditorView): DragRecord | null => inside<ViewInternals>(view).dragging;

export function setDrag(view: EditorView, drag: DragRecord | null): void {
  inside<ViewInternals>(view).dragging = drag;
}

interface Drawn<View> {
  /** Absent for the element of a mark or a widget. */
  node: Node | null;
  posBefore: number;
  /** Holds the elements of the node's content. */
  contentDOM: Element | null;
  /** The node view, where the node has one. */
  spec?: View;
}

/** What an element of the note was drawn for. */
export const drawnBy = <View = unknown>(element: globalThis.Node): Drawn<View> | undefined =>
  inside<{ pmViewDesc?: Drawn<View> }>(element).pmViewDesc;

type ReadPage = Parameters<DOMParser['parse']>[1] & {
  ruleFromNode?: (element: globalThis.Node) => unknown;
  /** Where the text was that is read anew, up to the page's element `to`. */
  context?: ResolvedPos;
  /** Where the caret is in the page, and after reading in what was read. */
  findPositions?: { pos?: number }[];
};

const composedMarks = new WeakMap<globalThis.Node, Mark>();

/**
 * Where a word is composed, the framework forgets for what the element around it was drawn. What is typed there
 * keeps the mark nevertheless.
 */
export function keepMarkWhileComposing(element: globalThis.Node): void {
  const mark = inside<{ pmViewDesc?: { mark?: Mark } }>(element).pmViewDesc?.mark;
  if (mark) composedMarks.set(element, mark);
}

function composedRule(element: globalThis.Node): unknown {
  const mark = composedMarks.get(element);
  return mark && { mark: mark.type.name, attrs: mark.attrs };
}

/**
 * What comes at once without an event, as an extension of the browser writes it, parts the element that holds a block's
 * text, and not the block, or stands beside that element.
 */
export const isParted = (text: Element): boolean =>
  Array.from(text.parentNode?.childNodes ?? []).some(child => child !== text && isWritten(child, text));

const isWritten = (child: globalThis.Node, text: Element): boolean =>
  !drawnBy(child) &&
  !(child as Element).matches?.('[contenteditable=false], [aria-hidden]') &&
  (isLike(text, child) || !!child.textContent);

const isLike = ({ nodeName, className }: Element, other: globalThis.Node): boolean =>
  other.nodeName === nodeName && (other as Element).className === className;

/** What each child of a block with a parted text is: each part is a line of its kind, and the first the one it was. */
function partsOf(block: globalThis.Node, rule: unknown): Map<globalThis.Node, unknown> | undefined {
  const { contentElement: text, ...line } = Object(rule) as {
    node?: string;
    contentElement?: unknown;
    attrs?: object;
  };
  // Beside the content of others stands what they show.
  if (!/^[ph]$/.test(line.node ?? '') || !(text instanceof Element)) return;
  if (text.parentNode !== block || !isParted(text)) return;
  const another = { ...line, attrs: { ...line.attrs, blockId: null } };
  const ruleFor = (child: globalThis.Node) => {
    if (child === text) return line;
    if (child.nodeName !== 'BR' && !isWritten(child, text)) return { ignore: true };
    return isLike(text, child) ? another : undefined;
  };
  return new Map(Array.from(block.childNodes, child => [child, ruleFor(child)]));
}

/** A line break parts the text around it; at the end of its line it only keeps that open. */
function asLineBreak({ nodeName, previousSibling, nextSibling }: globalThis.Node): unknown {
  if (nodeName !== 'BR') return;
  let next = nextSibling;
  while (next && !next.textContent) next = next.nextSibling;
  if (!next) return { ignore: true };
  return previousSibling?.textContent ? { skip: true } : undefined;
}

/** A block that stands within a text, with more behind it: all that a text can hold of it is a line. */
function asLine(element: globalThis.Node): unknown {
  if (!/^(?:DIV|P|LI|H\d)$/.test(element.nodeName) || !element.nextSibling?.textContent) return;
  const skip = document.createElement('span');
  skip.append(...element.cloneNode(true).childNodes, '\n');
  return { skip };
}

/**
 * Reads what was typed from the page. Of an element that was drawn for a node or a mark, that says all: its colour
 * and size in the page are no formats of their own.
 */
export class PageParser extends DOMParser {
  private isDrawn = false;
  /** Something in the page is the web view's own. */
  private hasStrange = false;

  static forNote = (schema: Schema): PageParser => new PageParser(schema, DOMParser.fromSchema(schema).rules);

  override parse(dom: globalThis.Node, options: ReadPage = {}): Node {
    const { ruleFromNode } = options;
    if (!ruleFromNode) return super.parse(dom, options);
    this.hasStrange = false;
    let parts: Map<globalThis.Node, unknown> | undefined;
    const read = super.parse(dom, {
      ...options,
      ruleFromNode: (element: globalThis.Node) => {
        let rule = parts?.get(element) ?? ruleFromNode(element) ?? composedRule(element);
        rule ??= asLineBreak(element);
        if (options.context?.parent.inlineContent) rule ??= asLine(element);
        const found = partsOf(element, rule);
        if (found) {
          parts = found;
          rule = { skip: true };
        }
        this.isDrawn = !!rule;
        this.hasStrange ||= !rule && element.nodeName !== 'BR';
        return rule;
      },
    } as ReadPage);
    const { context, findPositions, to } = options;
    if (!this.hasStrange || !context?.parent.inlineContent) return read;
    const next = to === undefined ? undefined : dom.childNodes[to];
    const end = next ? drawnBy(next)?.posBefore : context.end();
    if (end === undefined) return read;
    const before = context.parent.content.cut(context.parentOffset, end - context.start());
    return read.copy(keepFormats(read.content, before, findPositions?.[0]?.pos));
  }

  /** The framework asks for each style of an element right after its rule. */
  matchStyle(...asked: unknown[]): unknown {
    if (this.isDrawn) return;
    return inside<{ matchStyle(...asked: unknown[]): unknown }>(DOMParser.prototype).matchStyle.apply(
      this,
      asked,
    );
  }
}

/** All that was set on a transaction with `setMeta`, by key. */
export const metaOf = (tr: Transaction) => inside<{ meta: Record<string, unknown> }>(tr).meta;

export const classOfDecoration = (decoration: Decoration): string | undefined =>
  inside<{ type: { attrs?: { class?: string } } }>(decoration).type.attrs?.class;

type ReadClipboard = (
  view: EditorView,
  text: string,
  html: string,
  plain: boolean,
  $at: ResolvedPos,
) => Slice | null;

/** The framework exports its clipboard reader, but leaves it out of its types. */
export const { __parseFromClipboard: parseFromClipboard } = inside<{ __parseFromClipboard: ReadClipboard }>(
  prosemirrorView,
);

type Given = Record<string, unknown> | null;

/** Has `complete` see the attributes that each new node of a type is given. */
export function onNodeCreation(type: NodeType, complete: (attrs: Given) => Given): void {
  const own = inside<{ computeAttrs(attrs: Given): object }>(type);
  const { computeAttrs } = own;
  own.computeAttrs = attrs => computeAttrs.call(type, complete(attrs));
}

export const parseContentExpression = (expression: string, types: Schema['nodes']): ContentMatch =>
  inside<{ parse: typeof parseContentExpression }>(ContentMatch).parse(expression, types);

/** Puts a search for wrappers in the place of the match's own. */
export function setWrappingSearch(
  match: ContentMatch,
  search: (target: NodeType) => NodeType[] | null,
): void {
  inside<{ computeWrapping: typeof search }>(match).computeWrapping = search;
}

/** Takes back one change. */
export interface HistoryItem {
  /** Where the change moved what stands behind it. */
  readonly map: StepMap;
  /** Missing for a change that can't be undone. */
  readonly step?: Step;
  /** With the first item of all that goes at one press. */
  readonly selection?: SelectionBookmark;
}

interface HistoryItems {
  readonly length: number;
  get(index: number): HistoryItem;
  slice(from: number, to?: number): HistoryItems;
  append(items: readonly HistoryItem[]): HistoryItems;
}

interface HistoryBranch {
  readonly items: HistoryItems;
}

type HistoryState = Record<'done' | 'undone', HistoryBranch>;

const { key, state: historyField } = history().spec;
const historyKey = key as PluginKey<HistoryState>;

function* lastFirst({ items }: HistoryBranch): Iterable<HistoryItem> {
  for (let i = items.length; i > 0; ) yield items.get(--i);
}

/** The steps that can be undone, from the last one on, each by an object that stays the same. */
export function* stepsToUndo(state: EditorState): Iterable<object> {
  const kept = historyKey.getState(state);
  for (const { selection } of kept ? lastFirst(kept.done) : []) if (selection) yield selection;
}

/** Nothing that came before the change can be undone. */
export const asNewStart = (tr: Transaction): Transaction =>
  tr.setMeta(historyKey, { redo: false, historyState: historyField!.init({}, tr as never) });

/**
 * Gives another order to what would be undone, or done again. `arrange` is handed the items from the last one on, and
 * answers with as many of them as it has changed.
 */
export function rearrangeHistory(
  state: EditorState,
  direction: 'undo' | 'redo',
  arrange: (items: Iterable<HistoryItem>) => readonly HistoryItem[] | undefined,
): EditorState {
  const kept = historyKey.getState(state);
  if (!kept) return state;
  const part = direction === 'undo' ? 'done' : 'undone';
  const { items } = kept[part];
  const arranged = arrange(lastFirst(kept[part]));
  if (!arranged) return state;
  const { constructor: Item } = inside<{ constructor: new (...parts: unknown[]) => HistoryItem }>(
    items.get(0),
  );
  const others = items.slice(0, items.length - arranged.length);
  const changed = others.append(arranged.map(({ map, step, selection }) => new Item(map, step, selection)));
  const copy = <Part extends object>(of: Part, change: Partial<Part>): Part =>
    Object.assign(Object.create(Object.getPrototypeOf(of)), of, change);
  const historyState = copy(kept, { [part]: copy(kept[part], { items: changed }) });
  return state.apply(state.tr.setMeta(historyKey, { redo: direction === 'redo', historyState }));
}
