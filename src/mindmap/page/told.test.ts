/** After each command the host knows whether there is something to save. */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import { describeTree } from '../base/testing/describeTree';
import { commandValues } from '../base/testing/openCore';
import { ofDrawing } from '../base/tree/nodeRecords';
import type { MindMapRoot } from '../base/tree/treeRecord';
import { generateVqmlWithData } from '../base/tree/treeStorage';
import { cores } from './cores';
import { MindMapPage } from './MindMapPage';
import { pageCommands } from './pageCommands';
import { standingHost } from './testing/standingHost';

const told = standingHost();

const tree = {
  id: '1',
  name: 'root',
  children: [
    { id: 'a', name: 'a', children: [{ id: 'a1', name: 'a1' }] },
    {
      ...{ id: 'b', name: 'b', icons: ['star1'], remark: { htmlContent: '<p>r</p>' } },
      ...{ relatedUrl: { type: 'link', url: 'https://b.test/' }, children: [{ id: 'b1', name: 'b1' }] },
    },
    { id: 'c', name: 'c' },
  ],
} as MindMapRoot;

/** The host has these trees and pictures already. */
const ofHost = ['content', 'rte.content', 'setResourcesBaseUrlList'];
/**
 * Differs from the tree that is opened: "b" is the one child left and is now called "new".
 */
const content = generateVqmlWithData({ ...tree, children: [{ id: 'b', name: 'new' }] });
const values: Record<string, unknown> = {
  ...commandValues,
  content: { content },
  'rte.content': { content },
  createlink: { type: 'link', url: 'https://x.test/' },
  resources: [{ hash: 'h', url: 'data:,', width: 20, height: 20 }],
  darkmode: 'true',
  setResourcesBaseUrlList: [{ hash: 'h', baseUrl: 'b' }],
};

const passing: string[] = [
  ...ofDrawing,
  ...['id', 'parent', 'name', 'children', '_children', 'treeTheme', 'pathType', 'display', 'mode'],
];

async function open(outlineModeEnabled: boolean, page = new MindMapPage(cores)): Promise<MindMapPage> {
  document.body.innerHTML = '<div id="tree__container"></div>';
  // Emptied before the setup, or the "contentLoaded" of the note before would end the wait below
  // at once.
  told.length = 0;
  const rte = { vqml: generateVqmlWithData(tree), locale: 'en', platform: 'mac' };
  page.setup({ outlineModeEnabled, rte } as never);
  await vi.waitFor(() => expect(told).toContain('contentLoaded'));
  if (outlineModeEnabled) await userEvent.click(document.querySelector('[id="b"] .outline__node-content')!);
  else page.execCommand('navigateto', 'b');
  page.editNodeId = 'b';
  return page;
}

test.each([false, true])(
  'what a command changes is told and is to be saved, and nothing else; in the outline: %s',
  { timeout: 300_000 },
  async isOutline => {
    let page = await open(isOutline);
    const own = Object.keys(page.editorDelegator!.commands.execs);
    const wrong: string[] = [];
    let changes = 0;
    // A name that both the editor and the page know is tried once.
    for (const name of new Set([...own, ...Object.keys(pageCommands)])) {
      page.cleanup();
      page = await open(isOutline);
      const now = () => describeTree(page.getTree()!, passing);
      const before = now();
      // This answer is dropped; the one that counts is asked for after the command.
      page.queryCommandState('rte.changes');
      told.length = 0;
      page.execCommand(name, values[name]);
      const isTold = () => told.includes('contentChanged');
      // Gives commands that finish later the time to change the tree before it is compared.
      await new Promise(resolve => setTimeout(resolve, 50));
      // What the host sent is nothing to save: "content" does put "new" into the tree, yet it
      // counts as unchanged here, and "rte.changes" must then be false.
      const isChanged = !ofHost.includes(name) && now() !== before;
      // Telling may come later than the change, so it is waited for, up to ten seconds. A message
      // without a change is noted in `wrong` instead, so that one run lists all such commands.
      if (isChanged) await vi.waitFor(() => expect(isTold(), name).toBe(true), 10_000);
      else if (isTold() && !ofHost.includes(name)) wrong.push(`${name} is told`);
      if (page.queryCommandState('rte.changes') !== isChanged) wrong.push(`${name}: ${now()}`);
      changes += Number(isChanged);
    }
    page.cleanup();
    expect(wrong).toEqual([]);
    // Without this the test would also pass if no command did anything, for example because none
    // found its node.
    expect(changes).toBeGreaterThan(10);
  },
);

test.each([false, true])(
  'a note that is opened after one with pictures has nothing to tell; in the outline: %s',
  async isOutline => {
    const page = new MindMapPage(cores);
    // Left on the page before any note is opened, as an earlier note with pictures would leave it.
    page.resourceBaseUrlList = [{ hash: 'h', baseUrl: 'b' }];
    await open(isOutline, page);
    page.cleanup();
    // open() empties the list before the setup, so whatever opening or cleaning up tells would
    // show here.
    expect(told).not.toContain('contentChanged');
  },
);
