import type { Node, Schema } from 'prosemirror-model';
import { type Doc, type Item, XmlElement, XmlText } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { bestInOrder, longestInOrder, mostComparisons, type Pair } from '../../base/document/alignChildren';
import { blocksAround } from '../../base/document/findNodes';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { hasRole } from '../../base/schema/nodeRoles';
import { commonEnds } from '../../base/text/commonEnds';
import {
  commonRun,
  editsBetween,
  tellingRuns,
  textEdits,
  typedEdits,
  wholeEdit,
} from '../../base/text/textEdits';
import { type Piece, wordsIn } from '../../base/text/words';
import { attributesOf, letterId, typeIn } from '../moves/letters';
import { AwarenessController } from '../socket/AwarenessController';
import type { ChangeAtCaret } from './changeAtCaret';
import { followHeads } from './columnHeads';
import { childMatchScore, sameTextRuns, sameTypeAndNode } from './compareShared';
import { memoryOf } from './documentMemory';
import { elementOfDescription } from './elementDescription';
import { insertText } from './insertText';
import { isSharedAttr, sharedNodeAttrs } from './sharedAttrs';
import {
  type Attributes,
  commentsAttribute,
  formatsAttribute,
  formatsOfElement,
  marksFromShared,
  marksToSharedAttrs,
  sharedAttrsOf,
} from './sharedMarks';
import {
  type Group,
  groupChildren,
  isGroupOfText,
  type Mapping,
  type SharedChild,
  type SharedParent,
} from './sharedTypes';

/** Makes a shared text read as these text nodes do. Formats that this editor doesn't show stay. */
export function writeSharedText(text: XmlText, nodes: readonly Node[], mapping: Mapping): void {
  mapping.set(text, nodes);
  if (sameTextRuns(text, nodes)) return;
  const written = nodes.map(node => node.text).join('');
  for (const { from, to, newFrom, newTo } of textEdits(charactersOf(text), written).reverse()) {
    text.delete(from, to - from);
    text.insert(from, written.slice(newFrom, newTo));
  }
  let [at, index, nodeEnd] = [0, -1, 0];
  for (const { insert, attributes } of text.toDelta() as { insert: string; attributes?: Attributes }[]) {
    const shown = marksToSharedAttrs(marksFromShared(nodes[0].type.schema, attributes));
    for (const end = at + insert.length; at < end; at = Math.min(end, nodeEnd)) {
      if (at === nodeEnd) nodeEnd += nodes[++index].nodeSize;
      const wanted = sharedAttrsOf(nodes[index]);
      const names = Object.keys({ ...shown, ...wanted }).filter(
        name => !deepEqual(shown[name], wanted[name]),
      );
      const changes = Object.fromEntries(names.map(name => [name, wanted[name] ?? null]));
      if (names.length) text.format(at, Math.min(end, nodeEnd) - at, changes);
    }
  }
}

const charactersOf = (text: XmlText): string =>
  (text.toDelta() as { insert: string }[]).map(({ insert }) => insert).join('');

/** A new shared element or text for what the editor holds. */
export function buildSharedType(content: Group, mapping: Mapping): SharedChild {
  if (isGroupOfText(content)) {
    const text = new XmlText();
    text.applyDelta(content.map(node => ({ insert: node.text, attributes: sharedAttrsOf(node) })));
    mapping.set(text, content);
    return text;
  }
  if (content.type.name === 'fallback' && content.attrs.originalyfrag) {
    try {
      const element = elementOfDescription(content.attrs.originalyfrag);
      mapping.set(element, content);
      return element;
    } catch {
      // Markup can bring a block whose description says nothing; it stays what it is.
    }
  }
  const element = new XmlElement(content.type.name);
  // A node that has only moved takes along the attributes that this schema lacks.
  const old = mapping.elementOf(content);
  const oldAttrs = old ? attributesOf(old, item => !item.deleted || !!old._item?.deleted) : {};
  const unknown = Object.entries(oldAttrs).filter(
    ([name]) => !(name in content.attrs) && name !== formatsAttribute,
  );
  for (const [name, value] of [...unknown, ...Object.entries(sharedNodeAttrs(content))])
    element.setAttribute(name, value);
  element.insert(
    0,
    groupChildren(content).map(group => buildSharedType(group, mapping)),
  );
  mapping.fillers.delete(content);
  mapping.set(element, content);
  return element;
}

