import { selectedIn } from '../base/richText/writingPlace';
import { openTree } from '../base/tree/nodeRecords';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { locate, walkTree } from '../base/tree/walkTree';
import type { Deed } from '../base/unsavedChanges';
import { openMixedSides } from '../core/layout/sides';
import { cutText } from './cutText';
import { isSameTree } from './isSameTree';
import { inOne, withAddedWords } from './withAddedWords';
import { withNewSpaces } from './withNewSpaces';

const lists = ['children', '_children'] as const;
const besideText = ['remark', 'relatedUrl', 'relatedImage', 'icons'] as const;
/** What brings a node back that somebody else has deleted meanwhile. */
const ownContent = ['name', 'remark', 'relatedUrl', 'relatedImage'] as const;
const content = ['name', 'html', ...besideText] as const;
/** How the whole map is drawn. */
const looks = [['treeDirection', 'treeDirectionNewClient'], ['pathType'], ['treeTheme']] as const;

const remarkOf = ({ remark }: MindMapNode) => remark?.htmlContent ?? '';
const lettersOf = (name = '') => name.replace(/\s/g, '');
const byId = (tree: MindMapNode) => new Map([...walkTree(tree)].map(node => [node.id, node]));
const below = (node?: MindMapNode) => lists.flatMap(list => node?.[list] ?? []);

const parentsOf = (tree: MindMapNode) =>
  new Map([...walkTree(tree)].flatMap(node => below(node).map(({ id }) => [id, node.id] as const)));

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || isSameTree({ it: one }, { it: other });

const hasSameContent = (one: MindMapNode, other: MindMapNode): boolean =>
  content.every(field => isSame(one[field], other[field]));

/** Behind the node that stood before it, or first. */
function insert(node: MindMapNode, parent: MindMapNode, before: MindMapNode | undefined): void {
  const list = lists.find(name => before && parent[name]?.includes(before));
  const name = list ?? (parent._children?.length && !parent.children?.length ? '_children' : 'children');
  const nodes = [...(parent[name] ?? [])];
  nodes.splice(list ? nodes.indexOf(before!) + 1 : 0, 0, node);
  parent[name] = nodes;
  node.parent = parent.id;
}

function remove(parent: MindMapNode, isGone: (node: MindMapNode) => boolean): void {
  for (const list of lists) if (parent[list]) parent[list] = parent[list].filter(node => !isGone(node));
}

