/*
 * Plays two people on one note: each device runs the page in an iframe, and random rows of steps
 * edit, save and receive on either of them. The host is no more than the string `stored`, which a
 * device that is behind must receive before it saves. While a device acts it records what it
 * really changed; when a newer tree comes, it uses these records and the trees from before and
 * after to check node by node what must have stayed, come or gone. In the end both must show the
 * same tree.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { generateVqmlWithData, readTreeOfNote } from '../base/tree/treeStorage';
import { locate, walkTree } from '../base/tree/walkTree';
import type { MindMap } from '../core/MindMap';
import type { Outline } from '../outline/Outline';
import type * as Actions from '../outline/store/actions';
import type * as Store from '../outline/store/appStore';
import type { MindMapPage } from './MindMapPage';
import { isSameTree } from './merge/isSameTree';
import { below, byId, parentsOf } from './merge/treeRows';

/** In any order: a map that grows both ways shows its right side first, and an outline doesn't. */
const shape = (node: MindMapNode): string =>
  `${node.id}:${node.name}${below(node).length ? `(${below(node).map(shape).sort().join(' ')})` : ''}`;
const isSameNode = (one: MindMapNode, other: MindMapNode | undefined) => {
  // The default lets a missing node be compared as well: it has none of the three, so it differs
  // from a node with a name.
  const own = ({ name, remark, relatedImage }: Partial<MindMapNode> = {}) => ({ name, remark, relatedImage });
  return isSameTree(own(one), own(other));
};

const node = (id: string, ...children: MindMapNode[]): MindMapNode => ({
  id,
  name: id,
  html: `<p>${id}</p>`,
  children,
});
/**
 * Here shape gives "1:1(a:a(b:b c:c(d:d)) e:e(f:f) g:g h:h)".
 */
const tree = (): MindMapRoot =>
  node('1', node('a', node('b'), node('c', node('d'))), node('e', node('f')), node('g'), node('h'));

/**
 * Fails the test if it doesn't come true before the poll gives up.
 */
const until = (isSo: () => unknown) => expect.poll(() => Boolean(isSo()), { interval: 5 }).toBe(true);

interface Frame {
  VQ: MindMapPage;
  noteEditor: object;
  eval(code: string): (url: string) => Promise<any>;
}

/** The page in a window of its own: each device has its own modules, and with them its own note. */
class Device {
  /** The tree that it and the host both had last. */
  had!: MindMapRoot;
  /** The nodes that it has written in since it was last saved. */
  private readonly written = new Set<string>();
  /**
   * Whether a node has got another parent since the last agreement. Deletions by the other are
   * then not checked, as a branch may have been moved into or out of what was deleted.
   */
  private hasMoved = false;
  /**
   * True while no step has changed the tree since the device last agreed with the host.
   */
  private isIdle = true;
  private isLoaded = false;

  private constructor(
    readonly name: string,
    readonly page: MindMapPage,
    private readonly store: typeof Store,
    private readonly actions: typeof Actions,
    frame: Frame,
  ) {
    frame.VQ = page;
    // Must be in place before the first setup, as open() waits for the "contentLoaded" that
    // arrives here.
    frame.noteEditor = {
      handlePageEvent: (event: string) => {
        this.isLoaded ||= event === 'contentLoaded';
      },
    };
  }

  static async start(name: string): Promise<Device> {
    const element = document.createElement('iframe');
    Object.assign(element, { srcdoc: '<div id="tree__container"></div>', width: 800, height: 600 });
    // Listens before the frame is added, since adding it is what starts the loading.
    const loaded = new Promise(resolve => element.addEventListener('load', resolve));
    document.body.append(element);
    await loaded;
    const frame = element.contentWindow as unknown as Frame;
    // The test's own way to import, which the compiled modules expect.
    Object.assign(frame, {
      __vitest_browser_runner__: { wrapDynamicImport: (load: () => unknown) => load() },
    });
    // `import` is syntax and can't be taken from another window, so a function that imports is
    // made inside the frame. Modules are kept per window, so each device gets its own store and
    // page.
    const load = (path: string) => frame.eval('url => import(url)')(`${location.origin}/src/mindmap/${path}`);
    const { MindMapPage } = await load('page/MindMapPage.ts');
    const { cores } = await load('page/cores.ts');
    // On a busy machine they may take longer than a note may take to open.
    for (const load of Object.values<() => Promise<unknown>>(cores)) await load();
    const page = new MindMapPage(cores);
    const store = await load('outline/store/appStore.ts');
    const actions = await load('outline/store/actions.ts');
    return new Device(name, page, store, actions, frame);
  }

