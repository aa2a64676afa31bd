/*
 * Drives an outline in a real browser by keys, clicks, drags and host calls, and mostly compares
 * the tree it hands out with nested lists of names. A test first opens an outline, which sets the
 * shared outline and its list of events, and then begins to write in a node, because typed keys go
 * to whichever text has the focus. What comes a turn or a drawing later is polled for; what a host
 * call must have done when it returns is checked at once. Outlines share one store, so each is
 * cleaned up before the next test.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteLives } from '../base/noteLives';
import { beginNote } from '../base/testing/beginNote';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { Outline } from './Outline';

let outline: Outline;
let events: [string, any][];

/**
 * A node without children becomes its bare name, one with children a list that starts with its
 * name: a with a1 and a2 gives ['a', 'a1', 'a2']. Folded children are kept in _children and count
 * too, so folding alone doesn't change the result.
 */
const names = ({ name, children, _children }: MindMapNode): any => {
  const below = [...(children ?? []), ...(_children ?? [])].map(names);
  return below.length ? [name, ...below] : name;
};
const shown = () => names(outline.getData());
const node = (id: string, children: MindMapNode[] = [], more = {}): MindMapNode => ({
  id,
  name: id,
  html: `<p>${id}</p>`,
  children,
  ...more,
});
const tree = () => node('1', [node('a', [node('a1'), node('a2')]), node('b'), node('c')]) as MindMapRoot;

/**
 * The container has to be there before the outline is built, which draws nothing without it.
 * Subscribing after the constructor is still early enough: the outline awaits its locale before it
 * tells anything. For the same reason the rows are polled for.
 */
async function open(data = tree(), configs: Partial<MindMapConfigs> = {}) {
  document.body.innerHTML = '<div id="tree__container"></div>';
  events = [];
  const callback = beginNote(!configs.readonly).stand;
  outline = new Outline({ data, locale: 'en', platform: 'mac', callback, ...configs } as MindMapConfigs);
  for (const event of ['updated', 'toolbarStatus', 'linkClicked', 'richTextStatus', 'nodeClicked'])
    outline.subscribe(event, info => events.push([event, info]));
  await expect.poll(() => document.querySelector('.outline__root')).toBeTruthy();
}
/**
 * Keys may follow only once the editor stands in this very node; typed sooner, they would miss it.
 */
const write = async (id: string) => {
  await userEvent.click(document.getElementById(id)!.querySelector('.outline__node-content')!);
  await expect.poll(() => document.getElementById(id)?.querySelector('#outline__textarea')).toBeTruthy();
};

afterEach(() => outline.cleanup());

// The caret starts behind the text. In the second case b becomes bxyz, two steps left put the
// caret after bx, and Enter leaves bx and yz.
test.each([
  ['behind its text, with more typed', 'b', 'x{Enter}new', ['1', ['a', 'a1', 'a2'], 'bx', 'new', 'c']],
  ['inside the text', 'b', 'xyz{ArrowLeft}{ArrowLeft}{Enter}', ['1', ['a', 'a1', 'a2'], 'bx', 'yz', 'c']],
  ['at the start of the text', 'b', '{Home}{Enter}new', ['1', ['a', 'a1', 'a2'], 'b', 'new', 'c']],
  [
    'on a node with children: the new one takes them',
    'a',
    '{Enter}new',
    ['1', 'a', ['new', 'a1', 'a2'], 'b', 'c'],
  ],
  ['on the central topic', '1', '{Enter}new', ['1', 'new', ['a', 'a1', 'a2'], 'b', 'c']],
  [
    'twice on a last child: it moves out',
    'a2',
    '{Enter}{Enter}new',
    ['1', ['a', 'a1', 'a2'], 'new', 'b', 'c'],
  ],
])('Enter %s', async (_, id, keys, expected) => {
  await open();
  await write(id);
  await userEvent.keyboard(keys);
  expect(shown()).toEqual(expected);
});

// In the case of the empty node, the first Backspace takes the letter b and the second the node,
// so x lands at the end of a2, the row above, though that one lies a level deeper. A tree of the
// central topic alone is the plain string '1'.
test.each([
  ['Tab goes below the node before', 'b', '{Tab}', ['1', ['a', 'a1', 'a2', 'b'], 'c']],
  ['Tab on a first child does nothing', 'a1', '{Tab}', ['1', ['a', 'a1', 'a2'], 'b', 'c']],
  ['Shift+Tab moves a last child out', 'a2', '{Shift>}{Tab}{/Shift}', ['1', ['a', 'a1'], 'a2', 'b', 'c']],
  ['Shift+Tab needs a last child', 'a1', '{Shift>}{Tab}{/Shift}', ['1', ['a', 'a1', 'a2'], 'b', 'c']],
  ['Backspace joins a text to the one above', 'b', '{Home}{Backspace}', ['1', ['a', 'a1', 'a2b'], 'c']],
  ['Backspace deletes an empty node', 'b', '{Backspace}{Backspace}x', ['1', ['a', 'a1', 'a2x'], 'c']],
  [
    'the arrows go from text to text',
    'b',
    '{ArrowUp}x{ArrowDown}{ArrowDown}y',
    ['1', ['a', 'a1', 'a2x'], 'b', 'cy'],
  ],
  ['two select-alls and Backspace empty the tree', 'b', '{Control>}aa{/Control}{Backspace}', '1'],
])('%s', async (_, id, keys, expected) => {
  await open();
  await write(id);
  await userEvent.keyboard(keys);
  expect(shown()).toEqual(expected);
});

