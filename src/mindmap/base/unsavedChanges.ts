import { deepEqual } from '../../common/data/deepEqual';
import type { MindMapNode, MindMapRoot } from './tree/treeRecord';
import { walkTree } from './tree/walkTree';

const fields = [
  'name',
  'html',
  'remark',
  'relatedUrl',
  'relatedImage',
  'icons',
  'direction',
  'isFolded',
] as const;

/** What a user does to a node: sets a field, puts it somewhere, or removes it. */
export type Deed = keyof MindMapRoot | 'place' | 'removal';

type Row = readonly MindMapNode[];

const rowBelow = ({ children, _children }: MindMapNode): Row => [...(children ?? []), ...(_children ?? [])];

/** The root folds one side at a time, and the folded nodes stand behind the others. */
function withSidesInOrder(row: Row): Row {
  const isLeft = ({ direction }: MindMapNode) => direction === 'left';
  return [...row.filter(node => !isLeft(node)), ...row.filter(isLeft)];
}

const isHiddenOrShown = (before: MindMapNode, after: MindMapNode): boolean => {
  const hidden = new Set(after._children?.map(({ id }) => id));
  const wasHidden = new Set(before._children?.map(({ id }) => id));
  return Boolean(
    before.children?.some(({ id }) => hidden.has(id)) || after.children?.some(({ id }) => wasHidden.has(id)),
  );
};

/** Those of a row that went elsewhere in it: of two that changed places, the one that went farther. */
function outOfOrder(before: string[], after: string[]): string[] {
  const moved: string[] = [];
  let [was, is] = [before, after];
  for (;;) {
    const start = was.findIndex((id, i) => id !== is[i]);
    if (start < 0) return moved;
    [was, is] = [was.slice(start), is.slice(start)];
    const one = is.indexOf(was[0]) >= was.indexOf(is[0]) ? was[0] : is[0];
    moved.push(one);
    [was, is] = [was, is].map(row => row.filter(id => id !== one));
  }
}

/** The ids below a node that were put there, or elsewhere in their row. */
function placedBelow(before: MindMapNode, after: MindMapNode): string[] {
  let [was, is] = [before, after].map(rowBelow);
  if (was.length === is.length && was.every(({ id }, i) => id === is[i].id)) return [];
  if (isHiddenOrShown(before, after)) [was, is] = [was, is].map(withSidesInOrder);
  const [former, present] = [was, is].map(row => new Set(row.map(({ id }) => id)));
  return [
    ...[...present].filter(id => !former.has(id)),
    ...outOfOrder(
      [...former].filter(id => present.has(id)),
      [...present].filter(id => former.has(id)),
    ),
  ];
}

/**
 * What the user has done to the open note since the host last had it: a newer tree from the host gives way to that
 * and to nothing else, least of all to what a view fills in for itself. It outlasts a change of view.
 */
export class UnsavedChanges {
  private readonly deeds = new Map<string, Set<Deed>>();
  /** Notes what has been done so far by the changes that are just being made. */
  private noteRunning?: () => void;

  note(id: string, ...deeds: Deed[]): void {
    if (deeds.length > 0) this.deeds.set(id, new Set([...(this.deeds.get(id) ?? []), ...deeds]));
  }

  /** The nodes as they were right before the user's change, and the tree right after. */
  noteChange(before: Iterable<MindMapNode>, after: MindMapNode): void {
    const former = new Map<string, MindMapNode>();
    for (const node of before) former.set(node.id, node);
    const gone = new Set(former.keys());
    for (const node of walkTree(after)) {
      gone.delete(node.id);
      const known = former.get(node.id);
      if (known === node) continue;
      // A new node is the user's as a whole, and one that is back has nothing new in it.
      if (known) this.note(node.id, ...fields.filter(field => !deepEqual(node[field], known[field])));
      for (const id of placedBelow(known ?? { id: node.id }, node)) this.note(id, 'place');
    }
    for (const id of gone) this.note(id, 'removal');
  }

  /** Makes a change for the user. Who asks meanwhile what was done hears of it already. */
  follow(before: Iterable<MindMapNode>, treeNow: () => MindMapNode, change: () => void): void {
    const outer = this.noteRunning;
    this.noteRunning = () => {
      outer?.();
      this.noteChange(before, treeNow());
    };
    try {
      change();
    } finally {
      this.noteRunning = outer;
      this.noteChange(before, treeNow());
    }
  }

  /** Answers whether the user did that to the node. */
  sinceSaved(): (id: string, deed: Deed) => boolean {
    this.noteRunning?.();
    return (id, deed) => this.deeds.get(id)?.has(deed) ?? false;
  }

  /** The host has the tree. What was written in a node that is deleted there stays known: it may be wanted back. */
  saved(tree: MindMapNode): void {
    for (const { id } of walkTree(tree)) this.deeds.delete(id);
  }

  clear(): void {
    this.deeds.clear();
  }
}

export const unsavedChanges = new UnsavedChanges();
