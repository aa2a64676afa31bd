import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { Step, StepMap, StepResult } from 'prosemirror-transform';
import { bestInOrder, longestInOrder, type Pair } from '../../base/document/alignChildren';
import { followCaret } from '../../base/document/keptRanges';
import { textAfterBlock } from '../../base/document/places';
import { hasRole } from '../../base/schema/nodeRoles';
import { withPrivateAttrs } from '../../base/schema/privateAttrs';
import { commonEnds } from '../../base/text/commonEnds';
import { placeAfter, type TextEdit, textEdits, wholeEdit } from '../../base/text/textEdits';
import { leastCharacters, wordsIn } from '../../base/text/words';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { asInCopy } from './writtenLinePlugin';

/** The whole note at once, though places in what stays move along with it. */
class NewerCopyStep extends Step {
  constructor(
    readonly before: Node,
    readonly after: Node,
    readonly places: StepMap,
  ) {
    super();
  }

  apply = () => StepResult.ok(this.after);
  getMap = () => this.places;
  invert = () => new NewerCopyStep(this.after, this.before, this.places.invert());
  map = () => this;
  toJSON = () => ({ stepType: 'newerCopy' });
}

const stored = (block: Node) => getVQML(Fragment.from(block), block.type.schema);

/** A date, picture or formula counts as one letter. Beside others, a blank is stored as one that no line breaks at. */
const textOf = (node: Node) =>
  node.textBetween(0, node.content.size, '\n', '\ufffc').replaceAll('\u00a0', ' ');

/** Whether it is more than an empty line. */
const isFilled = ({ nodeSize }: Node) => nodeSize !== 2;

const words = new WeakMap<Node, ReadonlySet<string>>();

function wordsOf(block: Node): ReadonlySet<string> {
  const known =
    words.get(block) ?? new Set(wordsIn(textOf(block)).flatMap(({ text, worth }) => (worth ? text : [])));
  words.set(block, known);
  return known;
}

/** How much of one block stands in another: at its ends, or as whole words. Nothing if most of it doesn't. */
function likeness(old: Node, now: Node): number {
  const isSameKind =
    old.type === now.type ||
    (old.isTextblock && now.isTextblock) ||
    (hasRole(old, 'list', 'box') && hasRole(now, old.type.spec.role));
  if (!isSameKind || old.attrs.hash !== now.attrs.hash) return 0;
  const [before, after] = [textOf(old), textOf(now)];
  const [start, end] = commonEnds(before, after);
  let inWords = 0;
  for (const word of wordsOf(old)) if (wordsOf(now).has(word)) inWords += word.length;
  const kept = Math.max(start + end, inWords);
  return 2 * kept >= Math.min(before.length, after.length) ? kept + 1 : 0;
}

/** Where each stored form stands; -1 for one that several blocks have, as empty lines do. */
function placesOf(blocks: readonly Node[]): Map<string, number> {
  const places = new Map<string, number>();
  for (const [i, block] of blocks.entries()) {
    const form = stored(block);
    places.set(form, places.has(form) ? -1 : i);
  }
  return places;
}

/** With what only this page knows of the block, as far as that isn't stored: of cells that is their identifier, too. */
function asKnown(block: Node, before: Node): Node {
  const { type, attrs, content, marks } = block;
  const known = [{ ...attrs, blockId: null }, attrs].map(own =>
    type.create(withPrivateAttrs(type, own, before), content, marks),
  );
  return known.find(form => stored(form) === stored(block)) ?? block;
}

const sizeOf = (nodes: readonly Node[]) => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0);

/** Of longer texts, as of code, only the ends are compared: a page would stand still over fifty forms of one. */
const mostLetters = 2000;

function editsFor(before: string, after: string): TextEdit[] {
  return after.length <= mostLetters ? textEdits(before, after) : [wholeEdit(before, after)];
}

/** How far a text is from another. What is gone counts double: others hardly delete letters that were just composed. */
const distance = (before: string, after: string) =>
  editsFor(before, after).reduce(
    (sum, { from, to, newFrom, newTo }) => sum + 2 * (to - from) + newTo - newFrom,
    0,
  );

/** One copy of the note laid over another. */
class Overlay {
  /** What comes in place of what, as a map of places has it. */
  readonly ranges: number[] = [];
  /** Something stays that the new copy lacks. */
  keepsWord = false;
  /** How the line in which a word is composed stands and stood, the last form first, and each block around it. */
  private readonly forms = new Map<Node, readonly Node[]>();