test('nothing is joined to the central topic', async () => {
  await open(node('1', [node('a')]) as MindMapRoot);
  await write('a');
  await userEvent.keyboard('{Home}{Backspace}');
  expect(shown()).toEqual(['1', 'a']);
});

// The caret stands before z when Enter splits the text into bxy and z. What was typed until then
// is a step of its own, so the first undo gives bxyz and only the second b.
test('a step back finds the text as it was before the change of the tree', async () => {
  await open();
  await write('b');
  await userEvent.keyboard('xyz{ArrowLeft}{Enter}');
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'bxy', 'z', 'c']);
  outline.undo();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'bxyz', 'c']);
  outline.undo();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'b', 'c']);
  expect(outline.canUndo()).toBe(false);
  outline.redo();
  outline.redo();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'bxy', 'z', 'c']);
  // What React draws after that doesn't write an old text over the new one.
  await expect.poll(() => document.querySelector('#outline__textarea')).toBeTruthy();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'bxy', 'z', 'c']);
});

test.each([
  [
    'two bold rows that were joined',
    ['<strong>ab</strong>', '<strong>cd</strong>'],
    '{Home}{Backspace}{End}',
  ],
  ['a line with a break', ['ab<br>cd'], '{End}'],
])('%s: what is written there is undone and done again by keys', async (_, texts, keys) => {
  const rows = texts.map((text, i) => node(`r${i}`, [], { html: `<p>${text}</p>` }));
  await open(node('1', rows) as MindMapRoot);
  await write(rows.at(-1)!.id);
  await userEvent.keyboard(keys);
  const written = () => outline.getData().children![0].html!.replace(/<[^>]*>/g, '');
  await userEvent.keyboard('xy');
  expect(written()).toBe('abcdxy');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(written()).toBe('abcd');
  // The exclamation mark shows that the caret is back behind the text that redo restores.
  await userEvent.keyboard('{Control>}y{/Control}!');
  expect(written()).toBe('abcdxy!');
});

test('a node is dragged below another, never into itself', async () => {
  await open();
  const point = (id: string) => document.getElementById(id)!.querySelector('.outline__drag-point')!;
  const text = (id: string) => document.getElementById(id)!.querySelector('.outline__row')!;
  const drawn = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  const drag = async (id: string, to: string, buttons = 1) => {
    // Rows have their true heights only once they were in sight.
    await drawn();
    // The point lies 40 pixels into the target's row and 2 above its lower edge, which drops the
    // node below it as a child: c over a1 gives a1 the child c.
    const { left, bottom } = text(to).getBoundingClientRect();
    const at = { clientX: left + 40, clientY: bottom - 2, bubbles: true, isPrimary: true, buttons };
    point(id).dispatchEvent(new PointerEvent('pointerdown', at));
    window.dispatchEvent(new PointerEvent('pointermove', at));
    await drawn();
    window.dispatchEvent(new PointerEvent('pointerup', at));
  };
  await drag('c', 'a1');
  expect(shown()).toEqual(['1', ['a', ['a1', 'c'], 'a2'], 'b']);
  await drag('a', 'a1');
  // The release has gone elsewhere.
  await drag('b', 'a1', 0);
  expect(shown()).toEqual(['1', ['a', ['a1', 'c'], 'a2'], 'b']);
});

test('folded nodes stay in the tree, and open for what is put into them', async () => {
  await open();
  const item = document.querySelector('#a > .outline__item')!;
  await userEvent.click(item.querySelector('.outline__folding-icon')!);
  await expect.poll(() => document.getElementById('a1')).toBeNull();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'b', 'c']);
  // Folding has taken away the rows of a1 and a2 but not the nodes. Tab now puts b below a, which
  // has to unfold, or the text being written would go out of sight.
  await write('b');
  await userEvent.keyboard('{Tab}');
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2', 'b'], 'c']);
  await expect.poll(() => document.getElementById('a1')).toBeTruthy();
});