  async open(vqml: string, outlineModeEnabled: boolean): Promise<void> {
    // Still true from the note before, which would end the wait below before this one is open.
    this.isLoaded = false;
    this.page.setup({ outlineModeEnabled, rte: { vqml, locale: 'en', platform: 'mac' } } as never);
    await until(() => this.isLoaded);
    this.had = this.tree;
    this.agree();
  }

  private agree(): void {
    // Goes through the nodes that are there now: one that was written in and then deleted stays
    // marked.
    for (const { id } of walkTree(this.tree)) this.written.delete(id);
    this.isIdle = true;
    this.hasMoved = false;
  }

  /**
   * A copy at each reading, so a tree that is kept for comparison doesn't change with the page.
   */
  get tree(): MindMapRoot {
    return JSON.parse(JSON.stringify(this.page.getTree()));
  }

  save(): string {
    const { value } = JSON.parse(this.page.queryCommandValue('content')!);
    this.had = this.tree;
    this.agree();
    return value;
  }

  /** Does one step to a node that is shown. */
  async act(step: string, at: number, to: number, word: string): Promise<void> {
    const before = this.tree;
    if (this.page.mode === 'outline') await this.inOutline(step, at, to, word);
    else await this.inMap(step, at, to, word);
    const after = this.tree;
    // A step that found nothing to do leaves the records alone, so the device still counts as
    // idle.
    if (isSameTree(before, after)) return;
    this.isIdle = false;
    const [former, parents] = [byId(before), parentsOf(before)];
    // A node that undo or redo brings back isn't marked as written in, while any other new node
    // is.
    const isBack = step === 'undo' || step === 'redo';
    for (const node of walkTree(after))
      if (former.has(node.id) ? !isSameNode(node, former.get(node.id)) : !isBack) this.written.add(node.id);
    // A new node counts as well: it had no parent before.
    for (const [id, parent] of parentsOf(after)) if (parents.get(id) !== parent) this.hasMoved = true;
  }

