/**
 * What becomes of the tree when the host answers late: the node that asked is gone or hidden, another is being written,
 * or another note is open. As it stands in `everyLateAnswer.txt`. Where a change is meant, `-u` writes the record anew:
 * its difference shows what else it has changed.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import { describeTree } from '../base/testing/describeTree';
import { ofDrawing } from '../base/tree/nodeRecords';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { generateVqmlWithData, readTreeOfNote } from '../base/tree/treeStorage';
import { cores } from './cores';
import { MindMapPage } from './MindMapPage';
import { standingHost } from './testing/standingHost';

/**
 * One list for the whole run, so it is emptied in place before each wait for an event.
 */
const told = standingHost();

/**
 * Named by its id, so that a recorded tree shows which node went where.
 */
const node = (id: string, ...children: MindMapNode[]): MindMapNode => ({ id, name: id, children });
const noteOf = (root: MindMapNode) => generateVqmlWithData(root as MindMapRoot);
const tree = () => ({ ...node('1', node('a', node('b'), node('c')), node('d')), name: 'root' });

interface Core {
  dispatch(event: string, node: string): void;
}

/**
 * `open`, `exec`, `ask` and `saved` all reach the page through this variable, so each case sets it
 * before it calls them.
 */
let page: MindMapPage;
async function open(outlineModeEnabled: boolean, root: MindMapNode): Promise<void> {
  // Without this, the 'contentLoaded' of an earlier load would end the wait below at once. That
  // matters where a second note is opened on the same page.
  told.length = 0;
  const rte = { vqml: noteOf(root), locale: 'en', platform: 'mac' };
  expect(page.setup({ outlineModeEnabled, rte } as never)).toBe(1);
  await expect.poll(() => told).toContain('contentLoaded');
}
const exec = (name: string, value?: unknown) => page.execCommand(name as never, value as never);
/**
 * The outline selects by a real click on the row, the map by a command. The row is looked up in
 * both cases but used only in the outline.
 */
const select = async (id: string, isOutline: boolean) => {
  const row = document.querySelector(`[id="${id}"] .outline__node-content`);
  if (isOutline) await userEvent.click(row!);
  else exec('navigateto', id);
};
/**
 * A fixed wait, since an answer that changes nothing gives no event to wait for.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 20));

const passing: string[] = [
  ...ofDrawing,
  ...['id', 'parent', 'name', 'children', '_children', 'treeTheme', 'pathType', 'display', 'html', 'mode'],
];
/**
 * Reads the tree back from the content that the page hands out, so what is compared has gone
 * through storage and isn't the view's own state.
 */
const saved = () => {
  const { value } = JSON.parse(page.queryCommandValue('content') as string);
  return describeTree(readTreeOfNote(value) as MindMapRoot, passing);
};

const picture = { hash: 'h', url: 'data:,', width: 20, height: 10 };
/**
 * What a node asks of the host, and the command with which the host answers. The answer names no
 * node: the page has to know for which one it is.
 */
const requests: Record<string, [event: string, answer: () => unknown]> = {
  'a link': [
    'editRelatedUrl',
    () => exec('createlink', { type: 'link', url: 'https://l.test/', title: 'L' }),
  ],
  'a picture': ['insertImage', () => exec('resources', [picture])],
};

/**
 * Names the asking node outright, so 'b' can ask without being selected.
 */
const ask = (event: string, id: string) => (page.editorDelegator as unknown as Core).dispatch(event, id);

/**
 * The keys are written into the record in this order, so renaming or moving one changes the
 * snapshot.
 */
const meanwhile: Record<string, (isOutline: boolean, event: string) => unknown> = {
  nothing() {},
  'another node asks': (_, event) => ask(event, 'd'),
  'another node is selected': isOutline => select('d', isOutline),
  'what is around the nodes is pressed': async isOutline => {
    await select('b', isOutline);
    await userEvent.click(document.querySelector('#tree__container')!, { position: { x: 5, y: 5 } });
  },
  'the node is deleted': async isOutline => {
    await select('b', isOutline);
    exec('deletenode');
  },
  'it is deleted and back': async isOutline => {
    await select('b', isOutline);
    exec('deletenode');
    // Lets the deletion settle first, so that the undo meets a finished change.
    await settle();
    exec('undo');
  },
  'all above it is folded': () => exec('togglechildren', { depth: 1, foldStatus: 'fold' }),
  'the note is read-only': () => exec('content.active', false),
  'the host has sent another tree': () =>
    exec('content', { content: noteOf(node('1', node('x', node('b')))) }),
  'the view changes': async isOutline => {
    told.length = 0;
    exec('switchmode', isOutline ? 'mindmap' : 'outline');
    await expect.poll(() => told).toContain('contentLoaded');
  },
  'another note is open': isOutline => open(isOutline, node('1', node('x', node('b')))),
};

// One run takes 2 requests through 11 cases, each on a newly opened page, hence the long timeout.
test.each([false, true])(
  'each late answer does as recorded, in the outline: %s',
  { timeout: 300_000 },
  async isOutline => {
    const lines: string[] = [];
    for (const [request, [event, answer]] of Object.entries(requests)) {
      lines.push('', request);
      for (const [what, change] of Object.entries(meanwhile)) {
        // A new container and a new page for each case, so that nothing drawn in one is found by
        // the selectors of the next.
        document.body.innerHTML = '<div id="tree__container"></div>';
        page = new MindMapPage(cores);
        await open(isOutline, tree());
        ask(event, 'b');
        await change(isOutline, event);
        await settle();
        // Taken once the change in between has settled, so a line shows what the answer alone has
        // done, and '-' where it has done nothing.
        const before = saved();
        answer();
        await settle();
        const after = saved();
        lines.push(`  ${what}: ${after === before ? '-' : after}`);
        page.cleanup();
      }
    }
    await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot(
      `everyLateAnswer.${isOutline ? 'outline' : 'map'}.txt`,
    );
  },
);
