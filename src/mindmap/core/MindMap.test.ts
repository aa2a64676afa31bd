/*
 * Runs a whole mind map in a real browser and checks it from outside. A test opens a tree, acts by
 * mouse, keys, host commands or the layout's changes, and compares the tree it then gets, often as
 * the one-line outline. The helpers work on the map that open() put into core and on the events
 * collected since, so they need open() before them; afterEach cleans the map up. Helpers that
 * stand further down can be used by tests above them, because test bodies run after the module has
 * loaded.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteChanges } from '../base/noteChanges';
import { beginNote } from '../base/testing/beginNote';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { sizeOf } from './layout/measureNode';
import { boxOf } from './layout/nodeBox';
import { MindMap } from './MindMap';
import type { NodeChanges } from './NodeChanges';
import { toPng } from './picture/toDataUrl';

/**
 * Name and text are the id unless more says otherwise: it is spread last and wins. Overriding html
 * alone leaves the name as the id, so a test that sets one may have to set the other.
 */
const node = (id: string, parent: string, more: Partial<MindMapNode> = {}): MindMapNode => ({
  id,
  name: id,
  html: `<p>${id}</p>`,
  parent,
  ...more,
});

/**
 * Built anew at each call, so a test may change what it gets. The three branches differ: a is open
 * with three children, b is folded and keeps its two in _children, and c has none. The outline of
 * this tree is the constant start.
 */
const tree = (more: Partial<MindMapRoot> = {}): MindMapRoot => ({
  id: '1',
  name: 'root',
  children: [
    node('a', '1', { children: [node('a1', 'a'), node('a2', 'a'), node('a3', 'a')] }),
    node('b', '1', { isFolded: true, _children: [node('b1', 'b'), node('b2', 'b')] }),
    node('c', '1'),
  ],
  ...more,
});

let core: MindMap | undefined;
/**
 * The subscribers look this variable up at each event, so a test can put in an empty list and then
 * sees just what is told from there on.
 */
let events: [string, unknown][] = [];

afterEach(() => {
  core?.cleanup();
  core = undefined;
  localStorage.clear();
});

async function open(data = tree(), configs: Partial<MindMapConfigs> = {}): Promise<MindMap> {
  events = [];
  const life = beginNote(!configs.readonly);
  const opened = await new Promise<MindMap>(resolve => {
    const made: MindMap = new MindMap({
      aiConfig: {},
      auth: '',
      hostName: '',
      isCorvantaChina: true,
      isMindmapInBrimLeaf: false,
      locale: 'en',
      margin: { note: { top: 0 } },
      noteGuid: 'note',
      readonly: false,
      theme: 'light',
      showScale: false,
      scale: 1,
      defaultTreeDirection: '',
      platform: 'zentova',
      data,
      // It reads made, which has a value only once the constructor has returned: a callback from
      // within the constructor would throw here.
      callback() {
        life.stand();
        resolve(made);
      },
      ...configs,
    });
  });
  core = opened;
  const names = [
    'mounted',
    'updated',
    'nodeClicked',
    'toolbarStatus',
    'firstSave',
    'editRelatedUrl',
    'notify',
  ];
  for (const name of names) opened.subscribe(name, info => events.push([name, info]));
  await vi.waitFor(() => expect(events[0]?.[0]).toBe('mounted'));
  return opened;
}

/** The tree in one line: folded children stand in square brackets. */
function outline({ name, children, _children }: MindMapNode): string {
  const list = (nodes: MindMapNode[]) => nodes.map(outline).join(' ');
  // A node can have both kinds of brackets: a root with one side folded shows its open children in
  // round ones and the others in square ones. Empty lists leave no brackets.
  return `${name}${children?.length ? `(${list(children)})` : ''}${_children?.length ? `[${list(_children)}]` : ''}`;
}
const shown = () => outline(core!.getData() as MindMapRoot);
const text = (id: string) => document.querySelector<HTMLElement>(`.node--${id} .node__content-text`)!;
const selected = () => core!.layout!.singleNode?.data.name;
const select = async (id: string) => {
  await userEvent.click(text(id));
  await vi.waitFor(() => expect(core!.layout!.singleNode?.data.id).toBe(id));
};
const whenEditing = () => vi.waitFor(() => expect(document.activeElement?.id).toBe('qz-editor-core'));
const start = 'root(a(a1 a2 a3) b[b1 b2] c)';

test('nodes are added, written and deleted by key, and each step is undone and done again', async () => {
  const { layout } = await open();
  await select('a2');
  await userEvent.keyboard('{Tab}');
  await whenEditing();
  await userEvent.keyboard('tea');
  expect(shown()).toBe('root(a(a1 a2(tea) a3) b[b1 b2] c)');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(selected()).toBe('tea'));
  await userEvent.keyboard('{Enter}');
  await whenEditing();
  await userEvent.keyboard('milk{Escape}');
  expect(shown()).toBe('root(a(a1 a2(tea milk) a3) b[b1 b2] c)');
  // From milk up to tea, left to a2, and a2 goes with both of its children. Its neighbour a1 is
  // selected then.
  await userEvent.keyboard('{ArrowUp}{ArrowLeft}{Delete}');
  await vi.waitFor(() => expect(selected()).toBe('a1'));
  const end = 'root(a(a1 a3) b[b1 b2] c)';
  expect(shown()).toBe(end);
  // Five steps: tea added, tea written, milk added, milk written, a2 deleted. Adding a node and
  // writing its first text are counted apart, so fewer than five would leave something behind.
  for (let i = 0; i < 5; i++) core!.undo();
  expect(shown()).toBe(start);
  for (let i = 0; i < 5; i++) core!.redo();
  expect(shown()).toBe(end);
  expect(layout!.handler.history.canForward()).toBe(false);
});

test('undo takes back the text that is being written, and redo brings it again', async () => {
  await open();
  await select('c');
  // Leaves a deletion that could be done again. The text written afterwards has to displace it, so
  // that redo below brings tea back and doesn't delete c.
  core!.deleteNode();
  core!.undo();
  await select('a1');
  await userEvent.keyboard(' ');
  await whenEditing();
  await userEvent.keyboard('tea');
  core!.undo();
  expect(shown()).toBe(start);
  core!.redo();
  expect(shown()).toBe('root(a(tea a2 a3) b[b1 b2] c)');
});

test('the space bar that opens a text, held a little too long, leaves it as it is', async () => {
  await open();
  await select('a1');
  // Four keydowns before the key is let go: the first opens the text, and the three repeats must
  // leave no spaces in it. The result a1 tea has just the one space typed later.
  await userEvent.keyboard('[Space>4/]');
  await whenEditing();
  await userEvent.keyboard('{End} tea{Escape}');
  expect(shown()).toBe('root(a(a1 tea a2 a3) b[b1 b2] c)');
});

test('typing over a node is one step to undo', async () => {
  await open();
  await select('c');
  await userEvent.keyboard('new{Enter}');
  await vi.waitFor(() => expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] new)'));
  core!.undo();
  expect(shown()).toBe(start);
});

test.each([
  ['the first of three selects the new first', 'a1', 'a2'],
  ['the middle one selects the one before', 'a2', 'a1'],
  ['the last child selects the one before', 'a3', 'a2'],
])('deleting %s', async (_, id, next) => {
  await open();
  await select(id);
  core!.deleteNode();
  await vi.waitFor(() => expect(selected()).toBe(next));
});