  private async inOutline(step: string, at: number, to: number, word: string): Promise<void> {
    const { store, actions, page } = this;
    const { dispatch, getState } = store.appStore;
    const shown: [MindMapNode, MindMapNode][] = [];
    // Follows `children` alone, so what stands in `_children` is not picked for a step.
    const collect = (parent: MindMapNode) => {
      for (const child of parent.children ?? []) {
        shown.push([child, parent]);
        collect(child);
      }
    };
    collect(getState().data);
    if (shown.length === 0) return;
    // The remainder turns any number into a node that exists: with the eight nodes of the first
    // tree, 10 gives the third one, "c".
    const [node, parent] = shown[at % shown.length];
    const [target, targetParent] = shown[to % shown.length];
    const { id: nodeId, name = '' } = node;
    const text = (plain: string) => ({ plain, html: `<p>${plain}</p>` });
    // For a first child the index is -1 and this is undefined; join and indent then do nothing.
    const beside = parent.children![parent.children!.indexOf(node) - 1];
    // The root has no parent, so a node right below it can't be outdented.
    const above = locate(getState().data, parent.id)!.parent;
    const grandParentNodeId = above?.id;
    const steps: Record<string, () => unknown> = {
      write: () => dispatch(actions.updateNodeContent(nodeId, text(name + word))),
      async type() {
        dispatch(actions.editNode(nodeId));
        // The text opens some time after the dispatch, and the editor is asked for only then.
        await until(() => getState().text);
        const editor = store.openEditor()!;
        editor.select(editor.end([]));
        editor.insertText(word);
      },
      add: () =>
        dispatch(
          actions.insertAdjacentNode({
            position: 'after',
            baseNodeId: nodeId,
            insertedNodeId: parent.id,
            data: text(word),
          }),
        ),
      // Like Enter behind the first letter: "ax1" with the word "x3" leaves "a" and makes a row
      // "x1x3", which is to take over the children.
      split() {
        dispatch(actions.updateNodeContent(nodeId, text(name.slice(0, 1))));
        dispatch(
          actions.insertAdjacentNode({
            position: 'after',
            baseNodeId: nodeId,
            insertedNodeId: parent.id,
            data: text(name.slice(1) + word),
            transformChild: true,
          }),
        );
      },
      // Like Backspace at the start of a row: "h" behind "g" gives "gh", and "g" is named as the
      // heir of the deleted node. Rows with children are left alone.
      join() {
        if (!beside || below(node).length > 0) return;
        dispatch(actions.updateNodeContent(beside.id, text(beside.name + name)));
        dispatch(actions.deleteNode(nodeId, parent.id, { undoable: false, heirId: beside.id }));
      },
      indent: () =>
        beside &&
        dispatch(
          actions.increaseIndent({ baseNodeId: nodeId, siblingNodeId: beside.id, parentNodeId: parent.id }),
        ),
      outdent: () =>
        grandParentNodeId &&
        dispatch(actions.decreaseIndent({ baseNodeId: nodeId, parentNodeId: parent.id, grandParentNodeId })),
      // Both numbers choose the place too: 4 and 7 make 11, whose remainder by 3 is 2, so "child".
      move: () =>
        target !== node &&
        dispatch(
          actions.dragNode({
            position: (['before', 'after', 'child'] as const)[(at + to) % 3],
            baseNodeId: nodeId,
            baseNodeParentId: parent.id,
            targetNodeId: target.id,
            targetNodeParentId: targetParent.id,
          }),
        ),
      delete: () => dispatch(actions.deleteNode(nodeId, parent.id)),
      fold: () => dispatch(actions.changeFoldingStatus({ nodeId, status: !node.isFolded })),
      picture: () => dispatch(actions.editImage({ nodeId, image: { hash: word, width: 9, height: 9 } })),
      undo: () => (page.editorDelegator as Outline).undo(),
      redo: () => (page.editorDelegator as Outline).redo(),
    };
    // Steps that this view has no entry for, such as "remark" or "layout" here and "type" or
    // "outdent" in the map, do nothing.
    await steps[step]?.();
  }

  private async inMap(step: string, at: number, to: number, word: string): Promise<void> {
    const map = this.page.editorDelegator as unknown as MindMap;
    const { changes, handler, nodes, data } = map.layout!;
    // Leaves out the root, which has no siblings and can't be dragged or deleted.
    const shown = nodes.filter(({ depth }) => depth > 0);
    if (shown.length === 0) return;
    const { id, name = '' } = shown[at % shown.length].data;
    const target = shown[to % shown.length].data;
    const text = (plain: string) => ({ plain, html: `<p>${plain}</p>` });
    const { parent } = locate(data, id)!;
    const steps: Record<string, () => unknown> = {
      write: () => changes.handleNodeValueUpdate(text(name + word), id),
      add() {
        // The call below gets no id, so the node has to be the clicked one first. Deleting works
        // the same way.
        map.layout!.clickedNode = map.layout!.getNode(id);
        changes.handleNodeAdd({ type: 'add_sibling_node', openEdit: false, text: word });
      },
      split: () => changes.handleParentNodeAdd(id),
      join: () => changes.handleCurrentNodeDelete(id),
      // One more than the number of children, so that the place behind the last can be chosen too.
      move: () => changes.handleNodeDrag(id, { parentId: target.id, index: at % (below(target).length + 1) }),
      // In the map this gives the node another place among its siblings. Without the 1, an empty
      // list would make the index NaN.
      indent: () =>
        changes.handleNodeDrag(id, { parentId: parent!.id, index: to % (parent!.children!.length || 1) }),
      delete() {
        map.layout!.clickedNode = map.layout!.getNode(id);
        changes.handleNodeDelete();
      },
      fold: () => changes.handeNodeCollapsibleStateChange(id),
      remark: () => changes.handleNodeRemarkChange(id, { htmlContent: `<p>${word}</p>` }),
      picture: () => changes.handleNodeImageChange(id, { hash: word, width: 9, height: 9 }),
      layout: () => changes.changeDirection((['right', 'left', 'both', 'organization'] as const)[to % 4]),
      lines: () => changes.changePathType(['default', 'straight', 'fillet'][to % 3]),
      undo: () => handler.handleUndo(),
      redo: () => handler.handleRedo(),
    };
    await steps[step]?.();
  }

