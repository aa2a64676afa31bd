/*
 * Drives a real outline in the browser with keys and pastes, then compares the tree that getData()
 * returns. Each test calls write() first, which builds the same small tree and opens one node for
 * typing; the outline it makes is shared through a variable and cleaned up after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../../common/ui/tokens.css';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { addToSelectedGroup } from '../store/actions';
import { appStore } from '../store/appStore';
import { StandaloneOutline } from './StandaloneOutline';

let outline: StandaloneOutline;

/**
 * A leaf becomes its name, a node with children a list that starts with its own name: ['ab', 'cd']
 * is ab with the child cd.
 */
const names = ({ name, children }: MindMapNode): any =>
  children?.length ? [name, ...children.map(names)] : name;
/**
 * The id doubles as the name, so write() can find a node's element by the text it shows.
 */
const node = (id: string, children: MindMapNode[] = []): MindMapNode => ({ id, name: id, children });

/**
 * The key sequences count on the caret being at the end of the text after the click: one ArrowLeft
 * in 'ef' then puts it between e and f.
 */
async function write(id: string) {
  document.body.innerHTML = '<div id="tree__container"></div>';
  const data = node('1', [node('ab', [node('cd')]), node('ef'), node('gh')]) as MindMapRoot;
  outline = new StandaloneOutline({ data });
  await expect.poll(() => document.getElementById(id)).toBeTruthy();
  await userEvent.click(document.getElementById(id)!.querySelector('.outline__node-content')!);
  await expect.poll(() => document.getElementById('outline__textarea')).toBeTruthy();
}

afterEach(() => outline.cleanup());

test.each([
  ['at the start of a text comes before it', 'ef', '{Home}{Enter}x', ['1', ['ab', 'cd'], 'x', 'ef', 'gh']],
  ['inside a text splits it', 'ef', '{ArrowLeft}{Enter}', ['1', ['ab', 'cd'], 'e', 'f', 'gh']],
  [
    'at the end of a node with children opens a child',
    'ab',
    '{Enter}x',
    ['1', ['ab', 'x', 'cd'], 'ef', 'gh'],
  ],
  [
    'inside a node with children takes them along',
    'ab',
    '{ArrowLeft}{Enter}',
    ['1', 'a', ['b', 'cd'], 'ef', 'gh'],
  ],
  [
    'at the start of the root moves its text down',
    '1',
    '{Home}{Enter}x',
    ['x', '1', ['ab', 'cd'], 'ef', 'gh'],
  ],
])('Enter %s', async (_, id, keys, expected) => {
  await write(id);
  await userEvent.keyboard(keys);
  // One undo for each Enter and each typed x: '{Home}{Enter}x' takes two, and the tree must then
  // be as it began.
  expect(names(outline.getData())).toEqual(expected);
  // The letter, and all that Enter did.
  for (const _step of keys.match(/x|\{Enter\}/g)!) outline.undo();
  expect(names(outline.getData())).toEqual(['1', ['ab', 'cd'], 'ef', 'gh']);
});

test('Backspace deletes an empty node and goes on at the start of the next; it joins no texts', async () => {
  await write('ef');
  // At the start of a text that still has letters, Backspace changes nothing.
  await userEvent.keyboard('{Home}{Backspace}');
  expect(names(outline.getData())).toEqual(['1', ['ab', 'cd'], 'ef', 'gh']);
  // Two presses empty 'ef', the third deletes the node; the x then lands before 'gh'.
  await userEvent.keyboard('{End}{Backspace}{Backspace}{Backspace}');
  await userEvent.keyboard('x');
  expect(names(outline.getData())).toEqual(['1', ['ab', 'cd'], 'xgh']);
});

test.each(['{Backspace}', '{Delete}'])(
  'a node that has lost its text keeps its children at any further %s',
  async key => {
    await write('ab');
    // Two presses empty 'ab'; the two further ones must leave the node, so that x is written into
    // it with cd still below.
    await userEvent.keyboard('{End}{Backspace}{Backspace}');
    await userEvent.keyboard(key.repeat(2));
    await userEvent.keyboard('x');
    expect(names(outline.getData())).toEqual(['1', ['x', 'cd'], 'ef', 'gh']);
  },
);

test('lists are pasted as nodes, and selected nodes copied as lists', async () => {
  await write('gh');
  // The inner list follows its item instead of lying inside it, and still becomes that item's
  // children. Names stay HTML, hence the &amp; in the result.
  outline.handlePaste('<ul><li>x</li><ul><li>y &amp; z</li></ul><li>w</li></ul>');
  expect(names(outline.getData())).toEqual(['1', ['ab', 'cd'], 'ef', ['gh', ['x', 'y &amp; z'], 'w']]);
  // What is no list joins the open node's text, with the line break turned into a space.
  outline.handlePaste('<p>!<br>?</p>');
  expect(outline.getData().children![2].name).toBe('gh! ?');
  appStore.dispatch(addToSelectedGroup('gh'));
  expect(JSON.parse(outline.handleCopy()!).html).toContain('<li>x</li><ul><li>y &amp; z</li></ul><li>w</li>');
});