test('a link, theme or place that is chosen as it was is no step to take back', async () => {
  const relatedUrl = { type: 'link', url: 'https://x.test' };
  const children = [node('a', '1', { relatedUrl, direction: 'left' })];
  const { changes } = (await open(tree({ children }))).layout!;
  // A copy with equal fields: the comparison has to go by content, not by identity. The next two
  // calls change nothing either: the tree names no theme, so this one must count as what it
  // already has, and a is the first child of the root as it stands.
  changes.handleNodeLinkChange('a', { ...relatedUrl });
  changes.changeTreeTheme('ztv_theme0');
  changes.handleNodeDrag('a', { parentId: '1', index: 0 });
  expect(core!.canUndo()).toBe(false);
});

test('the root is neither deleted nor given a sibling', async () => {
  await open();
  await select('1');
  core!.deleteNode();
  core!.addSiblingNode();
  expect([shown(), core!.canUndo()]).toEqual([start, false]);
});

test('a child of a folded node unfolds it and comes last', async () => {
  await open();
  await select('b');
  core!.execCommand('addchildnode');
  await whenEditing();
  expect(shown()).toBe('root(a(a1 a2 a3) b(b1 b2 New Node) c)');
});

test('the arrow keys follow the sides of the map', async () => {
  const data = tree({ treeDirection: 'both' });
  // c is on the left now, a and b stay on the right. Left from the root reaches c, right goes back
  // and then on to a.
  data.children![2].direction = 'left';
  await open(data);
  await select('1');
  await userEvent.keyboard('{ArrowLeft}');
  expect(selected()).toBe('c');
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(selected()).toBe('a');
  // a is the first on the right, so going up comes round to the last there, b, and doesn't cross
  // over to c.
  await userEvent.keyboard('{ArrowUp}');
  expect(selected()).toBe('b');
});

test('the arrow keys reach the sibling of a node that got a parent on the left', async () => {
  const data = tree({ treeDirection: 'both' });
  data.children![2].direction = 'left';
  await open(data);
  await select('c');
  // The new parent takes c's place below the root, and c moves one level down with no sibling.
  // Both this parent and the sibling made below are called New Node, so the way back up to c is
  // what tells them apart.
  core!.execCommand('addparentnode');
  core!.execCommand('cancelediting');
  await select('c');
  core!.execCommand('addsiblingnode');
  core!.execCommand('cancelediting');
  await vi.waitFor(() => expect(selected()).toBe('New Node'));
  await userEvent.keyboard('{ArrowUp}');
  expect(selected()).toBe('c');
  await userEvent.keyboard('{ArrowDown}');
  expect(selected()).toBe('New Node');
});

test('an image that says nothing of its size is shown', async () => {
  // The record has neither width nor height, and this address gives no picture to measure, so the
  // size has to come from a fallback of 72 by 72.
  await open(tree({ children: [node('a', '1', { relatedImage: { hash: 'h', url: 'about:blank' } })] }));
  const { width, height } = document.querySelector('.node__image-container')!.getBoundingClientRect();
  expect([width, height]).toEqual([72, 72]);
});

test('the picture of a map can be read, however far one has zoomed out', async () => {
  const { layout } = await open();
  const widthAt = async (scale: number) => {
    layout!.scale = scale;
    const picture = new Image();
    picture.src = await toPng(layout!);
    await picture.decode();
    return picture.naturalWidth;
  };
  expect(await widthAt(0.25)).toBeGreaterThanOrEqual(await widthAt(1));
  // A phone whose canvases are smaller gets a smaller one.
  const { toDataURL } = HTMLCanvasElement.prototype;
  // Stands in for a small limit: a canvas wider than 300 answers data:, as browsers do when they
  // can't encode one, and a narrower one is encoded for real. The export then has to try again
  // with less, but the result must still be wider than 150. A plain function is used since it
  // needs the canvas as this.
  const encode = vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockImplementation(function (
    this: HTMLCanvasElement,
    ...how
  ) {
    return this.width > 300 ? 'data:,' : toDataURL.apply(this, how);
  });
  expect(await widthAt(0.25)).toBeGreaterThan(150);
  encode.mockRestore();
});

test('two slow fingers zoom as far as fast ones', async () => {
  const { layout } = await open(tree(), { platform: 'android' });
  const touch = (type: string, distance: number) => {
    const touches = [0, distance].map(
      (clientX, identifier) => new Touch({ identifier, target: document.body, clientX, clientY: 50 }),
    );
    document.body.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  touch('touchstart', 200);
  // No step changes the distance by more than half a percent, 201 / 200 = 1.005, while the whole
  // way is 260 / 200 = 1.3. Were such small steps dropped one by one, the scale would stay at 1;
  // the frame awaited after each keeps them from being handled as one.
  for (let distance = 201; distance <= 260; distance++) {
    touch('touchmove', distance);
    await new Promise(requestAnimationFrame);
  }
  expect(layout!.scale).toBeGreaterThan(1.1);
});

test.each([
  [1.96, 'zoomIn', 2],
  [0.24, 'zoomOut', 0.2],
] as const)('from a scale of %d, %s stops at %d', async (scale, step, limit) => {
  const map = await open(tree(), { platform: 'android', scale });
  map[step]();
  expect(map.layout!.scale).toBe(limit);
});

test('a node dragged beside another becomes its child, and undo brings it back', async () => {
  await open();
  // The real pointer rests beside the map.
  await userEvent.hover(document.body, { position: { x: 1, y: 1 } });
  // Moves and release go to the window, as in a drag that has left its node; the press goes to the
  // text itself. The value 1 for buttons says that the left one is held.
  const mouse = (type: string, x: number, y: number, target: EventTarget = window) =>
    target.dispatchEvent(
      new MouseEvent(type, { clientX: x, clientY: y, buttons: 1, bubbles: true, cancelable: true }),
    );
  const from = text('a1').getBoundingClientRect();
  mouse('mousedown', from.x + 5, from.y + 5, text('a1'));
  mouse('mousemove', from.x + 30, from.y + 30);
  const target = document.querySelector('.node--c')!;
  // Made-up mouse moves don't cause it, so the node under the pointer is told by hand; mouseenter
  // doesn't bubble and has to go to the node itself.
  target.dispatchEvent(new MouseEvent('mouseenter'));
  const to = text('c').getBoundingClientRect();
  mouse('mousemove', to.right + 8, to.y + 5);
  mouse('mouseup', to.right + 8, to.y + 5);
  await vi.waitFor(() => expect(shown()).toBe('root(a(a2 a3) b[b1 b2] c(a1))'));
  core!.undo();
  expect(shown()).toBe(start);
});

test('copied nodes are pasted as new ones, and cut text of another map too', async () => {
  await open();
  await select('a');
  const copied = JSON.parse(core!.queryCommandValue('copy') as string);
  expect(copied.plain).toBe('a');
  await select('c');
  core!.execCommand('paste');
  await vi.waitFor(() => expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c(a(a1 a2 a3)))'));
  const [copy] = (core!.getData() as MindMapRoot).children![2].children!;
  expect(copy.id).not.toBe('a');
  expect(copy.children!.every(({ parent }) => parent === copy.id)).toBe(true);
  core!.undo();
  await select('c');
  core!.execCommand('paste', { type: 'plain', value: `[_MORVELIN_MINDMAP_]${copied.html}` });
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c(a(a1 a2 a3)))');
  core!.undo();
  // A name may read like data.
  const html = copied.html.replace('"name":"a"', '"name":"[1]"');
  run(['navigateto', 'c'], ['paste', { html, plain: '[1]' }]);
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c([1](a1 a2 a3)))');
  core!.undo();
  await select('c');
  core!.execCommand('paste', { type: 'plain', value: 'a <b> & c' });
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c(a <b> & c))');
  core!.undo();
  await select('c');
  core!.execCommand('paste', { plain: '[_MORVELIN_MUTI_TEXT_]x y[_MORVELIN_MUTI_TEXT_]z' });
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c(x y z))');
  // The outline can't tell x y and z from three nodes, so the count settles it: two markers, two
  // nodes, and the space stays within the first.
  expect((core!.getData() as MindMapRoot).children![2].children).toHaveLength(2);
  core!.undo();
  // What is selected below another selected node comes with that one.
  const { layout } = core!;
  // a1 is selected along with its parent a. Copied for itself as well, it would turn up twice in
  // the paste.
  layout!.clickedNode = ['a', 'a1'].map(id => layout!.getNode(id)!);
  const both = JSON.parse(core!.queryCommandValue('copy') as string);
  run(['navigateto', 'c'], ['paste', { html: both.html }]);
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c(a(a1 a2 a3)))');
});