  /** The host's newer tree comes. */
  receive(vqml: string): void {
    // Taken before the command runs, since that replaces the tree that the page shows.
    const [had, mine, theirs] = [this.had, this.tree, readTreeOfNote(vqml)];
    this.page.execCommand('content', { content: vqml });
    const now = this.tree;
    const row = `${this.name} has "${shape(mine)}", gets "${shape(theirs)}" for "${shape(had)}", sees "${shape(now)}"`;
    const [was, own, other, is] = [had, mine, theirs, now].map(byId);
    const [formerParents, theirParents] = [had, theirs].map(parentsOf);
    // The other has neither written in this node nor moved it, and nothing stands below it that is
    // still here or was touched.
    const isUntouched = (node: MindMapNode): boolean =>
      isSameNode(node, was.get(node.id)) &&
      theirParents.get(node.id) === formerParents.get(node.id) &&
      below(node).every(child => !own.has(child.id) && isUntouched(child));
    // The node or one above it has another parent in their tree. The climb ends at the root, which
    // has no parent in either.
    const hasMovedAlong = (id: string | undefined): boolean =>
      id !== undefined &&
      (theirParents.get(id) !== formerParents.get(id) || hasMovedAlong(theirParents.get(id)));
    // A node that was written in here has taken up this one's text, so a deletion there needn't
    // remove it.
    const isJoined = ({ name }: MindMapNode) =>
      [...other.values()].some(
        node =>
          this.written.has(node.id) && node.name !== was.get(node.id)?.name && node.name?.includes(name!),
      );
    /** A text that one has joined to this one is its own again where the other has changed it. */
    const isParted = (id: string) =>
      [...was.values()].some(joined =>
        [own, other].some((nodes, i) => {
          // The same node on the other side. If "h" is joined to "g" here, giving "gh", and
          // becomes "hy2" there, "g" may lose the "h" again, so its name is not checked below.
          const changed = [other, own][i].get(joined.id);
          return (
            !nodes.has(joined.id) &&
            !(isSameNode(joined, changed) && below(changed).length === 0) &&
            nodes.get(id)?.name === `${was.get(id)?.name}${joined.name}`
          );
        }),
      );
    // The map holds each id once and the walk counts every row, so a node that stands in two
    // places makes the numbers differ.
    expect([...walkTree(now)].length, `twice: ${row}`).toBe(is.size);
    // Without changes of its own a device must show exactly what came, and, by the next line, keep
    // exactly its own tree if nothing new came.
    if (this.isIdle) expect(shape(now), `nothing done: ${row}`).toBe(shape(theirs));
    if (isSameTree(had, theirs)) expect(shape(now), `nothing new: ${row}`).toBe(shape(mine));
    for (const id of new Set([...was.keys(), ...own.keys(), ...other.keys()])) {
      if (isParted(id)) continue;
      const [before, ours, their, after] = [was, own, other, is].map(nodes => nodes.get(id));
      const hasWritten = this.written.has(id);
      // Cuts the former text and then those of nodes that are gone here off the front of the name.
      // "gh" loses "g" and then "h"; as nothing is left, the user joined but wrote nothing.
      const isOnlyJoined = () => {
        let { name } = ours!;
        for (const text of [before!, ...was.values()])
          if ((text === before || !own.has(text.id)) && text.name && name!.startsWith(text.name))
            name = name!.slice(text.name.length);
        return name === '';
      };
      // The first case that fits decides, so the order matters: text written on both sides comes
      // before text written on one, and there it is the marked words that must survive, not a
      // whole name.
      if (
        ours &&
        their &&
        before &&
        ours.name !== before.name &&
        their.name !== before.name &&
        isOnlyJoined()
      )
        expect(after?.name, `written there, joined here in ${id}: ${row}`).toContain(their.name);
      else if (ours && hasWritten && before && their && their.name !== before.name)
        for (const word of `${ours.name} ${their.name}`.match(/[xy]\d+/g) ?? [])
          expect(shape(now), `written here and there in ${id}: ${row}`).toContain(word);
      else if (ours && hasWritten && ours.name !== before?.name)
        expect(after?.name, `written here in ${id}: ${row}`).toBe(ours.name);
      else if (their && their.name !== before?.name)
        expect(after?.name, `written there in ${id}: ${row}`).toBe(their.name);
      else if (ours && their) expect(after?.name, `left as it was, ${id}: ${row}`).toBe(their.name);
      for (const field of ['remark', 'relatedImage'] as const) {
        const [given, wanted] = [ours, their].map(node => node?.[field] && { it: node[field] });
        const isSame = (one: object, node?: MindMapNode) => isSameTree(one, { it: node?.[field] });
        // Holds the user's value first, so with pictures changed on both sides the user's must
        // win. A field that was emptied is not in the list and isn't checked.
        const changed = [given, wanted].filter(one => one && !isSame(one, before));
        // Like a text, a remark that both have written keeps the words of both.
        if (field === 'remark' && changed.length === 2)
          for (const word of JSON.stringify(changed).match(/[xy]\d+/g) ?? [])
            expect(after?.remark?.htmlContent, `remark here and there of ${id}: ${row}`).toContain(word);
        else if (changed[0]) expect(isSame(changed[0], after), `${field} of ${id}: ${row}`).toBe(true);
      }
      // The other's work brings a deleted node back, so it must stay away only if they left it,
      // all below it and its place alone.
      if (before && !ours && their && isUntouched(their) && !hasMovedAlong(id))
        expect(after, `deleted here, ${id}: ${row}`).toBeUndefined();
      if (before && ours && !their && !hasWritten && !this.hasMoved && !isJoined(before))
        expect(after, `deleted there, ${id}: ${row}`).toBeUndefined();
    }
    // Their tree and not the merged one: what the device adds to it is still unsaved and must
    // count at the next receipt.
    this.had = theirs;
    // Otherwise the records stay, as the host doesn't have these changes yet.
    if (isSameTree(now, theirs)) this.agree();
  }
}