/** The new rows that hold the rest of a text that was split, and nothing else. */
function splitOffFrom(node: MindMapNode, row: MindMapNode[], known: Map<string, MindMapNode>): MindMapNode[] {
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
 * Somebody else has split a text that the user has changed meanwhile: that one stays whole, and the words that were
 * split off would stand twice. What hangs below them comes back to it.
 */
function joinSplitTexts(
  tree: MindMapRoot,
  known: Map<string, MindMapNode>,
  isWritten: (id: string) => boolean,
): void {
  for (const node of [...walkTree(tree)]) {
    if (!isWritten(node.id)) continue;
    const parent = locate(tree, node.id)?.parent ?? node;
    const splitOff = splitOffFrom(node, below(parent), known);
    if (splitOff.length === 0) continue;
    remove(parent, other => splitOff.includes(other));
    for (const child of splitOff.flatMap(below)) insert(child, node, below(node).at(-1));
    const { name, html } = known.get(node.id)!;
    Object.assign(node, { name, html });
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
function partJoinedTexts(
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
function keepBothRemarks([own, before, their]: MindMapNode[], gone: Gone): void {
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
function keepOthersWords([own, before, their]: MindMapNode[], gone: Gone, splitOff: MindMapNode[]): void {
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

/** Whether the host sends the tree that it knew. Each core fills in how it draws one that doesn't say. */
export function isNoNews(newer: MindMapRoot, known: MindMapRoot): boolean {
  const { treeDirection, pathType, treeTheme, ...given } = openTree(known);
  const look = { treeDirection, pathType, treeTheme };
  return isSameTree({ ...look, ...openTree(newer), mode: given.mode }, { ...look, ...given });
}

/**
 * The host's newer tree with what the user has done since the host was last given the note: one that comes while
 * somebody writes takes neither words nor new nodes away, and brings none back. Nothing where there is nothing
 * to add.
 */
export function withUnsavedChanges(
  trees: Record<'newer' | 'given' | 'current', MindMapRoot>,
  hasDone: (id: string, deed: Deed) => boolean,
): MindMapRoot | undefined {
  // Trees of earlier clients are read as the views read them.
  const [newer, given, current] = [trees.newer, trees.given, trees.current].map(openTree);
  if (newer.id !== current.id) return;
  const known = byId(given);
  const here = byId(current);
  const isOwn = (node: MindMapNode | undefined, field: keyof MindMapNode) =>
    node !== undefined && hasDone(node.id, field) && !isSame(node[field], known.get(node.id)?.[field]);
  const hasOwnContent = ({ id }: MindMapNode) => ownContent.some(field => isOwn(here.get(id), field));
  joinSplitTexts(newer, known, id => isOwn(here.get(id), 'name'));
  /** Others' texts that the user's words replace. What was joined to one of them would go with it. */
  const replaced = [...walkTree(newer)].flatMap(({ id, name }) => {
    const own = here.get(id);
    return own && isOwn(own, 'name') && name !== known.get(id)?.name ? lettersOf(name) : [];
  });
  const isJoined = ({ name }: MindMapNode) => {
    const letters = lettersOf(name);
    return letters !== '' && replaced.some(text => text.includes(letters));
  };
  const partedThere = partJoinedTexts(
    newer,
    known,
    node => here.has(node.id) && (hasOwnContent(node) || isJoined(node)),
  );
  const theirs = byId(newer);
  const formerParents = parentsOf(given);
  const parted = partJoinedTexts(current, known, joined => {
    const their = theirs.get(joined.id);
    return their !== undefined && !hasSameContent(their, joined);
  });
  const goneFrom = (nodes: typeof here) => [...known.values()].filter(({ id }) => !nodes.has(id));
  const gone = { here: goneFrom(here), there: goneFrom(theirs) };
  const made = [...here.values()].filter(({ id }) => !known.has(id));
  for (const own of here.values()) {
    const [before, their] = [known, theirs].map(nodes => nodes.get(own.id));
    if (!before || !their) continue;
    keepBothRemarks([own, before, their], gone);
    keepOthersWords([own, before, their], gone, splitOffFrom(own, [own, ...made], known));
  }
  const tree = openTree(newer);
  const there = byId(tree);
  /** Who deletes a branch doesn't mean what somebody else has taken out of it. */
  const isTakenOut = (id: string, parents: Map<string, string>, others: Map<string, MindMapNode>) => {
    const [from, to] = [formerParents, parents].map(list => list.get(id));
    if (!from || !to || from === to || others.has(from)) return false;
    return others.has(to) || !known.has(to);
  };
  const [ownParents, theirParents] = [parentsOf(current), parentsOf(newer)];
  const takenOut = new Set<string>();
  /** What came to its row, and all of a row that has another order. A move that was taken back isn't in it. */
  const moved = new Set<string>();
  for (const parent of here.values()) {
    const [was, is] = [known.get(parent.id), parent].map(node => new Set(below(node).map(({ id }) => id)));
    const before = [...was].filter(id => is.has(id));
    const after = [...is].filter(id => was.has(id));
    const isReordered = before.some((id, i) => id !== after[i]);
    for (const id of is) if (isReordered || !was.has(id)) moved.add(id);
  }
  const isMoved = (id: string) => hasDone(id, 'place') && moved.has(id);

  const ownFields = (node: MindMapNode, { name, relatedImage }: MindMapNode): (keyof MindMapNode)[] => {
    // Formats alone give way to another's words.
    const isWritten = isOwn(node, 'name') || (isOwn(node, 'html') && node.name === name);
    // As a size alone does to another picture.
    const hash = node.relatedImage?.hash;
    const isOutdated = hash === known.get(node.id)?.relatedImage?.hash && hash !== relatedImage?.hash;
    const others = ([...besideText, 'direction'] as const).filter(
      field => isOwn(node, field) && !(field === 'relatedImage' && isOutdated),
    );
    return isWritten ? ['name', 'html', ...others] : others;
  };

  /** Answers with the node behind which the next one stands. */
  const keep = (node: MindMapNode, parent: MindMapNode, before?: MindMapNode): MindMapNode | undefined => {
    const isNew = !known.has(node.id);
    let kept = there.get(node.id);
    if (
      !kept &&
      (takenOut.has(parent.id) || (hasDone(node.id, 'place') && isTakenOut(node.id, ownParents, there)))
    )
      takenOut.add(node.id);
    if (kept) {
      for (const field of ownFields(node, kept)) Object.assign(kept, { [field]: node[field] });
      if (!isNew && kept !== tree && isMoved(node.id) && !locate(kept, parent.id)) {
        const place = locate(tree, node.id);
        if (place?.parent) remove(place.parent, child => child === kept);
        insert(kept, parent, before);
      }
    } else if (
      isNew ||
      takenOut.has(node.id) ||
      partedThere.has(node.id) ||
      isJoined(node) ||
      hasOwnContent(node)
    ) {
      kept = { ...node, children: [], _children: [], isFolded: false };
      insert(kept, parent, before);
    }
    // What stood below a node that is gone stands in its place.
    let last = kept ? undefined : before;
    for (const child of below(node)) last = keep(child, kept ?? parent, last);
    if (!kept) return last;
    return lists.some(list => parent[list]?.includes(kept)) ? kept : before;
  };
  keep(current, tree);
  for (const fields of looks)
    if (hasDone(current.id, fields[0]) && fields.some(field => !isSame(current[field], given[field])))
      for (const field of fields) Object.assign(tree, { [field]: current[field] });

  /** Deleted, taken back or joined to another text, and nobody else has written in it. */
  const isGone = (node: MindMapNode): boolean => {
    const former = hasDone(node.id, 'removal') && known.get(node.id);
    if (!former || parted.has(node.id) || here.has(node.id)) return false;
    return hasSameContent(node, former);
  };
  /** What others have put below a deleted node keeps it. The words of one that was joined stand elsewhere. */
  const removeGone = (parent: MindMapNode): void => {
    for (const list of lists)
      parent[list] &&= parent[list].flatMap(node => {
        const isJoined = hasDone(node.id, 'joined');
        if (!here.has(node.id) && !isJoined && isTakenOut(node.id, theirParents, here)) return node;
        removeGone(node);
        const rest = below(node);
        if (!isGone(node) || (rest.length > 0 && !isJoined)) return node;
        for (const child of rest) child.parent = parent.id;
        return rest;
      });
  };
  removeGone(tree);
  openMixedSides(tree);
  if (isSameTree(tree, openTree(trees.newer))) return;
  // A map is new until its first text is written: who writes in it goes on.
  if (!current.initCreated) delete tree.initCreated;
  return tree;
}
