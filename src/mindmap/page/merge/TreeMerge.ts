import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';
import type { Deed } from '../../base/unsavedChanges';
import { sideOf, sideState, toggleSide } from '../../core/layout/sides';
import { toggleChildren } from '../../core/layout/toggleChildren';
import { TREE_DIRECTION } from '../../core/layoutConstants';
import { hasFoldedChildren } from '../../outline/tree/findNodeById';
import { isSame } from './isSameTree';
import { below, byId, insert, lists, parentsOf, remove } from './treeRows';
import { weaveNodes } from './weaveNodes';

/** What brings a node back that somebody else has deleted meanwhile. */
const ownContent = ['name', 'remark', 'relatedUrl', 'relatedImage'] as const;
const besideText = ['remark', 'relatedUrl', 'relatedImage', 'icons'] as const;
const content = ['name', 'html', ...besideText] as const;
/** How the whole map is drawn. */
const looks = [['treeDirection', 'treeDirectionNewClient'], ['pathType'], ['treeTheme']] as const;

type Parents = ReadonlyMap<string, string>;
type Nodes = Map<string, MindMapNode>;

const hasSameContent = (one: MindMapNode, other: MindMapNode): boolean =>
  content.every(field => isSame(one[field], other[field]));

/** What came to its row, and all of a row that has another order. A move that was taken back isn't in it. */
function movedNodes(known: Nodes, here: Nodes): Set<string> {
  const moved = new Set<string>();
  for (const parent of here.values()) {
    const [was, is] = [known.get(parent.id), parent].map(node => new Set(below(node).map(({ id }) => id)));
    const before = [...was].filter(id => is.has(id));
    const after = [...is].filter(id => was.has(id));
    const isReordered = before.some((id, i) => id !== after[i]);
    for (const id of is) if (isReordered || !was.has(id)) moved.add(id);
  }
  return moved;
}

/** Puts what the user has done into the host's newer tree. All three trees are as the views read them. */
export class TreeMerge {
  /** The nodes that the host gave last, those that the user sees, and those of the newer tree. */
  private readonly known: Nodes;
  private readonly here: Nodes;
  private readonly there: Nodes;
  private readonly formerParents: Parents;
  private readonly ownParents: Parents;
  private readonly theirParents: Parents;
  private readonly moved: Set<string>;
  /** In which the user has changed more than looks. */
  private readonly changed: Set<string>;
  /** Where the words of nodes went that are gone, and nodes whose words are in several by now. */
  private readonly woven: ReturnType<typeof weaveNodes>;
  /** What the user has taken out of a branch that somebody else has deleted. */
  private readonly takenOut = new Set<string>();

  constructor(
    private readonly tree: MindMapRoot,
    private readonly given: MindMapRoot,
    private readonly current: MindMapRoot,
    private readonly hasDone: (id: string, deed: Deed) => boolean,
  ) {
    [this.known, this.here, this.there] = [given, current, tree].map(byId);
    const { known, here, there } = this;
    const idsOf = (nodes: Nodes, isMeant: (node: MindMapNode) => boolean) =>
      new Set([...nodes.values()].filter(isMeant).map(({ id }) => id));
    this.changed = idsOf(here, node => ownContent.some(field => this.isOwn(node, field)));
    this.woven = weaveNodes({ known, here, there }, hasDone, {
      written: idsOf(here, node => this.isOwn(node, 'name')),
      changed: this.changed,
      changedThere: idsOf(there, node => !hasSameContent(node, known.get(node.id) ?? node)),
    });
    [this.formerParents, this.ownParents, this.theirParents] = [given, current, tree].map(parentsOf);
    this.moved = movedNodes(known, here);
  }

  run(): void {
    this.removeEmptied();
    this.keep(this.current, this.tree);
    this.keepLooks();
    this.removeGone(this.tree);
    this.keepFolds();
  }

  private isOwn(node: MindMapNode, field: keyof MindMapNode): boolean {
    return this.hasDone(node.id, field) && !isSame(node[field], this.known.get(node.id)?.[field]);
  }

  /** A new row whose words are back where they came from. */
  private isEmptied(node: MindMapNode): boolean {
    const isBack = !this.known.has(node.id) && this.woven.homes.has(node.id);
    return isBack && besideText.every(field => isSame(node[field], undefined));
  }

  /** What hangs below such a row goes along with its words. */
  private removeEmptied(): void {
    const { tree, there, woven } = this;
    for (const node of [...there.values()].filter(each => this.isEmptied(each))) {
      const { parent } = locate(tree, node.id)!;
      const home = there.get(woven.homes.get(node.id)!);
      const heir = home && !locate(node, home.id) ? home : parent!;
      let last = heir === home ? below(home).at(-1) : node;
      for (const child of below(node)) {
        insert(child, heir, last);
        last = child;
      }
      remove(parent!, other => other === node);
      there.delete(node.id);
    }
  }