/** Only what has changed here is written: what this page shows in place of a value stays its own. */
function writeAttributes(element: XmlElement, node: Node, shown: Node | undefined, isReplaced = false): void {
  const shared: Attributes = element.getAttributes();
  for (const name in node.attrs) {
    if (!isSharedAttr(node, name)) continue;
    const value = node.attrs[name] ?? null;
    const isUntouched = shown && deepEqual(shown.attrs[name] ?? null, value);
    if (isUntouched && (name in shared || deepEqual(value, node.type.spec.attrs?.[name].default))) continue;
    if (value === null) {
      if (name in shared) element.removeAttribute(name);
    } else if (!deepEqual(shared[name], value)) element.setAttribute(name, value);
  }
  const own = formatsOfElement(node)[formatsAttribute];
  // What the host hands over knows nothing of the comments on a locked word.
  const comments = isReplaced && shared[formatsAttribute]?.[commentsAttribute];
  const formats = comments ? { ...own, [commentsAttribute]: comments } : own;
  const before = shown ? formatsOfElement(shown)[formatsAttribute] : shared[formatsAttribute];
  if (deepEqual(formats, before)) return;
  if (formats) element.setAttribute(formatsAttribute, formats);
  else element.removeAttribute(formatsAttribute);
}

/**
 * What a block was made of may stand right behind it, deleted, and comes back there by undo: what is added below the
 * block stands below that, too.
 */
function behind({ _item: item, doc }: SharedChild, schema: Schema): Item {
  let last = item!;
  const family = [typeIn(last)];
  for (let next = last.right; next?.deleted; next = next.right) {
    const deleters = memoryOf(doc!, schema).ledger.deletersOf(letterId(next.id));
    if (!deleters.some(move => family.some(type => move.hasMade(type)))) continue;
    last = next;
    family.push(typeIn(next));
  }
  return last;
}

/**
 * What several write at one place at once stands in the order of their numbers: is this page's the lower one? Who isn't
 * there may be writing offline, or has left for good: they count when nobody else is there.
 */
function comesFirst({ clientID }: Doc): boolean {
  const { states, metaMap } = AwarenessController.getInstance();
  const balance = (others: ReadonlyMap<number, unknown>) =>
    [...others.keys()].reduce((sum, other) => sum + Math.sign(other - clientID), 0);
  return (balance(states) || balance(metaMap)) > 0;
}

const lengthOf = (child: SharedChild) => (child instanceof XmlText ? child.length : 1);

/** No code unit reads like this. */
const unitOf = (name: string) => `<${name}>`;

/** How the editor's document has changed. */
interface Change extends Partial<ChangeAtCaret> {
  /** Gathers the blocks that are written anew. */
  rewritten?: Node[];
  /** The note was replaced as a whole. */
  isReplaced?: boolean;
  /** An answer of the assistant has come. */
  isAnswer?: boolean;
  /** One is being written, and may stand right beside what somebody types. */
  isGrowing?: boolean;
}

/** By their names cells are known, and a row by that of its first one. */
function cellNameIn(node: Node | null | undefined): string | undefined {
  const role = node?.type.spec.tableRole;
  if (role === 'row') return cellNameIn(node!.firstChild);
  return role === 'cell' ? node!.attrs.blockId : undefined;
}

/** One write of the editor's document. */
class Writer {
  private readonly words = new Map<Node, Piece[]>();

  constructor(
    private readonly mapping: Mapping,
    private readonly change: Change,
  ) {}

  write(type: SharedParent, node: Node): void {
    const before = this.mapping.nodeOf(type);
    let followed: (() => void) | undefined;
    if (type instanceof XmlElement) {
      if (type.nodeName !== node.type.name) throw new Error('node name mismatch!');
      if (before && node.attrs.headInfos) followed = followHeads(type, before, node);
      writeAttributes(type, node, before, this.change.isReplaced);
    }
    this.mapping.set(type, node);
    if (node.inlineContent) this.writeLine(type, node);
    else if (!node.isLeaf) this.writeBlocks(type, node);
    followed?.();
  }