test('markup of the tree runs nothing', async () => {
  const html =
    '<p>safe<img src="x:" onerror="window.hacked = 1"><a href="javascript:window.hacked=1">b</a></p>';
  await open(node('1', [node('a', [], { html })]) as MindMapRoot);
  const text = document.querySelector('#a .outline__node-content')!;
  // The shown row may hold no image or link address at all; the editor, looked at after the click,
  // is checked for error handlers and script addresses.
  expect(text.querySelector('img, [href], [onerror]')).toBeNull();
  await write('a');
  expect(document.querySelector('#a [onerror], #a [href^="javascript"]')).toBeNull();
  expect(window).not.toHaveProperty('hacked');
});

test('the host changes what is being written', async () => {
  await open();
  await write('b');
  outline.execCommand('editfinished');
  expect(events.at(-1)).toEqual([
    'richTextStatus',
    expect.objectContaining({ isFinished: true, type: 'paragraph' }),
  ]);
  expect(outline.getData().children![1].html).toContain('line-through');
  outline.execCommand('editfinished');
  expect(outline.getData().children![1].html).not.toContain('line-through');

  // The markers separate three pieces, the first of them empty. The last joins the text of b, one
  // becomes a node after it, and the angle brackets have to arrive as characters, not as markup.
  outline.execCommand('paste', { plain: '[_MORVELIN_MUTI_TEXT_]one[_MORVELIN_MUTI_TEXT_]<two>' });
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'b<two>', 'one', 'c']);

  // Writing has moved on to the node one, so the list's two items go below that node, and the mark
  // typed afterwards still lands in its text.
  outline.execCommand(
    'batchUpdateNodes',
    JSON.stringify({ nodeString: '<ol><li>x</li><li>y</li></ol>', type: 'toolbar' }),
  );
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'b<two>', ['one', 'x', 'y'], 'c']);
  await userEvent.keyboard('!');
  expect(shown(), 'written on').toEqual(['1', ['a', 'a1', 'a2'], 'b<two>', ['one!', 'x', 'y'], 'c']);
});

test('a press below the last row writes on in it', async () => {
  await open();
  await write('a');
  const area = document.querySelector('.outline__tree')!;
  const below =
    document.getElementById('c')!.getBoundingClientRect().bottom - area.getBoundingClientRect().top;
  await userEvent.click(area, { position: { x: 200, y: below + 30 } });
  await userEvent.keyboard('!');
  await expect.poll(shown).toEqual(['1', ['a', 'a1', 'a2'], 'b', 'c!']);
});

test('the host deletes all but the central topic', async () => {
  await open();
  await write('1');
  outline.deleteNode();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'b', 'c']);
  await write('a');
  outline.execCommand('deletenode');
  expect(shown()).toEqual(['1', 'b', 'c']);
  expect(events.at(-1)).toEqual(['toolbarStatus', { hidden: true }]);
});

test('on a phone, the app has its tools again once the icons are closed', async () => {
  await open(tree(), { platform: 'ios' });
  await write('b');
  outline.execCommand('opennodeiconselector', 'true');
  expect(events.at(-1)).toEqual(['toolbarStatus', { hidden: true }]);
  await userEvent.click(document.querySelector('.outline__nodeIcon_container header button')!);
  expect(events.at(-1)).toMatchObject(['toolbarStatus', { hidden: false, canDeleteNode: true }]);
});

test('words that are found are marked until the search ends; the outline is read-only meanwhile', async () => {
  await open();
  outline.execCommand('find', '["a"]');
  await expect.poll(() => document.querySelectorAll('.highlight').length, { timeout: 3000 }).toBe(3);
  await userEvent.click(document.querySelector('#b .outline__text')!);
  await expect.poll(() => document.querySelectorAll('.highlight').length).toBe(0);
  await write('b');
});

test('a search that still waits gives way to whoever begins to write', async () => {
  await open();
  // However busy the machine is, the click comes in time.
  const find = () => outline.execCommand('find', '["a"]');
  // The listener captures at the document and so starts the search within the very click that
  // opens the editor, ahead of the row's own handlers.
  document.addEventListener('click', find, { capture: true, once: true });
  await write('b');
  // Set later, and longer, than what the search waits for.
  await new Promise(resolve => setTimeout(resolve, 700));
  await userEvent.keyboard('x');
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'bx', 'c']);
});

test('a link comes from the host, is shown and opened, and goes again', async () => {
  await open();
  await write('b');
  outline.handleNodeLinkChange('b', '{"type":"link","url":"https://example.org","title":""}');
  await expect.poll(() => document.querySelector('#b .outline__link')).toBeTruthy();
  await userEvent.hover(document.querySelector('#b .outline__link')!);
  await expect
    .poll(() => document.querySelector('.outline__link-text')?.textContent)
    .toBe('https://example.org');
  // A double click presses the button twice, but the host is to be told once.
  await userEvent.dblClick(document.querySelector('#b .outline__link button')!);
  const relatedUrl = { type: 'link', url: 'https://example.org', title: '' };
  const opened = events.filter(([name]) => name === 'linkClicked');
  expect(opened).toEqual([['linkClicked', { data: { id: 'b', relatedUrl } }]]);
  expect(outline.getNodeLink('b')).toBe(JSON.stringify(relatedUrl));
  outline.unlink('b');
  expect(outline.getNodeLink('b')).toBeNull();
});

