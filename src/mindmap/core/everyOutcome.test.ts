/**
 * What each command makes of each kind of node, as it stands in `everyOutcome.txt`. Where a change is meant, `-u`
 * writes the record anew: its difference shows what else it has changed.
 */
import { expect, test, vi } from 'vitest';
import '../../common/ui/tokens.css';
import type { EditorCore } from '../base/EditorDelegator';
import { noteLives } from '../base/noteLives';
import { describeTree } from '../base/testing/describeTree';
import { openCore } from '../base/testing/openCore';
import { ofDrawing } from '../base/tree/nodeRecords';
import type { MindMapRoot } from '../base/tree/treeRecord';
import { MindMap } from './MindMap';
import { store } from './store';

/**
 * A function, so that each run gets its own tree: the actions change the records in place. The
 * nodes differ in what they carry: icon and link, formatted text, a remark over folded children, a
 * picture on the left side.
 */
const tree = (): MindMapRoot => ({
  id: '1',
  name: 'root',
  treeDirection: 'both',
  children: [
    {
      id: 'a',
      name: 'a',
      icons: ['star1'],
      relatedUrl: { type: 'link', url: 'https://a.test/' },
      children: [
        { id: 'a1', name: 'a1', html: '<p>a<strong>1</strong></p>' },
        { id: 'a2', name: 'a2' },
      ],
    },
    {
      id: 'b',
      name: 'b',
      remark: { htmlContent: '<p>r</p>' },
      isFolded: true,
      _children: [{ id: 'b1', name: 'b1' }],
    },
    { id: 'l', name: 'l', direction: 'left', relatedImage: { hash: 'h', width: 20, height: 20 } },
  ],
});

/** What is measured, and what is as usual. */
const passing: string[] = [
  ...ofDrawing,
  ...['id', 'parent', 'name', 'children', '_children', 'treeTheme', 'pathType', 'display'],
];

const open = async () => (await openCore(MindMap as unknown as EditorCore, tree())) as unknown as MindMap;

const copied = JSON.stringify({ id: 'x', name: 'x', children: [{ id: 'y', name: 'y', parent: 'x' }] });
/**
 * Each action runs on the node just navigated to; those that call a method by id get the same
 * node's id.
 */
const actions: Record<string, (core: MindMap, id: string) => unknown> = {
  'paste lines': core => core.execCommand('paste', { plain: 'x\ny', plaintext: 'x\ny' }),
  'paste a node': core => core.execCommand('paste', { html: copied, plain: 'x', plaintext: 'x' }),
  cut: core => core.execCommand('cut'),
  'cut and paste': core => {
    // The answer may be JSON text or an object already. It must be asked for before the deletion,
    // while the node is still selected.
    const answer = core.queryCommandValue('copy');
    const payload = typeof answer === 'string' ? JSON.parse(answer) : answer;
    core.deleteNode();
    core.execCommand('paste', { ...payload, plaintext: payload?.plain });
  },
  bold: core => {
    // Where no text is open, the command opens the node's text and formats it whole; cancelling
    // then ends the editing.
    core.execCommand('editnodemark', '{"format":"bold","richTextEditorType":1}');
    core.execCommand('cancelediting');
  },
  heading: core => {
    core.execCommand('editnodeblock', '{"format":"h1","value":"h1","richTextEditorType":1}');
    core.execCommand('cancelediting');
  },
  link: (core, id) => core.handleNodeLinkChange(id, { type: 'link', url: 'https://x.test/' }),
  unlink: (core, id) => core.unlink(id),
  image: (core, id) => core.handleNodeImageChange(id, { hash: 'k', width: 30, height: 30 }),
  'delete image': (core, id) => core.handleNodeImageDelete(id),
  delete: core => core.deleteNode(),
};
// These need no value, so they run under their own names.
for (const name of [
  ...['addchildnode', 'addsiblingnode', 'addparentnode', 'deletecurrentnode'],
  ...['deletenodeicon', 'deletenoderemark', 'deletenode'],
])
  actions[name] = core => core.execCommand(name);

// Six rounds of 18 actions make 108 runs, each with a core of its own, hence the limit of ten
// minutes.
test('every outcome is as recorded, and taken back and done again', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  const faults: string[] = [];
  const now = (core: MindMap) => describeTree(core.getData() as MindMapRoot, passing);
  const places = ['1', 'a', 'a1', 'b', 'l'].map(id => ({ id, isWritten: false }));
  // Node a comes twice, the second time with its text open.
  for (const { id, isWritten } of [...places, { id: 'a', isWritten: true }]) {
    for (const [name, run] of Object.entries(actions)) {
      const core = await open();
      core.execCommand('navigateto', id);
      if (isWritten) {
        core.execCommand('editnode');
        // The editor reaches the store only some time after the command, and an action run earlier
        // would meet a node without open text.
        await vi.waitFor(() => expect(store.getState().richTextEditor).toBeTruthy());
      }
      // Taken after the navigation and the opening, so that a difference can come only from the
      // action.
      const before = now(core);
      // This action is the first in the table, so the heading is written once for each round,
      // above its outcomes.
      if (name === 'paste lines')
        lines.push('', `${id}${isWritten ? ', its text selected,' : ''} in ${before}`);
      run(core, id);
      core.execCommand('cancelediting');
      // Lets callbacks that are already due run before the tree is read.
      await new Promise(resolve => setTimeout(resolve));
      const after = now(core);
      // An action that changes nothing leaves no line in the record.
      if (after !== before) {
        lines.push(`  ${name}: ${after}`);
        // One action may take several steps. The core is new, so undoing all of them must lead
        // back to `before`, and redoing all of them to `after`.
        while (core.canUndo()) core.undo();
        if (now(core) !== before) faults.push(`${id} ${name}, undone:\n   ${now(core)}\n   ${before}`);
        while (core.canRedo()) core.redo();
        if (now(core) !== after) faults.push(`${id} ${name}, redone:\n   ${now(core)}\n   ${after}`);
      }
      noteLives.end();
      core.cleanup();
    }
  }
  // Faults are gathered so that one run shows them all, and checked first: while there are any,
  // the record isn't compared or written.
  expect(faults).toEqual([]);
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyOutcome.txt');
});