  /** Two who start in one empty line make a text each: all texts of a line read as one. */
  private writeLine(line: SharedParent, node: Node): void {
    const { mapping } = this;
    const { $caret, selected, parted, isGrowing } = this.change;
    const before = mapping
      .shownChildren(line)
      .flatMap(child =>
        child instanceof XmlText ? charactersOf(child).split('') : [unitOf(child.nodeName)],
      );
    const after = node.content.content.flatMap(child => child.text?.split('') ?? [unitOf(child.type.name)]);
    const caret = $caret?.parent === node ? $caret.parentOffset : undefined;
    const isParted = parted?.line === node && commonEnds(before, after)[0] >= parted.at;
    const edits = isGrowing
      ? [wholeEdit(before, after)]
      : isParted
        ? editsBetween([{ from: 0, newFrom: 0, size: parted.at }], before.length, after.length)
        : caret === undefined
          ? textEdits(before, after)
          : typedEdits(before, after, caret, selected);
    for (const { from, to, newFrom, newTo } of edits.reverse()) {
      this.deleteInLine(line, from, to);
      if (newTo > newFrom) this.insertInLine(line, from, groupChildren(node.cut(newFrom, newTo)));
    }
    let offset = 0;
    for (const child of mapping.shownChildren(line)) {
      const length = lengthOf(child);
      const nodes = length ? node.content.cut(offset, offset + length).content : [];
      if (child instanceof XmlText) writeSharedText(child, nodes, mapping);
      else if (mapping.get(child) !== nodes[0]) this.write(child, nodes[0]);
      offset += length;
    }
  }

  /** An emptied text stays, so that what another types into it at the same time stays too. */
  private deleteInLine(line: SharedParent, from: number, to: number): void {
    let start = 0;
    for (const child of this.mapping.shownChildren(line)) {
      const end = start + lengthOf(child);
      const [first, last] = [Math.max(from, start), Math.min(to, end)];
      if (first < last && child instanceof XmlText) child.delete(first - start, last - first);
      else if (first < last) line.delete(line.toArray().indexOf(child), 1);
      start = end;
    }
  }

  /** Text joins the text that holds the letter before it. */
  private insertInLine(line: SharedParent, at: number, groups: Group[]): void {
    let offset = at;
    let left: SharedChild | undefined;
    for (const child of this.mapping.shownChildren(line)) {
      if (offset === 0 && !(child instanceof XmlText && isGroupOfText(groups[0]) && groups.length === 1))
        break;
      left = child;
      if (child instanceof XmlText && offset <= child.length) break;
      offset -= lengthOf(child);
    }
    // Their formats follow once the line has all its letters.
    const pieces = groups.map(group =>
      isGroupOfText(group) ? group.map(({ text }) => text).join('') : group,
    );
    if (left instanceof XmlText) {
      const head = typeof pieces[0] === 'string' ? (pieces.shift() as string) : '';
      // An element parts the text.
      const tail = pieces.length ? charactersOf(left).slice(offset) : '';
      left.delete(offset, tail.length);
      insertText(left, offset, head);
      if (tail) pieces.push(typeof pieces.at(-1) === 'string' ? pieces.pop() + tail : tail);
    }
    const added = pieces.map(piece =>
      typeof piece === 'string' ? new XmlText(piece) : buildSharedType(piece, this.mapping),
    );
    if (added.length) line.insert(left ? line.toArray().indexOf(left) + 1 : 0, added);
  }

  /** Cells that this page has filled a row with stay out of the shared one until the row needs them. */
  private withoutFillers(nodes: readonly Node[], count: number): readonly Node[] {
    const { fillers } = this.mapping;
    const isFilled = nodes.length > count && nodes.slice(count).every(node => fillers.has(node));
    return isFilled && !nodes.slice(0, count).some(node => fillers.has(node)) ? nodes.slice(0, count) : nodes;
  }

  private writeBlocks(parent: SharedParent, node: Node): void {
    const { mapping } = this;
    const children = mapping.shownChildren(parent);
    const nodes = this.withoutFillers(node.content.content, children.length);
    const most = Math.min(children.length, nodes.length);
    // Typing in a long note passes over all other blocks like this.
    let [left, right] = [0, 0];
    while (left < most && mapping.get(children[left]) === nodes[left]) left++;
    while (left + right < most && mapping.get(children.at(-1 - right)!) === nodes.at(-1 - right)) right++;
    const olds = children.slice(left, children.length - right);
    const nows = nodes.slice(left, nodes.length - right);
    const pairs = this.align(olds, nows);

    let [old, now] = [0, 0];
    let previous: SharedChild | undefined = children[left - 1];
    for (const [nextOld, nextNow] of [...pairs, [olds.length, nows.length]]) {
      const gone = olds.slice(old, nextOld);
      const added = nows.slice(now, nextNow);
      if (gone.length || added.length) this.replace(parent, previous, gone, added);
      previous = olds[nextOld];
      if (previous && mapping.get(previous) !== nows[nextNow])
        this.patch(previous as XmlElement, nows[nextNow]);
      [old, now] = [nextOld + 1, nextNow + 1];
    }
  }