test('folding by level, lifting children and a parent in between', async () => {
  await open();
  // The options may come as JSON text or, as further down, as an object. Folding at depth 1 closes
  // a and leaves b, which was folded before, as it is; unfolding opens both.
  core!.execCommand('togglechildren', '{"depth":1,"foldStatus":"fold"}');
  expect(shown()).toBe('root(a[a1 a2 a3] b[b1 b2] c)');
  core!.execCommand('togglechildren', { depth: 1, foldStatus: 'unfold' });
  expect(shown()).toBe('root(a(a1 a2 a3) b(b1 b2) c)');
  await select('a');
  core!.execCommand('deletecurrentnode');
  expect(shown()).toBe('root(b(b1 b2) c a1 a2 a3)');
  expect(core!.execCommand('togglechildren', 'no JSON')).toBe(false);
  await select('b');
  core!.execCommand('addparentnode');
  expect(shown()).toBe('root(New Node(b(b1 b2)) c a1 a2 a3)');
});

test.each([
  ['shown', 'a', 'root(b[b1 b2] c a1 a2 a3)'],
  ['folded away', 'b', 'root(a(a1 a2 a3) c b1 b2)'],
])('a node that alone is deleted leaves its children behind, also %s', async (_, id, after) => {
  await open();
  // b's children lie in _children. They still have to come up, open, behind the others, instead of
  // vanishing with b.
  run(['navigateto', id], 'deletecurrentnode');
  expect(shown()).toBe(after);
});

test('every layout is stored as other clients know it, and undone', async () => {
  await open();
  const layout = core!.layout!;
  layout.changes.changeDirection('both');
  expect(core!.getData()).toMatchObject({
    treeDirection: 'both',
    children: [{ id: 'a' }, { id: 'b' }, { id: 'c' }],
  });
  layout.changes.changeDirection('organization');
  expect(core!.getData()).toMatchObject({ treeDirectionNewClient: 'organization' });
  expect(core!.getData()).not.toHaveProperty('treeDirection');
  core!.undo();
  core!.undo();
  expect(core!.getData()).toMatchObject({ treeDirection: 'right' });
});

test('a new map hears its title once, with its first text', async () => {
  await open({ id: '1', name: 'Mindmap note', initCreated: '1' });
  await userEvent.dblClick(text('1'));
  await whenEditing();
  await userEvent.keyboard('Plans{Enter}');
  await vi.waitFor(() => expect(events.map(([name]) => name)).toContain('firstSave'));
  // toMatchObject also compares the length of a list, so this proves that the title was told just
  // once. initCreated goes with it: a later opening must not take the map for new again.
  expect(told('firstSave')).toMatchObject([{ name: 'Plans' }]);
  expect(core!.getData()).not.toHaveProperty('initCreated');
});

test('a search marks what it finds, and the next press lets the map be edited again', async () => {
  await open();
  // A1 finds a1 in spite of the capital. The question mark is searched as a plain character and
  // occurs nowhere, so there is one mark in all.
  core!.execCommand('find', '["A1", "?"]');
  await vi.waitFor(() => expect(document.querySelectorAll('.highlight')).toHaveLength(1), 10_000);
  expect(core!.layout!.canWrite).toBe(false);
  for (const type of ['mousedown', 'mouseup'])
    text('c').dispatchEvent(new MouseEvent(type, { bubbles: true }));
  await vi.waitFor(() => expect(document.querySelectorAll('.highlight')).toHaveLength(0));
  expect(core!.layout!.canWrite).toBe(true);
});

test('a search that still waits gives way to whoever begins to write', async () => {
  await open();
  core!.execCommand('find', '["a1"]');
  // Editing begins in the same turn, before the search has shown anything. Each letter has to
  // reach the text; x replaces c, as the text opens with everything selected.
  run(['navigateto', 'c'], 'editnode');
  await whenEditing();
  await userEvent.keyboard('x');
  // Set later, and longer, than what the search waits for.
  await new Promise(resolve => setTimeout(resolve, 700));
  await userEvent.keyboard('yz');
  expect(saved()).toContain('"name":"xyz"');
  expect(document.querySelectorAll('.highlight')).toHaveLength(0);
  run('cancelediting');
  await searched();
});

test('a node with several marks is widened while they show, but not in its picture', async () => {
  const children = [node('a', '1', { html: '<p>tea tea tea</p>' }), node('b', '1', { html: '<p>tea</p>' })];
  await open(tree({ children }));
  const sizes = () => ['a', 'b'].map(id => [text(id).offsetWidth, text(id).querySelector('p')!.offsetHeight]);
  const before = sizes();
  // With its three marks, a grows by 18 pixels in width and keeps its height, so its text doesn't
  // break anew; the single mark in b changes nothing.
  const widened = [[before[0][0] + 18, before[0][1]], before[1]];
  await searched('tea');
  expect(sizes()).toEqual(widened);
  core!.switchTheme('true');
  await drawn();
  expect(sizes()).toEqual(widened);
  expect(decodeURIComponent(core!.getContentDataUrl())).not.toContain('min-width');
  run('destroyhighlightbar');
  expect(sizes()).toEqual(before);
});

