import { expect, test, vi } from 'vitest';
import '../common/ui/tokens.css';
import type { EditorCore, EditorDelegator } from './base/EditorDelegator';
import type { MindMapConfigs } from './base/MindMapConfigs';
import { noteLives } from './base/noteLives';
import { beginNote } from './base/testing/beginNote';
import type { MindMapRoot } from './base/tree/treeRecord';
import { MindMap } from './core/MindMap';
import { Outline } from './outline/Outline';

const tree = (): MindMapRoot => ({
  id: '1',
  name: 'root',
  children: [
    { id: 'a', name: 'a', icons: ['star1'], relatedUrl: { type: 'link', url: 'https://a.test/' } },
    { id: 'b', name: 'b', remark: { htmlContent: '<p>r</p>' }, children: [{ id: 'b1', name: 'b1' }] },
  ],
});

async function open(Core: EditorCore): Promise<EditorDelegator> {
  document.body.innerHTML = '<div id="tree__container"></div>';
  const life = beginNote();
  const core = await new Promise<EditorDelegator>(resolve => {
    const callback = () => {
      life.stand();
      resolve(made);
    };
    const configs = { data: tree(), locale: 'en', theme: 'light', platform: 'mac', aiConfig: {}, callback };
    const made: EditorDelegator = new Core(configs as unknown as MindMapConfigs);
  });
  await vi.waitFor(() => expect(document.body.textContent).toContain('b1'));
  return core;
}

/** What a command would need to change something. */
const values: Record<string, unknown> = {
  paste: { plain: 'x', plaintext: 'x' },
  editnodemark: '{"format":"bold","richTextEditorType":1}',
  editnodeblock: '{"format":"h1","value":"h1"}',
  batchUpdateNodes: '{"nodeString":"<ul><li>x</li></ul>","type":"toolbar"}',
  navigateto: 'b',
  opennodeiconselector: 'true',
  find: '[]',
};
/** These are about the page, or about being read-only itself. */
const others = ['changereadonlystatus', 'switchmode', 'exportimage', 'receivepopupinfo'];

test.each([
  [
    'map',
    'a note that the host has made read-only',
    MindMap,
    () => noteLives.current.access.setByHost(false),
  ],
  ['map', 'a search', MindMap, () => noteLives.current.access.lock()],
  [
    'outline',
    'a note that the host has made read-only',
    Outline,
    () => noteLives.current.access.setByHost(false),
  ],
  ['outline', 'a search', Outline, () => noteLives.current.access.lock()],
] as [string, string, EditorCore, () => unknown][])(
  'no command changes the %s during %s',
  async (_, __, Core, lock) => {
    const core = await open(Core);
    core.execCommand('navigateto', 'b');
    lock();
    const before = JSON.stringify(core.getData());
    const updated = vi.fn();
    core.subscribe('updated', updated);
    const calls: Record<string, () => unknown> = {
      ...Object.fromEntries(
        Object.keys(core.commands.execs)
          .filter(name => !others.includes(name))
          .map(name => [name, () => core.execCommand(name, values[name])]),
      ),
      undo: () => core.undo(),
      redo: () => core.redo(),
      link: () => core.handleNodeLinkChange('b', { url: 'https://x.test/' }),
      unlink: () => core.unlink('a'),
      image: () => core.handleNodeImageChange('b', { hash: 'h' }),
      'delete image': () => core.handleNodeImageDelete('b'),
      delete: () => core.deleteNode(),
      'add a child': () => core.addCildNode?.(),
      'add a sibling': () => core.addSiblingNode?.(),
      enter: () => core.enterCallback?.(),
      edit: () => core.editNode?.(),
    };
    for (const [name, call] of Object.entries(calls)) {
      call();
      expect(JSON.stringify(core.getData()), name).toBe(before);
    }
    expect(document.querySelector('#node__textarea [contenteditable="true"], #outline__textarea')).toBeNull();
    noteLives.end();
    expect(updated).not.toHaveBeenCalled();
    core.cleanup();
  },
);