  /** Who deletes a branch doesn't mean what somebody else has taken out of it. */
  private isTakenOut(id: string, parents: Parents, others: Nodes): boolean {
    const [from, to] = [this.formerParents, parents].map(list => list.get(id));
    if (!from || !to || from === to || others.has(from)) return false;
    return others.has(to) || !this.known.has(to);
  }

  private ownFields(node: MindMapNode, { relatedImage }: MindMapNode): (keyof MindMapNode)[] {
    // As a size alone does to another picture.
    const hash = node.relatedImage?.hash;
    const isOutdated = hash === this.known.get(node.id)?.relatedImage?.hash && hash !== relatedImage?.hash;
    return ([...besideText, 'direction'] as const).filter(
      field => this.isOwn(node, field) && !(field === 'relatedImage' && isOutdated),
    );
  }

  /** Others have deleted the node, and it comes back. */
  private isKept(node: MindMapNode): boolean {
    const { known, takenOut, woven, changed } = this;
    const isNew = !known.has(node.id) && !this.isEmptied(node);
    return isNew || takenOut.has(node.id) || woven.parted.has(node.id) || changed.has(node.id);
  }

  /** Gives the newer tree what the user has made of a branch. Answers with the node behind which the next one stands. */
  private keep(node: MindMapNode, parent: MindMapNode, before?: MindMapNode): MindMapNode | undefined {
    const { tree, there, takenOut, hasDone } = this;
    const { id } = node;
    let kept = there.get(id);
    if (kept) {
      for (const field of this.ownFields(node, kept)) Object.assign(kept, { [field]: node[field] });
      const isMoved = this.known.has(id) && hasDone(id, 'place') && this.moved.has(id);
      if (isMoved && kept !== tree && !locate(kept, parent.id)) {
        const place = locate(tree, id);
        if (place?.parent) remove(place.parent, child => child === kept);
        insert(kept, parent, before);
      }
    } else {
      const isOut = () =>
        takenOut.has(parent.id) || (hasDone(id, 'place') && this.isTakenOut(id, this.ownParents, there));
      if (!this.woven.homes.has(id) && isOut()) takenOut.add(id);
      if (this.isKept(node)) {
        kept = { ...node, children: [], _children: [], isFolded: false };
        insert(kept, parent, before);
      }
    }
    // What stood below a node that is gone stands in its place.
    let last = kept ? undefined : before;
    for (const child of below(node)) last = this.keep(child, kept ?? parent, last);
    if (!kept) return last;
    return lists.some(list => parent[list]?.includes(kept)) ? kept : before;
  }

  private keepLooks(): void {
    const { tree, given, current } = this;
    for (const fields of looks)
      if (this.hasDone(current.id, fields[0]) && fields.some(field => !isSame(current[field], given[field])))
        for (const field of fields) Object.assign(tree, { [field]: current[field] });
  }

  /** Deleted, taken back or joined to another text, and nobody else has written in it. */
  private isGone(node: MindMapNode): boolean {
    const former = this.hasDone(node.id, 'removal') && this.known.get(node.id);
    if (!former || this.woven.parted.has(node.id) || this.here.has(node.id)) return false;
    return hasSameContent(node, former);
  }

  /** What others have put below a deleted node keeps it. The words of one that was joined stand elsewhere. */
  private removeGone(parent: MindMapNode): void {
    const { here, theirParents, woven } = this;
    for (const list of lists)
      parent[list] &&= parent[list].flatMap(node => {
        const isJoined = woven.homes.has(node.id);
        if (!here.has(node.id) && !isJoined && this.isTakenOut(node.id, theirParents, here)) return node;
        this.removeGone(node);
        const rest = below(node);
        if (!this.isGone(node) || (rest.length > 0 && !isJoined)) return node;
        for (const child of rest) child.parent = parent.id;
        return rest;
      });
  }

  private keepFolds(): void {
    const { known, here, there } = this;
    for (const [id, node] of here) {
      const [was, is] = [known, there].map(nodes => hasFoldedChildren(nodes.get(id) ?? node));
      if (was === is && is !== hasFoldedChildren(node) && this.hasDone(id, 'isFolded'))
        toggleChildren(there.get(id)!, TREE_DIRECTION.RIGHT);
    }
    this.keepFoldedSides();
  }

  /** The root of a map that grows both ways folds one side at a time. */
  private keepFoldedSides(): void {
    const { tree, given, current } = this;
    if (current.treeDirection !== TREE_DIRECTION.BOTH) return;
    for (const side of [TREE_DIRECTION.RIGHT, TREE_DIRECTION.LEFT]) {
      const [was, is, wanted] = [given, tree, current].map(root => sideState(root, side).isShow);
      if (was !== is || is === wanted) continue;
      toggleSide(tree, side);
      for (const node of tree.children ?? []) if (sideOf(node) === side) node.display = true;
    }
  }
}