test.each([
  ['right', 200, 80],
  ['left', 200, 80],
  ['both', 200, 80],
  ['organization', 300, 80],
  ['dendriform', 200, 120],
])(
  'in the layout "%s" canvas and picture hold the drawing and their margins',
  async (treeDirection, x, y) => {
    const data = { ...bothSides(), treeDirection, name: 'a root as wide as a root can be, or nearly so' };
    // Walks down a chain: each round hangs one node below the last one and one more branch on the
    // root. The first round replaces a's own children, so the drawing ends up 30 levels deep below
    // a and 30 branches longer.
    let last = data.children![0];
    for (let i = 0; i < 30; i++) {
      data.children!.push(node(`tall${i}`, '1'));
      last.children = [node(`deep${i}`, last.id)];
      [last] = last.children;
    }
    const { treeContainer, groupContainer, root } = (await open(data, { scale: 2 })).layout!;
    const drawing = groupContainer.getBoundingClientRect();
    const { width, height } = treeContainer.getBoundingClientRect();
    // x is the margin on each side, hence twice; y is the whole of what is added to the height.
    // Both are in pixels of the window and don't grow with the scale of 2. The difference has to
    // stay under ten pixels.
    expect(Math.abs(width - drawing.width - 2 * x)).toBeLessThan(10);
    const forRoot = treeDirection === 'dendriform' ? sizeOf(root!.data).height : 0;
    expect(Math.abs(height - drawing.height - y - forRoot)).toBeLessThan(10);
    expect(JSON.parse(localStorage.getItem('treeContainerMetrics')!)).toEqual({ width, height });

    const holder = document.body.appendChild(document.createElement('div'));
    // Everything up to the first comma is the head of the data address; the rest is the SVG, put
    // into the page so that its boxes can be measured.
    holder.innerHTML = decodeURIComponent(core!.getContentDataUrl().replace(/^[^,]*,/, ''));
    const picture = holder.firstElementChild!.getBoundingClientRect();
    const boxes = [...holder.querySelectorAll('foreignObject')].map(box => box.getBoundingClientRect());
    holder.remove();
    // The picture has margins of its own: 50 on each side, 100 in all, whatever the layout.
    expect(Math.abs(picture.width - drawing.width - 100)).toBeLessThan(10);
    const margins = boxes.flatMap(({ left, top, right, bottom }) => [
      left - picture.left,
      top - picture.top,
      picture.right - right,
      picture.bottom - bottom,
    ]);
    // The smallest of the four distances over all boxes, so one node that sticks out is enough to
    // fail.
    expect(Math.min(...margins)).toBeGreaterThan(30);
    if (treeDirection === 'right') expect(boxes[0].left - picture.left).toBe(50);
  },
);

test('a format for a selected node opens its text and formats all of it', async () => {
  await open();
  await select('c');
  // No text is open yet. The command has to open c's and cover the whole of it, so that strong
  // holds all of c.
  expect(core!.execCommand('editnodemark', '{"format":"bold"}')).toBe(true);
  await vi.waitFor(() => expect(document.querySelector('#node__textarea strong')?.textContent).toBe('c'));
  expect(core!.execCommand('editnodemark', 'bold')).toBe(false);
  core!.execCommand('cancelediting');
  const [, , c] = (core!.getData() as MindMapRoot).children!;
  expect(c.html).toBe("<p style='margin: 0;'><strong>c</strong></p>");
});

test('markup in a stored text neither runs nor leads anywhere', async () => {
  const html = `<p onclick="top.hit=1"><img src=x onerror="top.hit=1"><a href="javascript:top.hit=1">x</a><span style="position:fixed;color:red">y</span></p>`;
  await open({ id: '1', name: 'x', html });
  // What is left is the text with its colour: the handlers, the image, the address of the link and
  // the position are gone. The optional spaces and semicolon allow for the ways a style can be
  // written out.
  expect(text('1').innerHTML).toMatch(/^<p><a>x<\/a><span style="color: ?red;?">y<\/span><\/p>$/);
});

test('a save has the text that is being written in its picture, too, moves it nowhere, and is asked for again once it is drawn', async () => {
  await open(tree({ treeDirection: 'organization' }));
  await select('1');
  await userEvent.keyboard('strawberries');
  const left = () => document.getElementById('node__textarea')!.getBoundingClientRect().left;
  const before = left();
  // As a save reads them: the note may close right after it.
  core!.getData();
  expect(decodeURIComponent(core!.getContentDataUrl())).toContain('strawberries');
  expect(left()).toBe(before);
  noteChanges.saved();
  // From here on the host has the letters, but it got them while the text was open. Closing it has
  // to ask for just one more save, though no letter was added.
  events = [];
  run('cancelediting');
  await expect.poll(() => told('updated')).toHaveLength(1);
  expect(decodeURIComponent(core!.getContentDataUrl())).toContain('strawberries');
});

test('an exported picture of the tree shows what is being written, and one writes on', async () => {
  await open();
  await select('c');
  await userEvent.keyboard('oolong');
  await toPng(core!.layout!);
  expect(text('c').textContent).toBe('oolong');
  await userEvent.keyboard('s');
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] oolongs)');
});

test('the picture of the tree loads as an image and shows no selection', async () => {
  await open();
  await select('a');
  const image = new Image();
  image.src = core!.getContentDataUrl();
  await image.decode();
  expect(image.naturalWidth).toBeGreaterThan(300);
  expect(decodeURIComponent(image.src)).not.toContain('node--active');
});

test('cleanup leaves the page as it was', async () => {
  // Counted before the map is opened. Elements without an id and tree__container may stay, two
  // more than before at most; anything else with an id has to be gone, the open editor included.
  const before = document.body.children.length;
  await open();
  await select('a');
  await userEvent.keyboard(' ');
  await whenEditing();
  core!.cleanup();
  const left = [...document.body.children].filter(({ id }) => !['tree__container', ''].includes(id));
  expect(left.map(({ id }) => id)).toEqual([]);
  expect(document.body.children.length).toBeLessThanOrEqual(before + 2);
});

test('for a snapshot the map stands at the left edge below its title, and returns', async () => {
  await open();
  const group = document.getElementById('tree__group')!;
  const before = group.getAttribute('transform')!;
  core!.subscribe('snapshotReady', success => events.push(['snapshotReady', success]));
  core!.snapshotStart({ title: '<b>Tea</b>' });
  expect(document.getElementById('mindmap__snapshot-title')!.textContent).toBe('<b>Tea</b>');
  // Without a flag the pattern hits the first number alone, which is the shift to the right; the
  // rest of the transform stays the same.
  expect(group.getAttribute('transform')).toBe(before.replace(/[\d.]+/, '0'));
  await vi.waitFor(() => expect(events).toContainEqual(['snapshotReady', true]));
  core!.snapshotFinish();
  expect(document.getElementById('mindmap__snapshot-title')).toBeNull();
  expect(group.getAttribute('transform')).toBe(before);
});

/** The saved tree, without what is worked out anew at each opening. */
const saved = () =>
  JSON.stringify(core!.getData(), (key, value) =>
    /^(real[WH]|translate[XY])$/.test(key) ? undefined : value,
  );
/**
 * A command is a name or a pair of name and value. Flattening goes one level deep, so a name
 * becomes a list of one and a pair stays a pair, even if its value is a list. The commands run in
 * one turn, with no time to draw in between.
 */
const run = (...commands: (string | [string, unknown])[]) => {
  for (const command of commands) core!.execCommand(...([command].flat() as [string, unknown]));
};
const told = (name: string) => events.filter(([event]) => event === name).map(([, info]) => info);
const searched = async (word = 'a1') => {
  run(['find', JSON.stringify([word])]);
  await expect.poll(() => document.querySelector('.highlight'), { timeout: 10_000 }).not.toBeNull();
};
/**
 * Asks for a redraw that counts as no change of content and waits for its end, so what follows
 * sees the finished drawing.
 */
const drawn = () => new Promise<void>(callback => core!.layout!.update({ isContentChange: false, callback }));
const bothSides = () => {
  const data = tree({ treeDirection: 'both' });
  data.children![2].direction = 'left';
  return data;
};

