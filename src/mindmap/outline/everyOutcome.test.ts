/**
 * What each key and command makes of each place in the outline's texts, as it stands in `everyOutcome.txt`. Where a
 * change is meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import { COPY_MUTI_NODE_TEXT, COPY_PLACEHOLDER } from '../../common/text/mindMapMarks';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteLives } from '../base/noteLives';
import { beginNote } from '../base/testing/beginNote';
import { describeTree } from '../base/testing/describeTree';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { Outline } from './Outline';
import { appStore } from './store/appStore';

/**
 * The id doubles as the name and the text unless more overrides them, as it does for the bold b in
 * ab.
 */
const node = (id: string, children: MindMapNode[] = [], more: Partial<MindMapNode> = {}): MindMapNode => ({
  id,
  name: id,
  html: `<p>${id}</p>`,
  children,
  ...more,
});

/**
 * Built anew at each call, so no run sees what another has changed. The folded ij holds its child
 * in _children and has an empty children list.
 */
const tree = () =>
  node('root', [
    node(
      'ab',
      [node('cd', [], { icons: ['star1'] }), node('ef', [], { remark: { htmlContent: '<p>s</p>' } })],
      {
        html: '<p>a<strong>b</strong></p>',
        relatedUrl: { type: 'link', url: 'https://a.test/' },
      },
    ),
    node('gh', [], {
      remark: { htmlContent: '<p>r</p>' },
      relatedImage: { hash: 'h', width: 20, height: 20 },
    }),
    node('', [], { html: '<p></p>' }),
    node('ij', [], { isFolded: true, _children: [node('kl')], direction: 'left' }),
  ]) as MindMapRoot;

const passing = [
  'id',
  'parent',
  'name',
  'children',
  '_children',
  'size',
  'wrappedText',
  'isFolded',
  'display',
];

async function open(): Promise<Outline> {
  // A new body drops whatever the run before has left in the page.
  document.body.innerHTML = '<div id="tree__container"></div>';
  const callback = beginNote().stand;
  const data = tree();
  // The ids are set only after the tree is built: the central topic still reads root, and the
  // empty node gets an id it can be found by while its text stays empty.
  data.id = '1';
  data.children![2].id = 'empty';
  const outline = new Outline({ data, locale: 'en', platform: 'mac', callback } as MindMapConfigs);
  // The rows may come into the page after the constructor has returned, and the test clicks on
  // them next.
  await expect.poll(() => document.getElementById('gh')).toBeTruthy();
  return outline;
}

/**
 * The keys are pressed after a click has opened the text, and start from Home or End where the
 * click's own caret place would matter. In ab, Home and one ArrowRight put the caret between the
 * plain a and the bold b.
 */
const places: [name: string, id: string, keys: string][] = [
  ['the central topic', '1', '{End}'],
  ['the start of a text', 'ab', '{Home}'],
  ['within a text', 'ab', '{Home}{ArrowRight}'],
  ['the end of a text', 'ab', '{End}'],
  ['the start of a first child', 'cd', '{Home}'],
  ['a first child', 'cd', '{Home}{ArrowRight}'],
  ['the start of a last child', 'ef', '{Home}'],
  ['a selected letter', 'gh', '{Home}{Shift>}{ArrowRight}{/Shift}'],
  ['a whole text', 'gh', '{Control>}a{/Control}'],
  ['an empty text', 'empty', ''],
  ['the start of a folded node', 'ij', '{Home}'],
];

/**
 * A command gets its own name as the first argument, then the value.
 */
const byHost = (name: string, value?: unknown) => (outline: Outline) =>
  outline.commands.execs[name](name, value as never);
const byKeys = (keys: string) => () => userEvent.keyboard(keys);
/**
 * These are tried at every place, since their outcome depends on where the caret stands.
 */
const actions: Record<string, (outline: Outline) => unknown> = {
  Enter: byKeys('{Enter}'),
  'Shift Enter': byKeys('{Shift>}{Enter}{/Shift}'),
  Backspace: byKeys('{Backspace}'),
  Delete: byKeys('{Delete}'),
  Tab: byKeys('{Tab}'),
  'Shift Tab': byKeys('{Shift>}{Tab}{/Shift}'),
  delete: byHost('deletenode'),
  'paste lines': byHost('paste', { plain: 'x\ny' }),
};

/** What treats all places within a text alike is tried at a few. */
const ofCommands = /within|^a first|whole/;
/**
 * These are tried at three places only: within a text, a first child and a whole text. The
 * pattern's ^ keeps out the start of a first child.
 */
const commands: typeof actions = {
  'a letter': byKeys('x'),
  cut: byHost('cut'),
  'paste a copy': byHost('paste', { html: `${COPY_PLACEHOLDER}<p>x<strong>y</strong></p>`, plain: 'xy' }),
  'paste nodes': byHost('paste', { plain: ['x', 'y', 'z'].join(COPY_MUTI_NODE_TEXT) }),
  bold: byHost('editnodemark', { format: 'bold' }),
  heading: byHost('editnodeblock', '{"format":"h1"}'),
  done: byHost('editfinished'),
  'an answer': byHost(
    'batchUpdateNodes',
    '{"nodeString":"<ul><li>x<ul><li>y</li></ul></li><li>z</li></ul>","type":"toolbar"}',
  ),
  'delete icons': byHost('deletenodeicon'),
  link: outline => outline.handleNodeLinkChange('', { type: 'link', url: 'https://x.test/' }),
  unlink: outline => outline.unlink(),
  image: outline => outline.handleNodeImageChange('', { hash: 'k', width: 30, height: 30 }),
  'delete image': outline => outline.handleNodeImageDelete(appStore.getState().editNodeId),
};

test('every outcome is as recorded, and taken back and done again', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  const faults: string[] = [];
  for (const [place, id, keys] of places) {
    lines.push('', place);
    const tried = ofCommands.test(place) ? { ...actions, ...commands } : actions;
    for (const [name, run] of Object.entries(tried)) {
      // Each action gets a fresh outline, so its outcome and its history are its own.
      const outline = await open();
      const now = () => describeTree(outline.getData() as MindMapRoot, passing);
      // Two lines are there only before the first action at the first place, so the untouched tree
      // is recorded once, at the top.
      if (lines.length === 2) lines.push(`  ${now()}`);
      const text = document.getElementById(id)!.querySelector('.outline__node-content')!;
      await userEvent.click(text);
      // Keys pressed before the text is open would miss it.
      await expect.poll(() => document.getElementById(id)?.querySelector('#outline__textarea')).toBeTruthy();
      if (keys) await userEvent.keyboard(keys);
      // Taken after the caret is placed, so that only the action itself can make a difference.
      const before = now();
      await run(outline);
      const after = now();
      // An action that changes nothing leaves no line in the record, and its undo isn't tried.
      if (after !== before) {
        lines.push(`  ${name}: ${after}`);
        // Undone to the very end, however many steps the action took: the tree must then be as it
        // was before. Redoing all of them must lead back to the outcome.
        while (outline.canUndo()) outline.undo();
        // Mismatches are gathered instead of thrown, so one run names them all.
        if (now() !== before) faults.push(`${place}, ${name}, undone:\n   ${now()}\n   ${before}`);
        while (outline.canRedo()) outline.redo();
        if (now() !== after) faults.push(`${place}, ${name}, redone:\n   ${now()}\n   ${after}`);
      }
      outline.cleanup();
      noteLives.end();
    }
  }
  // This comes first: while undo or redo fails, the record is neither compared nor written.
  expect(faults).toEqual([]);
  // Trimming takes off the blank line that stands before the first place.
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyOutcome.txt');
});
