import { selectedIn } from '../../base/richText/writingPlace';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { locate, walkTree } from '../../base/tree/walkTree';
import { cutText, lettersOf } from './cutText';
import { isSame } from './isSameTree';
import { below, byId, insert, remove } from './treeRows';
import { inOne, sharedEnds, withAddedWords } from './withAddedWords';
import { withNewSpaces } from './withNewSpaces';

export const besideText = ['remark', 'relatedUrl', 'relatedImage', 'icons'] as const;

const remarkOf = ({ remark }: MindMapNode) => remark?.htmlContent ?? '';

/** The new rows that hold the rest of a text that was split, and nothing else. */
export function splitOffFrom(
  node: MindMapNode,
  row: MindMapNode[],
  known: Map<string, MindMapNode>,
): MindMapNode[] {
  const [before, after] = [known.get(node.id), node].map(text => lettersOf(text?.name));
  if (before === after || !before.startsWith(after)) return [];
  const splitOff: MindMapNode[] = [];
  let rest = before.slice(after.length);
  for (const other of row.slice(row.indexOf(node) + 1)) {
    const letters = lettersOf(other.name);
    const hasMore = known.has(other.id) || besideText.some(field => !isSame(other[field], undefined));
    if (letters === '' || hasMore || !rest.startsWith(letters)) continue;
    splitOff.push(other);
    rest = rest.slice(letters.length);
  }
  return rest === '' ? splitOff : [];
}

/**
 * The same where more was written on either side of the seam: the rest comes back to the text, and the new row keeps
 * what was added. Answers with the row if nothing is left of it.
 */
function takeRestBack(node: MindMapNode, row: MindMapNode[], known: Map<string, MindMapNode>): MindMapNode[] {
  const before = known.get(node.id);
  const [was, is] = [before, node].map(text => lettersOf(text?.name));
  const [start, end] = sharedEnds(was, is);
  // Few letters may be the same by chance. A text that ends as before has lost nothing: the row is a copy.
  if (!before || was.length - start < 5 || end > 2) return [];
  const added = row.slice(row.indexOf(node) + 1).filter(({ id }) => !known.has(id));
  const other = added.find(({ name }) => lettersOf(name).includes(was.slice(start)));
  if (!other) return [];
  const letters = lettersOf(other.name);
  // What was written before the seam may begin as the rest does.
  let seam = start;
  while (seam > 0 && !letters.startsWith(was.slice(seam))) seam--;
  const [, rest] = cutText(before, letters.startsWith(was.slice(seam)) ? seam : start);
  const isAll =
    letters === lettersOf(rest.name) && besideText.every(field => isSame(other[field], undefined));
  if (!isAll && !takeOut({ ...other, ...rest }, other, undefined)) return [];
  Object.assign(node, inOne([node, rest]));
  return isAll ? [other] : [];
}

/**
 * Somebody else has split a text that the user has changed meanwhile: that one stays whole, and the words that were
 * split off would stand twice. What hangs below them comes back to it.
 */
export function joinSplitTexts(
  tree: MindMapRoot,
  known: Map<string, MindMapNode>,
  isWritten: (id: string) => boolean,
): void {
  for (const node of [...walkTree(tree)]) {
    if (!isWritten(node.id)) continue;
    const parent = locate(tree, node.id)?.parent ?? node;
    const row = below(parent);
    let splitOff = splitOffFrom(node, row, known);
    if (splitOff.length > 0) {
      const { name, html } = known.get(node.id)!;
      Object.assign(node, { name, html });
    } else splitOff = takeRestBack(node, row, known);
    remove(parent, other => splitOff.includes(other));
    for (const child of splitOff.flatMap(below)) insert(child, node, below(node).at(-1));
  }
}

/** The texts that were joined to this one; none if anything else was done to it. */
function takenInBy(node: MindMapNode, before: MindMapNode, gone: MindMapNode[]): MindMapNode[] {
  const [is, was] = [node, before].map(({ name }) => lettersOf(name));
  let rest = is.startsWith(was) ? is.slice(was.length) : '';
  const takenIn = gone.filter(({ name }) => {
    const letters = lettersOf(name);
    const isNext = letters !== '' && rest.startsWith(letters);
    if (isNext) rest = rest.slice(letters.length);
    return isNext;
  });
  return rest === '' ? takenIn : [];
}