test.each([['cancelediting'], ['editnode', 'cancelediting']])(
  'a text that is opened and closed in one turn (%s) stays as it was stored',
  async (...commands) => {
    // The editor writes strong and paragraphs with a margin, so this markup would come back
    // changed if the text were taken over on closing.
    await open(tree({ html: '<p><b>root</b></p>' }));
    const before = saved();
    run(['navigateto', '1'], 'editnode', ...commands);
    expect(saved()).toBe(before);
  },
);

test('a format is in the note when its command answers, on a phone too', async () => {
  await open(tree(), { platform: 'android' });
  run(['navigateto', 'c'], ['editnodemark', '{"format":"bold"}']);
  const { vqml } = JSON.parse(core!.queryCommandValue('mindmapmodule') as string);
  expect(decodeURIComponent(vqml)).toContain('&lt;strong&gt;c&lt;/strong&gt;');
});

test.each([
  [['deletenode']],
  [['deletecurrentnode']],
  [['addparentnode', 'cancelediting']],
  [[['navigateto', 'x'], 'deletenode', ['navigateto', 'g'], 'deletecurrentnode']],
] as [Parameters<typeof run>][])('undo of %j brings an older note back exactly', async commands => {
  // As older notes have them: g and x lack html and parent. A parent may be filled in and is left
  // out of the comparison below, but undoing mustn't leave behind an html that was added on the
  // way.
  const children = [{ id: 'g', name: 'Green', children: [{ id: 'x', name: 'x' }] }, node('c', '1')];
  await open({ id: '1', name: 'root', children });
  const withoutParents = () => saved().replace(/,"parent":"[^"]*"/g, '');
  const before = withoutParents();
  run(['navigateto', 'g'], ...commands);
  const after = shown();
  while (core!.canUndo()) core!.undo();
  expect(withoutParents()).toBe(before);
  while (core!.canRedo()) core!.redo();
  expect(shown()).toBe(after);
});

test.each([
  'call it with {"id": 7, "ok": true} twice',
  'send {"id": "7", "name": "Ann"} first',
  '{"id": 7, "name": 2024}',
  '{"id": 7, "name": "x", "children": [3]}',
])('pasted markup that is no node (%s) becomes a text', async value => {
  await open();
  // Each value holds braces with an id, but none is a proper node: two have words around them, one
  // has a number for a name, one a number for a child. They have to appear letter by letter.
  run(['navigateto', 'c'], ['paste', { type: 'html', value }]);
  expect(shown()).toBe(`root(a(a1 a2 a3) b[b1 b2] c(${value}))`);
});

test.each([
  ["a service's answer that a browser shows", '{"id": 7, "name": "tea", "price": 5}'],
  ['a sentence about markup', 'a <p> ends with </p>'],
])('%s is pasted as it is', async (_, plain) => {
  await open();
  run(['navigateto', 'c'], ['paste', { html: `<pre>${plain.replaceAll('<', '&lt;')}</pre>`, plain }]);
  expect(shown()).toBe(`root(a(a1 a2 a3) b[b1 b2] c(${plain}))`);
});

test('pasted lines stay lines', async () => {
  await open();
  run(['navigateto', 'c'], ['paste', { type: 'html', value: '<p>one</p><p>two<br>three</p>' }]);
  expect(shown()).toContain('c(one two three)');
  const [{ html }] = (core!.getData() as MindMapRoot).children![2].children!;
  expect(html).toBe('<p>one</p><p>two</p><p>three</p>');
});

test('a pasted root keeps the branches of its folded side', async () => {
  const { layout } = await open(bothSides());
  // c is the one branch on the left, so it moves into the root's _children. The pasted root has to
  // list it in the round brackets again, beside a and b.
  layout!.changes.handeNodeCollapsibleStateChange('1', 'left');
  run(['navigateto', '1'], 'copy', ['navigateto', 'a3'], 'paste');
  expect(shown()).toContain('a3(root(a(a1 a2 a3) b[b1 b2] c))');
});

test('opening and saving keeps names and a theme of a newer client, and bears odd fields', async () => {
  // a holds &copy, which must not turn into a sign. b has html that proves its name is meant
  // literally, while c has none, and its entities are read as the characters they stand for. d
  // brings a number as a name, null for icons and a bare string as remark.
  const children = [
    { id: 'a', name: 'a?x=1&copy=2' },
    { id: 'b', name: '&amp;', html: '<p>&amp;amp;</p>' },
    { id: 'c', name: 'old &amp; &lt;b&gt;' },
    { id: 'd', name: 2024, icons: null, remark: 'x' } as never,
  ];
  await open(tree({ children, treeTheme: 'ztv_theme12' }));
  core!.switchTheme('true');
  expect(shown()).toBe('root(a?x=1&copy=2 &amp; old & <b> 2024)');
  expect(core!.getData()).toHaveProperty('treeTheme', 'ztv_theme12');
  expect(core!.getData().children![3].remark).toEqual({ htmlContent: '<p>x</p>' });
});

test('a node that is folded away is neither selected nor edited, and keeps what was written', async () => {
  const { layout } = await open();
  await select('a1');
  await userEvent.keyboard('tea');
  // Hides a1 while its text is open: tea has to be kept, and the x and Delete that follow find
  // neither an editor nor a selected node.
  layout!.changes.handeNodeCollapsibleStateChange('a');
  await userEvent.keyboard('x{Delete}');
  expect([shown(), selected()]).toEqual(['root(a[tea a2 a3] b[b1 b2] c)', undefined]);
});

test.each(['cut \ud83d here', 'a\u000bb'])('the picture of a map with the text %j loads', async name => {
  await open({ id: '1', name });
  const image = new Image();
  image.src = core!.getContentDataUrl();
  await image.decode();
  expect(shown()).toBe(name);
});

test('nothing of a replaced tree reaches the next: no step, no text, no title', async () => {
  await open(tree({ initCreated: '1' }));
  // Gives the old tree a step to undo; an open text and a title that is still to be told come with
  // the next lines. Each of the three could reach the new tree.
  run(['navigateto', 'c'], 'deletenode');
  await select('1');
  await userEvent.keyboard('old');
  core!.update({ id: '1', name: 'new', initCreated: '1' });
  core!.undo();
  expect(shown()).toBe('new');
  await drawn();
  await select('1');
  await userEvent.keyboard('x');
  core!.cleanup();
  expect(JSON.stringify(told('firstSave'))).not.toContain('old');
});

test('an image that comes while a text is written is set, and the text kept', async () => {
  await open();
  await select('c');
  await userEvent.keyboard('tea');
  core!.handleNodeImageChange('c', { hash: 'h', width: 10, height: 10 });
  expect((core!.getData() as MindMapRoot).children![2]).toMatchObject({
    name: 'tea',
    relatedImage: { hash: 'h' },
  });
});

test('the host hears of a text while it is still being written', async () => {
  await open();
  await select('c');
  await userEvent.keyboard('tea');
  await expect.poll(() => told('updated'), { timeout: 10_000 }).not.toEqual([]);
  expect(core!.layout!.editingNode).not.toBeNull();
});