/**
 * Names that stand twice are drawn twice as often.
 */
const names = [
  ...['write', 'write', 'type', 'add', 'split', 'join', 'indent', 'outdent', 'move', 'delete'],
  ...['undo', 'redo', 'fold', 'remark', 'picture', 'layout', 'lines'],
  ...['save', 'save', 'receive'],
];
/**
 * Each step holds its name, which device does it, and two numbers that choose the node and the
 * target.
 */
const steps = fc.array(fc.tuple(fc.constantFrom(...names), fc.nat(1), fc.nat(20), fc.nat(20)), {
  minLength: 4,
  maxLength: 25,
});

test('two who change one note at once, in either view, lose nothing and get nothing back that was deleted', {
  timeout: 600_000,
}, async () => {
  // Both frames serve all runs; every run opens the note in them anew.
  const devices = [await Device.start('one'), await Device.start('two')];
  await fc.assert(
    fc.asyncProperty(steps, fc.boolean(), fc.boolean(), async (row, ...views) => {
      let stored = generateVqmlWithData(tree());
      for (const [i, device] of devices.entries()) await device.open(stored, views[i]);
      const upToDate = new Set(devices);
      const save = (device: Device) => {
        // A device that is behind would otherwise overwrite what the other has saved.
        if (!upToDate.has(device)) device.receive(stored);
        stored = device.save();
        upToDate.clear();
        upToDate.add(device);
      };
      // Counted for both devices together, so a word such as "x1" or "y2" is made once and can be
      // found again in a merged text.
      let word = 0;
      for (const [step, who, at, to] of row) {
        const device = devices[who];
        if (step === 'save') save(device);
        else if (step === 'receive') {
          device.receive(stored);
          upToDate.add(device);
        } else await device.act(step, at, to, `${who ? 'y' : 'x'}${++word}`);
      }
      // The second save takes in what the first device had, and the third brings the result back
      // to it, so neither has anything left that the other lacks.
      for (const device of [...devices, devices[0]]) save(device);
      expect(shape(devices[0].tree)).toBe(shape(devices[1].tree));
    }),
    { numRuns: 25, endOnFailure: true },
  );
});