  constructor({ $head }: Selection, earlier: readonly ResolvedPos[]) {
    const alike = earlier.filter($before => $before.depth === $head.depth);
    for (let depth = earlier.length && $head.depth; depth > 0; depth--) {
      const block = $head.node(depth);
      this.forms.set(block, [block, ...alike.map($before => $before.node(depth))]);
    }
  }

  /** The block, or what it was when the copy was made: others may have added to that. */
  private asIn(now: Node, old: Node): Node {
    const forms = this.forms.get(old) ?? [old];
    const text = textOf(now);
    const isWithin = (form: string) =>
      form.length >= leastCharacters &&
      commonEnds(form, text).reduce((sum, size) => sum + size) === form.length;
    return (
      forms.find(form => form.type === now.type && textOf(form) === text) ??
      forms.find(form => isWithin(textOf(form))) ??
      old
    );
  }

  /** Which blocks of the old copy are which of the new one. */
  private pairBlocks(olds: readonly Node[], nows: readonly Node[]): Pair[] {
    if (olds.length === nows.length && hasRole(olds[0], 'cell')) return olds.map((_, i) => [i, i]);
    const places = placesOf(olds);
    const same = [...placesOf(nows)].flatMap(([form, now]): Pair[] => {
      const old = places.get(form) ?? -1;
      return old < 0 || now < 0 ? [] : [[old, now]];
    });
    const pairs: Pair[] = [];
    let [old, now] = [0, 0];
    const between = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i);
    for (const next of [...longestInOrder(same), [olds.length, nows.length] as Pair]) {
      const alike = (i: number, j: number) => {
        // The copy may be from before one came here to write.
        const first = this.forms.get(olds[i])?.at(-1);
        const known = [this.asIn(nows[j], olds[i]), ...(first && textOf(first) ? [first] : [])];
        return Math.max(...known.map(form => likeness(form, nows[j])));
      };
      pairs.push(...bestInOrder(between(old, next[0]), between(now, next[1]), alike), next);
      [old, now] = [next[0] + 1, next[1] + 1];
    }
    return pairs.slice(0, -1);
  }

  /** The new blocks, with the one in which a word is composed, unless this is quite another note. */
  private withComposed(olds: readonly Node[], nows: readonly Node[], isNote: boolean): readonly Node[] {
    const composed = olds.findIndex(block => this.forms.has(block));
    if (composed < 0 || hasRole(olds[composed], 'cell')) return nows;
    const pairs = this.pairBlocks(olds, nows);
    if (pairs.some(([old]) => old === composed)) return nows;
    if (isNote && nows.some(isFilled) && !pairs.some(([old]) => isFilled(olds[old]))) return nows;
    this.keepsWord = true;
    const next = (pairs.findLast(([old]) => old < composed)?.[1] ?? -1) + 1;
    return [...nows.slice(0, next), olds[composed], ...nows.slice(next)];
  }

  /**
   * What was composed stays. All else is as the copy has it, which may hold an earlier form of the word: what others
   * did to the line is what parts the copy from the form that is closest to it.
   */
  private mergeLine(old: Node, now: Node, start: number): Fragment {
    const [before, after] = [textOf(old), textOf(now)];
    const forms = (this.forms.get(old) ?? [old]).map(textOf);
    const distances = forms.map(form => distance(form, after));
    const base = forms[distances.indexOf(Math.min(...distances))];
    const edits = textEdits(base, after);
    this.keepsWord ||= base !== before;
    const [head, tail] = commonEnds(base, before);
    const end = base.length - tail;
    if (edits.some(({ from, to }) => from < end && to > head)) return old.content;
    const grown = before.length - base.length;
    for (const { from, to, newFrom, newTo } of edits)
      this.ranges.push(start + from + (from < end ? 0 : grown), to - from, newTo - newFrom);
    const newEnd = placeAfter(edits, end);
    return now.content
      .cut(0, newEnd - end + head)
      .append(old.content.cut(head, end + grown))
      .append(now.content.cut(newEnd));
  }

  /**
   * The content of an old block, which began at `start`, as the new one has it. What is stored alike stays the very
   * same, with all that only this page knows of it.
   */
  merge(old: Node, now: Node, start = 0): Fragment {
    if (old.inlineContent && now.inlineContent) return this.mergeLine(old, now, start);
    const olds = old.children;
    const nows = this.withComposed(olds, now.children, !start);
    const blocks = [...nows];
    let [at, i, j] = [start, 0, 0];
    for (const [nextOld, nextNow] of [...this.pairBlocks(olds, nows), [olds.length, nows.length]]) {
      const [gone, added] = [sizeOf(olds.slice(i, nextOld)), sizeOf(nows.slice(j, nextNow))];
      if (gone || added) this.ranges.push(at, gone, added);
      at += gone;
      [i, j] = [nextOld + 1, nextNow + 1];
      const [before, after] = [olds[nextOld], nows[nextNow]];
      if (!before || !after) break;
      if (stored(before) === stored(after)) blocks[nextNow] = before;
      else blocks[nextNow] = asKnown(after.copy(this.merge(before, after, at + 1)), before);
      at += before.nodeSize;
    }
    return Fragment.fromArray(blocks);
  }
}