test.each([
  ['the host', () => run(['changereadonlystatus', true])],
  ['a search', searched],
  ['a snapshot', () => core!.snapshotStart({})],
])('nothing changes a map that %s has locked', async (_, lock) => {
  const data = tree();
  Object.assign(data.children![0], {
    icons: ['x'],
    remark: { htmlContent: 'r' },
    relatedUrl: { url: 'a:b' },
  });
  const layout = (await open(data)).layout!;
  // Leaves a step to undo and one to redo, so that both commands would have something to do if
  // they weren't held back.
  run(['navigateto', 'c'], 'deletenode', 'deletenode', 'undo');
  await drawn();
  await lock();
  const before = saved();
  events = [];
  run(['navigateto', 'a'], 'addchildnode', 'addsiblingnode', 'addparentnode', 'deletecurrentnode', 'cutnode');
  run('deletenodeicon', 'deletenoderemark', 'editnoderemark', 'editnode', 'togglechildren', 'undo', 'redo');
  run(['paste', { type: 'plain', value: 'x' }], ['editnodemark', '{"format":"bold"}']);
  core!.unlink('a');
  core!.handleNodeImageChange('a', { hash: 'h' });
  layout.changes.changeDirection('left');
  layout.changes.changePathType('fillet');
  layout.changes.changeTreeTheme('ztv_theme3');
  layout.changes.handeNodeCollapsibleStateChange('a');
  await userEvent.keyboard('x{Tab}{Delete}');
  await drawn();
  expect([saved(), events]).toEqual([before, []]);
  expect(document.querySelector('#mindmap__zentova-toolbar button:enabled, #qz-editor-core')).toBeNull();
});

test('a reader unfolds what the note keeps folded, and the note takes the folds with its next edit', async () => {
  await open(tree(), { readonly: true });
  await userEvent.click(document.querySelector('.node--b .node__circle')!);
  run(['navigateto', 'a'], 'togglechildren', ['changereadonlystatus', false]);
  await drawn();
  // A reader's fold changes the view, not the note: b is open and a closed on the page, while the
  // outline, the events and the undo steps show nothing of it.
  expect([text('b1').textContent, text('a1')]).toEqual(['b1', null]);
  expect([shown(), told('updated'), core!.canUndo()]).toEqual([start, [], false]);
  run(['navigateto', 'c'], 'editnode');
  await userEvent.keyboard('tea');
  expect(shown()).toBe('root(a[a1 a2 a3] b(b1 b2) tea)');
  run(['navigateto', 'b1'], 'deletenode');
  expect(shown()).toBe('root(a[a1 a2 a3] b(b2) tea)');
});

test('a folded root stays folded in another layout, and its fold is undone after it', async () => {
  const { changes } = (await open()).layout!;
  changes.handeNodeCollapsibleStateChange('1');
  changes.changeDirection('left');
  run('undo', 'undo');
  expect(shown()).toBe(start);
});

test('undo and redo give each branch its side back, though a newer tree has come meanwhile', async () => {
  const sides = ['right', 'left', 'left', 'left'];
  const children = sides.map((direction, i) => node(`n${i}`, '1', { direction }));
  const { changes } = (await open(tree({ treeDirection: 'both', children }))).layout!;
  const given = () => core!.getData() as MindMapRoot;
  const sidesNow = () => given().children!.map(({ direction }) => direction);
  // A tree from the host between two steps: the current one under another name. The steps already
  // recorded have to work on it as well.
  const takeNewer = () => core!.update({ ...given(), name: 'theirs' }, newest => newest);
  changes.changeDirection('organization');
  takeNewer();
  run('undo');
  expect(sidesNow()).toEqual(sides);
  changes.changeDirection('both');
  // Choosing both deals the four branches out two and two, where the given sides were one and
  // three. So an undo that just sets the layout and leaves the sides would be noticed.
  const shared = ['right', 'right', 'left', 'left'];
  expect(sidesNow()).toEqual(shared);
  takeNewer();
  run('undo');
  expect(sidesNow()).toEqual(sides);
  run('redo');
  expect(sidesNow()).toEqual(shared);
  run('undo');
  changes.changeDirection('organization');
  changes.changeDirection('both');
  expect(sidesNow()).toEqual(shared);
  takeNewer();
  run('undo', 'undo');
  expect(sidesNow()).toEqual(sides);
});

test('a text stays open while a theme or layout is chosen, and while an answer of the AI comes', async () => {
  const { changes } = (await open()).layout!;
  run(['navigateto', 'c'], 'editnode');
  await userEvent.keyboard('{End}1');
  // After each step a 2 is typed with nothing opened again: 1 and three times 2 make c1222, and
  // the x of the answer hangs below c.
  for (const step of [
    () => changes.changeTreeTheme('ztv_theme3'),
    () => changes.changeDirection('left'),
    () => changes.handleBatchNodesUpdate('<ul><li>x</li></ul>', 'toolbar'),
  ]) {
    step();
    await userEvent.keyboard('2');
  }
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c1222(x))');
  while (core!.canUndo()) run('undo');
  expect(shown()).toBe(start);
});

test.each<[string, (changes: NodeChanges) => void]>([
  ['an answer of the AI', changes => changes.handleBatchNodesUpdate('<ul><li>x</li></ul>', 'toolbar')],
  ['an icon', changes => changes.handleNodeIconChange('a1', 'star1', '')],
  ['a fold', changes => changes.handeNodeCollapsibleStateChange('a')],
  ['other lines', changes => changes.changePathType('fillet')],
])('one step back from %s leaves what was being written when it came', async (_, change) => {
  const { changes } = (await open()).layout!;
  run(['navigateto', 'a1'], 'editnode');
  await userEvent.keyboard('{End}1');
  // Has to record the open text as a step of its own first. Otherwise the single undo would take
  // the 1 back together with the change.
  change(changes);
  run('undo');
  expect(shown()).toBe(start.replace('a1', 'a11'));
});

test('whatever closes a text that is being written, the next letter goes on where the caret was', async () => {
  await open();
  run(['navigateto', 'c'], 'editnode');
  await userEvent.keyboard('<>{ArrowLeft}');
  // Each entry closes the text in another way and is followed by its own number as a key, written
  // between the two signs. The digits thus tell where the caret was lost; entry 6 adds a plus by
  // paste before its number.
  const closing: (() => unknown)[] = [
    () => searched().then(() => run('destroyhighlightbar')),
    () => [core!.snapshotStart({}), core!.snapshotFinish()],
    () => [run(['changereadonlystatus', true]), run(['changereadonlystatus', false])],
    () => core!.zoomIn(),
    () => run(['navigateto', 'c']),
    () => run('undo', 'redo'),
    () => [core!.zoomIn(), run(['paste', { type: 'plain', value: '+' }])],
    () => [core!.snapshotStart({}), core!.snapshotFinish(), run(['editnodemark', '{"format":"bold"}'])],
  ];
  for (const [i, close] of closing.entries()) {
    await close();
    await userEvent.keyboard(String(i));
  }
  run('editnoderemark');
  // Between the signs stands 012345+67 by now. r goes into the remark, Escape leaves it, Backspace
  // takes the 7 away, and a space and a 7 are written: 012345+6 7.
  await userEvent.keyboard('r{Escape}{Backspace} 7');
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] <012345+6 7>)');
  // Who ends the text by hand has done with it.
  await userEvent.keyboard('{Escape}new');
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] new)');
  core!.zoomOut();
  await userEvent.keyboard('{Tab}tea');
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] new(tea))');
});

