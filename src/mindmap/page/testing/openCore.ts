/*
 * Builds an editor core directly, without the page around it, on a small fixed tree, and hands it
 * over once its text is in the document. The values at the end are arguments for commands, listed
 * by command name.
 */
import { expect, vi } from 'vitest';
import type { EditorCore, EditorDelegator } from '../../base/EditorDelegator';
import type { MindMapConfigs } from '../../base/MindMapConfigs';
import { beginNote } from '../../base/testing/beginNote';
import type { MindMapRoot } from '../../base/tree/treeRecord';

/**
 * A function, so that no test gets a tree that another has changed.
 */
const tree = (): MindMapRoot => ({
  id: '1',
  name: 'root',
  children: [
    { id: 'a', name: 'a', icons: ['star1'], relatedUrl: { type: 'link', url: 'https://a.test/' } },
    { id: 'b', name: 'b', remark: { htmlContent: '<p>r</p>' }, children: [{ id: 'b1', name: 'b1' }] },
  ],
});

/** For tests: a map or an outline with a little of everything, as the page opens it. */
export async function openCore(Core: EditorCore): Promise<EditorDelegator> {
  document.body.innerHTML = '<div id="tree__container"></div>';
  const life = beginNote();
  const core = await new Promise<EditorDelegator>(resolve => {
    const callback = () => {
      life.stand();
      // `made` is declared below this callback, so the core must call back after its constructor
      // has returned; earlier, reading it would throw.
      resolve(made);
    };
    const configs = { data: tree(), locale: 'en', theme: 'light', platform: 'mac', aiConfig: {}, callback };
    const made: EditorDelegator = new Core(configs as unknown as MindMapConfigs);
  });
  // "b1" is the deepest node, so its text shows that the branches are drawn too.
  await vi.waitFor(() => expect(document.body.textContent).toContain('b1'));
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