function linesOf(note: Node): { text: string; start: number }[] {
  const lines: { text: string; start: number }[] = [];
  note.descendants((node, pos) => {
    if (node.isTextblock) lines.push({ text: textOf(node), start: pos + 1 });
  });
  return lines;
}

/**
 * The copy with all of the word that is being composed, and where the caret is in it. Nothing if it hasn't the word's
 * line as that stood: others may have moved it, or made something else of it or of the list around it.
 */
function withWord(
  copy: Node,
  { $head }: Selection,
  earlier: readonly ResolvedPos[],
): { whole: Node; caret: number } | undefined {
  const [olds, nows] = [linesOf($head.doc), linesOf(copy)];
  const composed = olds.findIndex(({ start }) => start === $head.start());
  if (composed < 0) return;
  const line = olds[composed].text;
  for (const form of new Set([line, ...earlier.map(({ parent }) => textOf(parent))])) {
    const found = nows.findIndex(({ text }) => text === form);
    if (found < 0) continue;
    const isAlone =
      !olds.some(({ text }, i) => text === form && i !== composed) &&
      !nows.some(({ text }, i) => text === form && i !== found);
    const isBeside = [-1, 1].some(side => olds[composed + side]?.text === nows[found + side]?.text);
    if (!isAlone || (form.length < leastCharacters && !isBeside)) return;
    const { start } = nows[found];
    const caret = start + $head.parentOffset;
    if (form === line) return { whole: copy, caret };
    const [head, tail] = commonEnds(form, line);
    const rest = new Slice($head.parent.content.cut(head, line.length - tail), 0, 0);
    return { whole: copy.replace(start + head, start + form.length - tail, rest), caret };
  }
}

/** Where the caret's line stands that has become another kind of block. */
function placeInLine(doc: Node, { parent, parentOffset }: ResolvedPos, near: number): number | undefined {
  const text = textOf(parent);
  let place: number | undefined;
  doc.descendants((node, pos) => {
    const at = pos + 1 + parentOffset;
    const isNearer = place === undefined || Math.abs(at - near) < Math.abs(place - near);
    if (text && node.isTextblock && isNearer && textOf(node) === text) place = at;
  });
  return place;
}

/** What was selected, if nothing has changed in it: the next key must not delete what nobody has seen yet. */
function selectionAfter(tr: Transaction, selection: Selection, caret?: number): Selection {
  const { doc, mapping } = tr;
  const isForward = selection.anchor < selection.head;
  const same =
    selection instanceof TextSelection
      ? TextSelection.between(
          doc.resolve(mapping.map(selection.anchor, isForward ? 1 : -1)),
          doc.resolve(mapping.map(selection.head, isForward ? -1 : 1)),
        )
      : selection.map(doc, mapping);
  if (!selection.empty && same.content().eq(selection.content())) return same;
  const { pos, isGone } = followCaret(tr, selection.head);
  const place = caret ?? (isGone ? placeInLine(doc, selection.$head, pos) : undefined);
  const near = Selection.near(doc.resolve(place ?? pos), -1);
  return textAfterBlock(near) ?? near;
}

/**
 * Lays a newer copy of the note over the one that is shown. Who writes in what stays goes on there. A word that is
 * being composed stays, too: `earlier` says how its line stood before. Answers whether the copy lacks something of it.
 */
export function showNewerCopy(tr: Transaction, copy: Node, earlier: readonly ResolvedPos[]): boolean {
  const { doc: before, selection, storedMarks } = tr;
  const found = earlier.length ? withWord(copy, selection, earlier) : undefined;
  const whole = found?.whole ?? copy;
  const overlay = new Overlay(selection, found ? [] : earlier);
  const after = before.copy(overlay.merge(before, whole));
  if (!after.eq(before)) {
    tr.step(new NewerCopyStep(before, after, new StepMap(overlay.ranges)));
    tr.setSelection(selectionAfter(tr, selection, found?.caret));
    tr.setStoredMarks(storedMarks);
    const { $head } = tr.selection;
    if ($head.parent !== selection.$head.parent) asInCopy(tr, copy.resolve($head.start()));
  }
  return overlay.keepsWord || whole !== copy;
}