test('Delete means the icon that has just been clicked, also beside a text that was being written', async () => {
  await open(tree({ icons: ['task0'] }));
  run(['navigateto', '1'], 'editnode');
  await userEvent.keyboard('tea');
  await userEvent.click(document.querySelector('.node__custom-icon-image')!);
  await userEvent.keyboard('{Delete}');
  const { name, icons } = core!.getData() as MindMapRoot;
  expect([name, icons]).toEqual(['tea', undefined]);
});

test('Delete that removes an icon, held a little too long, leaves its node', async () => {
  const data = tree();
  data.children![2].icons = ['task0'];
  await open(data);
  await userEvent.click(document.querySelector('.node__custom-icon-image')!);
  // Four keydowns: the first takes the icon, and the repeats mustn't go on to the node behind it.
  await userEvent.keyboard('{Delete>4/}');
  // Longer than the presses of a held key wait.
  await new Promise(resolve => setTimeout(resolve, 700));
  expect(shown()).toBe(start);
  expect((core!.getData() as MindMapRoot).children![2].icons).toBeUndefined();
});

test.each<[string, () => unknown]>([
  ['goes along into the outline', () => run(['switchmode', 'outline'])],
  ['stays when Escape ends it', () => userEvent.keyboard('{Escape}')],
  ['stays when another is begun', () => run(['navigateto', 'b'], 'editnoderemark')],
])('a remark that is being written %s', async (_, leave) => {
  const data = tree();
  // Newer clients keep more with it.
  Object.assign(data.children![2], { remark: { htmlContent: '<p>green </p>', author: 7 } });
  await open(data);
  run(['navigateto', 'c'], 'editnoderemark');
  await userEvent.keyboard('{End}tea');
  await leave();
  const { remark } = (core!.getData() as MindMapRoot).children![2];
  expect(remark).toEqual({ htmlContent: expect.stringContaining('green tea'), author: 7 });
});

test('the host hears that a remark was cancelled of which a save has some: the old one would be lost there', async () => {
  const data = tree();
  data.children![2].remark = { htmlContent: '<p>call 555</p>' };
  await open(data);
  run(['navigateto', 'c'], 'editnoderemark');
  // Over the old one, which is selected.
  await userEvent.keyboard('x');
  // As a save reads it, with the x in place of the old remark. Cancelling then puts the old one
  // back, and this is a change for the host although the note is as it was at the start.
  core!.getData();
  noteChanges.saved();
  events = [];
  await userEvent.click(document.querySelector('#mindmap__remarkEditor-bar .mindmap__text-button')!);
  await expect.poll(() => told('updated')).toHaveLength(1);
  const { remark } = (core!.getData() as MindMapRoot).children![2];
  expect(remark).toEqual({ htmlContent: '<p>call 555</p>' });
});

test('the first key after a remark was closed for a moment makes no node, though the map isn’t drawn yet', async () => {
  await open();
  for (const [key, keyCode] of [
    ['Tab', 9],
    ['Enter', 13],
  ] as const) {
    run(['navigateto', 'c'], 'editnoderemark');
    await userEvent.keyboard('x');
    // Locking and unlocking in one turn closes the remark for a moment. The key is dispatched
    // directly, as userEvent would leave time to draw in between.
    run(['changereadonlystatus', true], ['changereadonlystatus', false]);
    const press = new KeyboardEvent('keydown', { key, keyCode, bubbles: true, cancelable: true });
    document.body.dispatchEvent(press);
    expect(shown()).toBe(start);
    // A new line is the remark's.
    if (key === 'Enter')
      expect([press.defaultPrevented, document.activeElement?.id]).toEqual([false, 'qz-editor-core']);
  }
});

test('a pasted node keeps its markup and the fields of newer clients, and loses what runs', async () => {
  await open();
  const html = "<p style='margin: 0;'><span style='color: #FF0000'>x</span></p>";
  const running = '<p onclick="run()"><a href="javascript:run()">y</a></p>';
  const children = [{ id: 'y', name: 'y', html: running, remark: { htmlContent: running } }];
  run(
    ['navigateto', 'c'],
    ['paste', { html: { id: '1', name: 'x', html, due: 7, mode: 'outline', children } }],
  );
  const [pasted] = (core!.getData() as MindMapRoot).children![2].children!;
  expect(pasted).toMatchObject({ html, due: 7, children: [{ html: '<p><a>y</a></p>' }] });
  expect(JSON.stringify(pasted)).not.toMatch(/run\(|outline/);
});

test.each([
  ['lines that end as on Windows', 'one\r\ntwo'],
  ['cut nodes', '[_MORVELIN_MINDMAP_][{"id":"x","name":"one"},{"id":"y","name":"two"}]'],
  ['copied nodes', '[_MORVELIN_MUTI_TEXT_]one[_MORVELIN_MUTI_TEXT_]two'],
])('%s are pasted into a text as one paragraph each', async (_, value) => {
  await open();
  run(['navigateto', 'c'], 'editnode', ['paste', { type: 'plain', value }]);
  // The next key writes into what is on the page.
  expect(document.getElementById('node__textarea')!.textContent).toBe('onetwo');
  run('cancelediting');
  expect((core!.getData() as MindMapRoot).children![2].html).toBe(
    "<p style='margin: 0;'>one</p><p style='margin: 0;'>two</p>",
  );
});

test('words from another text come without the page that Windows puts around them', async () => {
  await open();
  const words = '[_MORVELIN_MINDMAP_]<p><strong>green tea</strong></p>';
  // The two comments enclose the words that were copied. The marker stands inside them, so it is
  // not at the start of html and has to be found there.
  const html = `<html>\r\n<body>\r\n<!--StartFragment-->${words}<!--EndFragment-->\r\n</body>\r\n</html>`;
  run(['navigateto', 'c'], 'editnode', ['paste', { html, plain: 'green tea' }], 'cancelediting');
  expect((core!.getData() as MindMapRoot).children![2].html).toBe(
    "<p style='margin: 0;'><strong>green tea</strong></p>",
  );
});

test('words that one selects in a remark on a phone are copied, and not its node', async () => {
  const data = tree();
  data.children![2].remark = { htmlContent: '<p>call 555</p>' };
  await open(data, { platform: 'ios' });
  await userEvent.click(document.querySelector('.node__remark-icon')!);
  const remark = document.querySelector('#mindmap__mobileRemarkModal-content p')!;
  document.getSelection()!.selectAllChildren(remark);
  expect(JSON.parse(core!.queryCommandValue('copy') as string)).toEqual({ plain: 'call 555', html: '' });
});

test('on a phone, the app has its tools again once a remark has been read', async () => {
  const data = tree();
  data.children![2].remark = { htmlContent: '<p>call 555</p>' };
  await open(data, { platform: 'ios' });
  await userEvent.click(document.querySelector('.node__remark-icon')!);
  expect(told('toolbarStatus').at(-1)).toEqual({ hidden: true });
  await userEvent.click(document.getElementById('mindmap__mobileRemarkModal-close')!);
  expect(told('toolbarStatus').at(-1)).toMatchObject({ hidden: false, canDeleteNode: true });
});

test("what is pasted into the assistant's prompt comes as its words", async () => {
  await open();
  const prompt = document.createElement('textarea');
  const dialog = document.createElement('div');
  dialog.id = 'AI-Modal';
  dialog.append(prompt);
  document.body.append(dialog);
  prompt.focus();
  for (const pasted of [
    { plain: '[_MORVELIN_MUTI_TEXT_]one[_MORVELIN_MUTI_TEXT_]two' },
    { type: 'plain', value: '[_MORVELIN_MINDMAP_]{"id":"x","name":"cut"}' },
    { type: 'html', value: '<p>from a <b>page</b></p>' },
  ])
    run(['paste', pasted]);
  // Three pastes in a row: two copied texts on two lines, the name of a cut node, and the words of
  // a page without their tags. Each goes in at the caret, behind the one before.
  expect(prompt.value).toBe('one\ntwocutfrom a page');
  prompt.setSelectionRange(0, 0);
  run(['paste', { plain: 'a\r\nb\r\n' }]);
  // A textarea counts a line end as one character, so the six that were pasted make four, and the
  // caret belongs behind them.
  expect(prompt.selectionStart).toBe(4);
  dialog.remove();
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c)');
});

