import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { MindMap } from './MindMap';

const node = (id: string, parent: string, more: Partial<MindMapNode> = {}): MindMapNode => ({
  id,
  name: id,
  html: `<p>${id}</p>`,
  parent,
  ...more,
});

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
let events: [string, any][] = [];

afterEach(() => {
  core?.cleanup();
  core = undefined;
  localStorage.clear();
});

async function open(data = tree(), configs: Partial<MindMapConfigs> = {}): Promise<MindMap> {
  events = [];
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
      callback: () => resolve(made),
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
  await userEvent.keyboard('{ArrowUp}{ArrowLeft}{Delete}');
  await vi.waitFor(() => expect(selected()).toBe('a1'));
  const end = 'root(a(a1 a3) b[b1 b2] c)';
  expect(shown()).toBe(end);
  for (let i = 0; i < 5; i++) core!.undo();
  expect(shown()).toBe(start);
  for (let i = 0; i < 5; i++) core!.redo();
  expect(shown()).toBe(end);
  expect(layout!.handler.history.canForward()).toBe(false);
});

test('undo takes back the text that is being written, and redo brings it again', async () => {
  await open();
  await select('c');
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

test('typing over a node is one step to undo', async () => {
  await open();
  await select('c');
  await userEvent.keyboard('x');
  await whenEditing();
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
  data.children![2].direction = 'left';
  await open(data);
  await select('1');
  await userEvent.keyboard('{ArrowLeft}');
  expect(selected()).toBe('c');
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(selected()).toBe('a');
  await userEvent.keyboard('{ArrowUp}');
  expect(selected()).toBe('b');
});

test('a node dragged beside another becomes its child, and undo brings it back', async () => {
  await open();
  // The real pointer rests beside the map.
  await userEvent.hover(document.body, { position: { x: 1, y: 1 } });
  const mouse = (type: string, x: number, y: number, target: EventTarget = window) =>
    target.dispatchEvent(new MouseEvent(type, { clientX: x, clientY: y, bubbles: true, cancelable: true }));
  const from = text('a1').getBoundingClientRect();
  mouse('mousedown', from.x + 5, from.y + 5, text('a1'));
  mouse('mousemove', from.x + 30, from.y + 30);
  const target = document.querySelector('.node--c')!;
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
  await select('c');
  core!.execCommand('paste', { type: 'plain', value: 'a <b> & c' });
  expect(shown()).toBe('root(a(a1 a2 a3) b[b1 b2] c(a <b> & c))');
});

test('folding by level, lifting children and a parent in between', async () => {
  await open();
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

test('every layout is stored as other clients know it, and undone', async () => {
  await open();
  const layout = core!.layout!;
  layout.changeDirection('both');
  expect(core!.getData()).toMatchObject({
    treeDirection: 'both',
    children: [{ id: 'a' }, { id: 'b' }, { id: 'c' }],
  });
  layout.changeDirection('organization');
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
  expect(events.find(([name]) => name === 'firstSave')![1].name).toBe('Plans');
  expect(core!.getData()).not.toHaveProperty('initCreated');
});

test('a search marks what it finds, and the next press lets the map be edited again', async () => {
  await open();
  core!.execCommand('find', '["A1", "?"]');
  await vi.waitFor(() => expect(document.querySelectorAll('.highlight')).toHaveLength(1), 2000);
  expect(core!.configs.readonly).toBe(true);
  for (const type of ['mousedown', 'mouseup'])
    text('c').dispatchEvent(new MouseEvent(type, { bubbles: true }));
  await vi.waitFor(() => expect(document.querySelectorAll('.highlight')).toHaveLength(0));
  expect(core!.configs.readonly).toBe(false);
});

test('a format for a selected node opens its text and formats all of it', async () => {
  await open();
  await select('c');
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
  expect(text('1').innerHTML).toBe('<p><a>x</a><span style="color: red;">y</span></p>');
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
  expect(group.getAttribute('transform')).toBe(before.replace(/[\d.]+/, '0'));
  await vi.waitFor(() => expect(events).toContainEqual(['snapshotReady', true]));
  core!.snapshotFinish();
  expect(document.getElementById('mindmap__snapshot-title')).toBeNull();
  expect(group.getAttribute('transform')).toBe(before);
});