test('on a phone a link comes a turn later, but is in a save, a step back and the end of that turn', async () => {
  const link = { type: 'link', url: 'https://example.org', title: '' } as const;
  const last = () => outline.getData().children!.at(-1)!;
  await open(tree(), { platform: 'ios' });
  // On a phone the change waits a turn. Reading the tree carries it out, and so does a step back
  // before it goes back: the second undo here first sets the link and then removes it, and redo
  // can bring it back.
  outline.handleNodeLinkChange('c', link);
  expect(last().relatedUrl).toMatchObject(link);
  outline.undo();
  outline.handleNodeLinkChange('c', link);
  outline.undo();
  expect(last().relatedUrl).toBeUndefined();
  outline.redo();
  expect(last().relatedUrl).toMatchObject(link);
  // Nobody asks for the tree after this change; the end of the note carries it out, and the
  // subscriber saves the tree that results.
  outline.handleNodeLinkChange('c', { ...link, url: 'https://later.example' });
  let saved = '';
  outline.subscribe('updated', () => {
    saved = JSON.stringify(outline.getData());
  });
  noteLives.end();
  expect(saved).toContain('https://later.example');
});

test('a new document opens with its central topic being written', async () => {
  await open({ ...tree(), initCreated: '1' });
  // An id that begins with a digit has to be escaped in a selector. The child selector keeps to
  // the topic's own row.
  await expect.poll(() => document.querySelector('#\\31 > .outline__item #outline__textarea')).toBeTruthy();
  expect(events).toContainEqual(['nodeClicked', { id: '1' }]);
  await userEvent.keyboard('!');
  await write('b');
  expect(outline.getData().name).toBe('1!');
  await expect.poll(() => 'initCreated' in outline.getData()).toBe(false);
});

test('who was writing when the note was locked doesn’t go on in another one', async () => {
  await open();
  await write('1');
  noteLives.current.access.setByHost(false);
  // The root has the same id in both trees; the outline takes this for another map because the
  // name differs and no earlier steps are carried over. It then forgets who was interrupted, so
  // unlocking opens no editor.
  outline.update(node('1', [node('d')], { name: 'other' }) as MindMapRoot);
  noteLives.current.access.setByHost(true);
  expect(document.getElementById('outline__textarea')).toBeNull();
});

test('a note gets the whole tree, without what is folded being said', async () => {
  await open(
    node('1', [node('a', [], { isFolded: true, _children: [node('b')], size: [1, 2] })]) as MindMapRoot,
  );
  const { vqml } = outline.queryCommandValue('mindmapmodule') as { vqml: string };
  const markup = decodeURIComponent(vqml);
  expect(markup).toContain('"_children":[{"id":"b"');
  expect(markup).not.toMatch(/isFolded|size/);
  // Leaving fields out of the note's markup must not touch the outline's own tree, in which a
  // stays folded.
  expect(outline.getData().children![0].isFolded).toBe(true);
});

test('a tree that nobody has changed stays the very same text', async () => {
  await open();
  const opened = JSON.stringify(outline.getData());
  await write('b');
  expect(JSON.stringify(outline.getData())).toBe(opened);
  // On opening, a node that doesn't say whether it is folded gets isFolded false as its last
  // field; without that, the text equals the source down to the order of fields.
  expect(opened.replaceAll(',"isFolded":false', '')).toBe(JSON.stringify(tree()));
});

test('the host hears of a text while it is still written', async () => {
  await open();
  await write('b');
  // Emptied here, so that the awaited event can only come from the typing, with no key or click
  // that leaves the text.
  events = [];
  await userEvent.keyboard('xyz');
  await expect.poll(() => events.map(([name]) => name), { timeout: 3000 }).toContain('updated');
  expect(outline.getData().children![1]).toMatchObject({
    name: 'bxyz',
    html: expect.stringContaining('bxyz'),
  });
});

test('an outline that has left the page leaves nothing to the next one', async () => {
  await open();
  await write('b');
  await userEvent.keyboard('x');
  outline.cleanup();
  // Cleaning up empties the shared store and unmounts the rows; else the next outline could find
  // the typed x, or a step to undo.
  expect(outline.getData()).toEqual({});
  expect(document.getElementById('tree__container')!.childElementCount).toBe(0);
  await open();
  expect(shown()).toEqual(['1', ['a', 'a1', 'a2'], 'b', 'c']);
  expect(outline.canUndo()).toBe(false);
});
