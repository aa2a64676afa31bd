/*
 * Opens a map or an outline in a test and hands it over once its names can be read on the page.
 * The steps depend on their order: the container stands first, then the note's life begins, then
 * the core is made, whose callback lets the life stand and settles the promise.
 */
import { expect, vi } from 'vitest';
import type { EditorCore, EditorDelegator } from '../EditorDelegator';
import type { MindMapConfigs } from '../MindMapConfigs';
import type { MindMapNode, MindMapRoot } from '../tree/treeRecord';
import { beginNote } from './beginNote';

/**
 * A function, so that each call gets a tree of its own and no test sees the changes of another.
 */
const tree = (): MindMapRoot => ({
  id: '1',
  name: 'root',
  children: [
    { id: 'a', name: 'a', icons: ['star1'], relatedUrl: { type: 'link', url: 'https://a.test/' } },
    { id: 'b', name: 'b', remark: { htmlContent: '<p>r</p>' }, children: [{ id: 'b1', name: 'b1' }] },
  ],
});

const shownNames = ({ name = '', children }: MindMapNode): string[] => [
  name,
  ...(children ?? []).flatMap(shownNames),
];

/** For tests: a map or an outline as the page opens it, with a little of everything where no tree is given. */
export async function openCore(Core: EditorCore, data = tree(), platform = 'mac'): Promise<EditorDelegator> {
  document.body.innerHTML = '<div id="tree__container"></div>';
  const life = beginNote();
  const core = await new Promise<EditorDelegator>(resolve => {
    // This reads a constant that is set only when the constructor has returned, so the callback
    // has to come later than that.
    const callback = () => {
      life.stand();
      resolve(made);
    };
    const configs = { data, locale: 'en', theme: 'light', platform, aiConfig: {}, callback };
    const made: EditorDelegator = new Core(configs as unknown as MindMapConfigs);
  });
  // Tried again until it holds, as names may be drawn after the callback.
  await vi.waitFor(() => {
    for (const name of shownNames(data)) expect(document.body.textContent).toContain(name);
  });
  return core;
}

/** What a command would need to change something. */
export const commandValues: Record<string, unknown> = {
  paste: { plain: 'x', plaintext: 'x' },
  editnodemark: '{"format":"bold","richTextEditorType":1}',
  editnodeblock: '{"format":"h1","value":"h1"}',
  batchUpdateNodes: '{"nodeString":"<ul><li>x</li></ul>","type":"toolbar"}',
  navigateto: 'b',
  opennodeiconselector: 'true',
  find: '[]',
};