test('what the host says of editing outlasts searches and snapshots', async () => {
  const { layout } = await open();
  await searched();
  // The host locks the map while the search holds it locked as well. Ending the search gives back
  // the search's lock only, and the snapshot after it likewise.
  run(['changereadonlystatus', true], 'destroyhighlightbar');
  core!.snapshotStart({});
  core!.snapshotFinish();
  expect(layout!.canWrite).toBe(false);
  run(['changereadonlystatus', false]);
  expect(layout!.canWrite).toBe(true);
  expect(document.getElementById('mindmap__zentova-toolbar')).not.toBeNull();
});

test('a search ends at a press on the empty drawing, and with its map', async () => {
  const { layout, configs } = await open();
  await searched();
  layout!.treeContainer.dispatchEvent(new MouseEvent('mousedown', { button: 2, bubbles: true }));
  expect([layout!.canWrite, layout!.currentState]).toEqual([true, 'other']);
  await searched();
  core!.cleanup();
  expect([configs.readonly, document.getElementById('highlightbar')]).toEqual([false, null]);
});

test('an address that runs reaches the host neither by its badge nor by the selection', async () => {
  // A blank stands in front, which browsers skip in an address; it has to be recognised all the
  // same.
  await open({ id: '1', name: 'x', relatedUrl: { type: 'link', url: ' javascript:alert(1)' } });
  core!.subscribe('linkClicked', info => events.push(['linkClicked', info]));
  await userEvent.click(document.querySelector('.node__link-icon')!);
  expect(told('toolbarStatus')).toHaveLength(1);
  expect(JSON.stringify(events)).not.toContain('javascript');
});

test('a double click on a link opens it once, and leaves the text alone', async () => {
  await open(tree({ relatedUrl: { type: 'link', url: 'https://a.test/' } }));
  core!.subscribe('linkClicked', info => events.push(['linkClicked', info]));
  await userEvent.dblClick(document.querySelector('.node__link-icon')!);
  expect(told('linkClicked')).toHaveLength(1);
  expect(core!.layout!.editingNode).toBeNull();
});

test('the host hears of the cleared selection before a new node, and of a node that lost its icon', async () => {
  await open(tree({ icons: ['x'] }));
  run(['navigateto', '1']);
  events = [];
  run('deletenodeicon', 'addchildnode');
  // Told by their keys: first the root again, without its icon, then an empty object for the
  // cleared selection, then the new node, and at last that it is being edited.
  expect(told('nodeClicked').map(info => Object.keys(info as object))).toEqual([
    ['id', 'pos'],
    [],
    ['id'],
    ['id', 'editing'],
  ]);
});

test("only a paragraph's style dims a node, and its text keeps clear of all its icons", async () => {
  const children = [
    node('a', '1', { html: '<p>opacity: 0</p>', icons: ['x', 'y', 'z'] }),
    node('b', '1', { html: "<p style='opacity: 0.5;'>b</p>" }),
  ];
  await open(tree({ children }));
  // The words in a look like a style and must have no effect: a stays at 1, and b takes 0.5 from
  // its paragraph.
  expect(['a', 'b'].map(id => text(id).closest('.node')!.getAttribute('opacity'))).toEqual(['1', '0.5']);
  const icons = document.querySelector('.node__custom-icon')!.getBoundingClientRect();
  expect(text('a').firstElementChild!.getBoundingClientRect().left).toBeGreaterThan(icons.right);
});

test('a branch that was folded in one layout is measured for the one that it unfolds in', async () => {
  const layout = (await open(tree({ treeDirectionNewClient: 'organization' }))).layout!;
  layout.changes.handeNodeCollapsibleStateChange('a');
  layout.changes.changeDirection('left');
  layout.changes.handeNodeCollapsibleStateChange('a');
  const [parent, child] = ['a', 'a1'].map(id => boxOf(layout.getNode(id)!, layout.allPositionMap));
  // On the left a child ends where the gap begins: its right edge, x plus width, has to be 60 away
  // from the parent's left one.
  expect(parent.x - child.x - child.width).toBe(60);
});

test('the root of a map that grows both ways folds and unfolds by command', async () => {
  const { layout } = await open(bothSides());
  run(['navigateto', '1'], 'togglechildren');
  expect(layout!.nodes).toHaveLength(1);
  run('togglechildren');
  // The root, a with a1 to a3, b and c make seven. b comes back folded, so its two children aren't
  // counted.
  expect(layout!.nodes).toHaveLength(7);
});

test.each(['both', 'left', 'organization'])(
  'a snapshot of the layout "%s" holds every node',
  async treeDirection => {
    await open({ ...bothSides(), treeDirection });
    core!.snapshotStart({});
    await drawn();
    const lefts = [...document.querySelectorAll('.node__content-text')].map(
      box => box.getBoundingClientRect().left,
    );
    // How far the leftmost text stands from the edge of the canvas. Below 0 it would be cut off,
    // and a large value would mean that the map was not moved to the edge.
    const edge =
      Math.min(...lefts) - document.getElementById('tree__container')!.getBoundingClientRect().left;
    expect(edge).toBeGreaterThanOrEqual(0);
    expect(edge).toBeLessThan(70);
  },
);

test('the app offers no tools for a node that a zoom has deselected', async () => {
  const { layout } = await open(tree(), { platform: 'ios' });
  run(['navigateto', 'c']);
  expect(told('toolbarStatus').at(-1)).toMatchObject({ hidden: false });
  core!.zoomIn();
  expect(layout!.clickedNode).toBeNull();
  expect(told('toolbarStatus').at(-1)).toEqual({ hidden: true });
});

test('a command right after a tap means the tapped node', async () => {
  await open(tree(), { platform: 'ios' });
  run(['navigateto', 'a']);
  // A plain click with no wait behind it: if the tap were handled later, the deletion would still
  // hit a.
  text('c').click();
  core!.deleteNode();
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2])');
});

test.each(['android', 'mac'])(
  'on %s a letter right after a move of the caret replaces nothing',
  async platform => {
    await open(tree(), { platform });
    run(['navigateto', 'c'], 'editnode');
    // End, x and Home leave the caret in front of cx. The y that is pasted at once must go in
    // there, so a position remembered from before the move would show as a wrong order or a lost
    // letter.
    await userEvent.keyboard('{End}x{Home}');
    run(['paste', { type: 'plain', value: 'y' }]);
    expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] ycx)');
  },
);
