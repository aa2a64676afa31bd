import { Fragment, type Node } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { Step, StepMap, StepResult } from 'prosemirror-transform';
import { bestInOrder, longestInOrder, type Pair } from '../../base/document/alignChildren';
import { followCaret } from '../../base/document/keptRanges';
import { textAfterBlock } from '../../base/document/places';
import { withPrivateAttrs } from '../../base/schema/privateAttrs';
import { commonEnds, textEdits } from '../../base/text/textEdits';
import { splitsWord, wordsIn } from '../../base/text/words';
import { getVQML } from '../../base/vqml/vqmlWriter';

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

/** A date, picture or formula counts as one letter. */
const textOf = (node: Node) => node.textBetween(0, node.content.size, '\n', '\ufffc');

const words = new WeakMap<Node, ReadonlySet<string>>();

function wordsOf(block: Node): ReadonlySet<string> {
  const known =
    words.get(block) ?? new Set(wordsIn(textOf(block)).flatMap(({ text, worth }) => (worth ? text : [])));
  words.set(block, known);
  return known;
}

/** How much of one block stands in another: at its ends, or as whole words. Nothing if most of it doesn't. */
function likeness(old: Node, now: Node): number {
  const isSameKind = old.type === now.type || (old.isTextblock && now.isTextblock);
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

/** Which blocks of the old copy are which of the new one. */
function pairBlocks(olds: readonly Node[], nows: readonly Node[]): Pair[] {
  if (olds.length === nows.length && olds[0]?.type.spec.tableRole === 'cell')
    return olds.map((_, i) => [i, i]);
  const places = placesOf(olds);
  const same = [...placesOf(nows)].flatMap(([form, now]): Pair[] => {
    const old = places.get(form) ?? -1;
    return old < 0 || now < 0 ? [] : [[old, now]];
  });
  const pairs: Pair[] = [];
  let [old, now] = [0, 0];
  const between = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i);
  for (const next of [...longestInOrder(same), [olds.length, nows.length] as Pair]) {
    const alike = (i: number, j: number) => likeness(olds[i], nows[j]);
    pairs.push(...bestInOrder(between(old, next[0]), between(now, next[1]), alike), next);
    [old, now] = [next[0] + 1, next[1] + 1];
  }
  return pairs.slice(0, -1);
}

/** With what only this page knows of the block, as far as that isn't stored. */
function asKnown(block: Node, before: Node): Node {
  const { type, attrs, content, marks } = block;
  const known = type.create(withPrivateAttrs(type, attrs, before), content, marks);
  return stored(known) === stored(block) ? known : block;
}

const sizeOf = (nodes: readonly Node[]) => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0);

/** One copy of the note laid over another. */
class Overlay {
  /** What comes in place of what, as a map of places has it. */
  readonly ranges: number[] = [];
  /** Something stays that the new copy lacks. */
  keepsWord = false;

  /** `word` is where a word is being composed: the input method goes on with its letters. */
  constructor(private readonly word?: number) {}

  private mergeLine(old: Node, now: Node, start: number): Fragment {
    let { content } = now;
    const caret = this.word === undefined ? -1 : this.word - start;
    const [before, after] = [textOf(old), textOf(now)];
    for (const { from, to, newFrom, newTo } of textEdits(before, after)) {
      if (caret < from || caret > to || (caret === from && !splitsWord(after, newFrom))) {
        this.ranges.push(start + from, to - from, newTo - newFrom);
        continue;
      }
      this.keepsWord = true;
      // The copy may have the word as it was some letters ago, be it shorter, longer or misspelt.
      let next = newFrom + commonEnds(before.slice(from, caret), after.slice(newFrom, newTo))[0];
      while (caret === to && next < newTo && splitsWord(after, next)) next++;
      this.ranges.push(start + caret, to - caret, newTo - next);
      content = now.content
        .cut(0, newFrom)
        .append(old.content.cut(from, caret))
        .append(now.content.cut(next));
    }
    return content;
  }

  /**
   * The content of an old block, which began at `start`, as the new one has it. What is stored alike stays the very
   * same, with all that only this page knows of it.
   */
  merge(old: Node, now: Node, start = 0): Fragment {
    if (old.inlineContent && now.inlineContent) return this.mergeLine(old, now, start);
    const [olds, nows] = [old.children, now.children];
    const blocks = [...nows];
    let [at, i, j] = [start, 0, 0];
    for (const [nextOld, nextNow] of [...pairBlocks(olds, nows), [olds.length, nows.length]]) {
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

/** What was selected, if nothing has changed in it: the next key must not delete what nobody has seen yet. */
function selectionAfter(tr: Transaction, selection: Selection): Selection {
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
  const near = Selection.near(doc.resolve(followCaret(tr, selection.head).pos), -1);
  return textAfterBlock(near) ?? near;
}

/**
 * Lays a newer copy of the note over the one that is shown. Who writes in what stays goes on there. Answers whether
 * the copy lacks the word that is being composed, which stays too.
 */
export function showNewerCopy(tr: Transaction, copy: Node, isComposing: boolean): boolean {
  const { doc: before, selection, storedMarks } = tr;
  const overlay = new Overlay(isComposing ? selection.head : undefined);
  const after = before.copy(overlay.merge(before, copy));
  if (!after.eq(before)) {
    tr.step(new NewerCopyStep(before, after, new StepMap(overlay.ranges)));
    tr.setSelection(selectionAfter(tr, selection)).setStoredMarks(storedMarks);
  }
  return overlay.keepsWord;
}