  private patch(element: XmlElement, node: Node): void {
    // What stands for an element outside the schema has nothing to say to it.
    if (element.nodeName === node.type.name) this.write(element, node);
    else this.mapping.set(element, node);
  }

  private replace(
    parent: SharedParent,
    previous: SharedChild | undefined,
    gone: SharedChild[],
    added: Node[],
  ) {
    const built = added.map(node => buildSharedType(node, this.mapping));
    for (const node of added) this.change.rewritten?.push(node);
    // New blocks stand where the old ones stood, among those that are hidden here or come back by undo, and at that
    // side on which what others add above and below meanwhile doesn't come between.
    let item: Item | null = null;
    if (gone.length) {
      const isTyped = this.change.$caret && !added[0]?.type.spec.tableRole;
      item = isTyped && comesFirst(parent.doc!) ? gone.at(-1)!._item : gone[0]._item!.left;
    } else if (previous) item = behind(previous, added[0].type.schema);
    parent.insertAfter(item, built);
    parent.doc!.transact(transaction => {
      for (const child of gone) child._item!.delete(transaction);
    });
  }

  /**
   * Which shared children stay for which nodes. A block that has moved is deleted and written anew, and those
   * that it passed stay as they are: no block is ever rewritten into another.
   */
  private align(olds: readonly SharedChild[], nows: readonly Node[]): Pair[] {
    const indices = new Map<unknown, number[]>();
    for (let i = olds.length - 1; i >= 0; i--) {
      const known = this.mapping.get(olds[i]);
      if (!indices.get(known)?.push(i)) indices.set(known, [i]);
    }
    const same = nows.flatMap((node, now): Pair[] => {
      const old = indices.get(node)?.pop();
      return old === undefined ? [] : [[old, now]];
    });
    const [takenOlds, takenNows] = [new Set(same.map(([old]) => old)), new Set(same.map(([, now]) => now))];
    const free = (from: number, to: number, taken: Set<number>) =>
      Array.from({ length: to - from }, (_, i) => from + i).filter(index => !taken.has(index));
    // A cell or row may read like one beside it, as when it takes the place of that.
    const were = olds.map(old => cellNameIn(this.mapping.nodeOf(old)));
    const are = nows.map(node => cellNameIn(node));
    const [before, standing] = [new Set(were), new Set(are)];
    const isAnother = (i: number, j: number) =>
      were[i] !== are[j] && ((!!are[j] && before.has(are[j])) || (!!were[i] && standing.has(were[i])));
    const pairs: Pair[] = [];
    let [old, now] = [0, 0];
    const [allOlds, allNows] = [free(0, olds.length, takenOlds), free(0, nows.length, takenNows)];
    const known = this.knownByWords(olds, nows, allOlds, allNows);
    const sure = known.length ? [...same, ...known].sort(([, a], [, b]) => a - b) : same;
    for (const next of [...longestInOrder(sure), [olds.length, nows.length] as Pair]) {
      const [someOlds, someNows] = [free(old, next[0], takenOlds), free(now, next[1], takenNows)];
      const isInPlace = someOlds.length === someNows.length;
      // Who deletes from within one line into another keeps the first.
      const isJoined = (i: number, j: number) => i === someOlds[0] && j === someNows[0];
      const isStill = (i: number, j: number) =>
        isInPlace && someNows[someOlds.indexOf(i)] === j && this.staysMostly(olds[i], nows[j]);
      const likeness = (i: number, j: number) =>
        isAnother(i, j)
          ? 0
          : this.likeness(olds[i], nows[j], isInPlace && someOlds.length, isJoined(i, j)) ||
            Number(isStill(i, j));
      for (const pair of [...bestInOrder(someOlds, someNows, likeness), next]) pairs.push(pair);
      [old, now] = [next[0] + 1, next[1] + 1];
    }
    return pairs.slice(0, -1);
  }

  /** Of too many blocks to compare each with each, those are the same that hold words which no other held. */
  private knownByWords(
    olds: readonly SharedChild[],
    nows: readonly Node[],
    someOlds: readonly number[],
    someNows: readonly number[],
  ): Pair[] {
    if (someOlds.length * someNows.length <= mostComparisons) return [];
    const runsIn = (node: Node | undefined) => (node ? tellingRuns(this.wordsOf(node), leastKnown) : []);
    const owners = new Map<string, number>();
    for (const old of someOlds)
      for (const run of new Set(runsIn(this.mapping.nodeOf(olds[old]))))
        owners.set(run, owners.has(run) ? -1 : old);
    return someNows.flatMap((now): Pair[] => {
      const old = runsIn(nows[now])
        .flatMap(run => owners.get(run) ?? [])
        .find(owner => owner >= 0);
      if (old === undefined || !this.likeness(olds[old], nows[now], false, false)) return [];
      return [[old, now]];
    });
  }