/** Takes a text out of one that it was joined to, and in which more was written. Short ones may stand there by chance. */
function takeOut(joined: MindMapNode, node: MindMapNode, before: MindMapNode | undefined): boolean {
  const [letters, text] = [joined, node].map(({ name }) => lettersOf(name));
  const place = text.indexOf(letters);
  const isCertain = letters.length > 4 && letters !== text && place === text.lastIndexOf(letters);
  if (place < 0 || !isCertain || lettersOf(before?.name).includes(letters)) return false;
  const [first, rest] = cutText(node, place);
  const [, last] = cutText({ ...node, ...rest }, letters.length);
  Object.assign(node, inOne([first, last]));
  return true;
}

/**
 * Nor do the words of a text stand twice when one of the two joins it to another and the other gives it what keeps it:
 * the one that took it in does without it. Answers with those that are on their own again.
 */
export function partJoinedTexts(
  tree: MindMapRoot,
  known: Map<string, MindMapNode>,
  isKept: (joined: MindMapNode) => boolean,
): Set<string> {
  const there = byId(tree);
  const gone = [...known.values()].filter(({ id }) => !there.has(id));
  const kept = new Set(gone.filter(isKept));
  const parted = new Set<string>();
  if (kept.size === 0) return parted;
  for (const node of there.values()) {
    const before = known.get(node.id);
    const takenIn = before ? takenInBy(node, before, gone) : [];
    if (!before || !takenIn.some(text => kept.has(text))) {
      for (const text of kept) if (takeOut(text, node, before)) parted.add(text.id);
      continue;
    }
    const left = [before, ...takenIn.filter(text => !kept.has(text))];
    const remarks = (texts: MindMapNode[]) => texts.map(remarkOf).join('');
    if (remarkOf(node) === remarks([before, ...takenIn]))
      node.remark = left.length > 1 ? { ...node.remark, htmlContent: remarks(left) } : before.remark;
    Object.assign(node, inOne(left));
    for (const text of takenIn) if (kept.has(text)) parted.add(text.id);
  }
  return parted;
}

/** The texts that are gone from either tree: deleted, or joined to others. */
type Gone = Record<'here' | 'there', MindMapNode[]>;

/** A remark that came with a text that was joined to this one joins what the other has noted here meanwhile. */
export function keepBothRemarks([own, before, their]: MindMapNode[], gone: Gone): void {
  const [is, was, other] = [own, before, their].map(remarkOf);
  if (is === was || other === was || is === other) return;
  const cameAlong = (remark: string, texts: MindMapNode[]) =>
    texts.map(remarkOf).find(added => added && remark === was + added);
  const [added, theirs] = [cameAlong(is, gone.here), cameAlong(other, gone.there)];
  if (added) own.remark = { ...own.remark, htmlContent: other + added };
  else if (theirs) own.remark = { ...own.remark, htmlContent: is + theirs };
}

/**
 * The words that somebody else has written in a text meanwhile stay beside the user's. Who only joins it to another, or
 * splits it, writes nothing new: they stand on their side of the seam.
 */
export function keepOthersWords(
  [own, before, their]: MindMapNode[],
  gone: Gone,
  splitOff: MindMapNode[],
): void {
  const [is, was, other] = [own, before, their].map(({ name }) => lettersOf(name));
  if (other === was || is === other) return;
  if (is === was) Object.assign(own, withNewSpaces(own, before, their));

  const takenIn = takenInBy(own, before, gone.here);
  // The other may have joined some of them, too.
  if (takenIn.length > 0)
    Object.assign(own, inOne([their, ...takenIn.filter(text => !gone.there.includes(text))]));

  let place = was.length;
  let { name, html } = their;
  for (const text of [...splitOff].reverse()) {
    place -= lettersOf(text.name).length;
    const selected = { anchor: place, focus: place };
    const seam = selectedIn(other, { letters: was, selected, marks: null }).focus;
    const [first, last] = cutText({ ...their, name, html }, seam);
    Object.assign(text, last);
    ({ name, html } = first);
  }
  if (splitOff.length > 0) Object.assign(own, { name, html });
  if (splitOff.length > 0 || takenIn.length > 0 || is === was) return;

  // What both have joined to it is there already.
  const joined = takenInBy(their, before, gone.there);
  const news = inOne([before, ...joined.filter(text => !gone.here.includes(text))]);
  Object.assign(own, withAddedWords(own, before, joined.length > 0 ? { ...their, ...news } : their));
}