  /** What was typed over a selection stands behind the start of its first line, though it may read like the last. */
  private isTypedOver(node: Node): boolean {
    const { $caret, selected } = this.change;
    if (!$caret || !selected?.from || selected.to < Number.POSITIVE_INFINITY) return false;
    return blocksAround($caret).includes(node);
  }

  /** Who deletes from the start of one line into another keeps the other, though both may end alike. */
  private hasLostStart(known: Node, node: Node): boolean {
    const { $caret, selected, $rest } = this.change;
    if (!$caret || !$rest || selected?.from) return false;
    return blocksAround($rest).includes(known) && blocksAround($caret).includes(node);
  }

  private wordsOf(node: Node): Piece[] {
    if (!this.words.has(node)) this.words.set(node, wordsIn(node.textContent));
    return this.words.get(node)!;
  }

  /** Who replaces a word everywhere changes many lines at once, and each at several places. */
  private staysMostly(child: SharedChild, node: Node): boolean {
    const known = this.mapping.nodeOf(child);
    if (known?.type !== node.type || this.mapping.elementOf(node)) return false;
    const [was, is] = [known.textContent, node.textContent];
    const left = textEdits(was, is).reduce((sum, { from, to }) => sum - (to - from), was.length);
    return 2 * left > Math.max(was.length, is.length);
  }

  /** How much of a shared element a node could keep. `inPlace` counts the blocks that changed, if none came or went. */
  private likeness(child: SharedChild, node: Node, inPlace: number | false, isJoined: boolean): number {
    if (!(child instanceof XmlElement)) return 0;
    const { mapping } = this;
    const { isReplaced, isAnswer } = this.change;
    const known = mapping.nodeOf(child);
    if (node.type.name === 'fallback')
      return Number(known?.type === node.type && known.attrs.originalyfrag === node.attrs.originalyfrag);
    const source = mapping.elementOf(node);
    if (child.nodeName !== node.type.name || (source && source !== child)) return 0;
    if (isJoined && this.isTypedOver(node)) return Number.POSITIVE_INFINITY;
    if (inPlace === 1) return 1;
    if (sameTypeAndNode(child, node)) return 2 * node.nodeSize;
    if (!known) return 1;
    if (this.hasLostStart(known, node)) return 2 * known.nodeSize;
    const [was, is] = [known.textContent, node.textContent];
    const [start, end] = commonEnds(was, is);
    const kept = node.content.content.filter(inner => mapping.elementOf(inner)?.parent === child);
    const score = node.inlineContent ? 0 : childMatchScore(child, node, mapping);
    const size = kept.reduce((sum, inner) => sum + inner.nodeSize, 0);
    // An answer, too, may have lines more or less than the old text.
    const isRewritten = isReplaced || (isAnswer && !inPlace);
    const common =
      start + end + (isRewritten ? (commonRun(this.wordsOf(known), this.wordsOf(node))?.size ?? 0) : 0);
    const least = isJoined && start ? 1 : isRewritten ? leastLikeness / 2 : leastLikeness;
    const isRelated = size > 0 || common >= Math.min(was.length, is.length, least);
    // What was said about a list or a box holds whatever the host has written in it.
    const isKept = node.type.spec.tableRole || (isReplaced && hasRole(node, 'box', 'code', 'list'));
    // An answer rewrites the lines and items in which others may be writing.
    if (!isRelated) return inPlace && (isKept || isAnswer) ? 0.5 : 0;
    return 1 + score + Math.max(size, common);
  }
}

/** Lines that share fewer letters than these at their ends are different lines. */
const leastLikeness = 8;
/** Fewer letters in a row may stand in any other line, too. */
const leastKnown = 12;

/**
 * Makes a shared element, or the note's fragment, equal to the editor's node, by the smallest change that
 * merges well with what others write at the same time.
 *
 * Of a note that is replaced as a whole, the words that it still has stay the same letters, with all that was said of
 * them: lines stand for those with which they share the most, and words that have left their line are found later.
 */
export function writeFragment(
  doc: Doc,
  type: SharedParent,
  node: Node,
  mapping: Mapping,
  change: Change = {},
): void {
  const writer = new Writer(mapping, change);
  doc.transact(() => writer.write(type, node), pluginKeys.ySync);
}
