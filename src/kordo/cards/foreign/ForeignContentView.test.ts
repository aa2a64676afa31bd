/*
 * Opens notes that hold a block of foreign markup and checks what its panel shows. One test looks
 * for scripts, handlers and fixed places in the drawn markup; the other calls the node view's
 * `update` by hand with search decorations.
 */
import { expect, test } from 'vitest';
import { block, openNote, p, shape } from '../../base/testing/noteView';
import { cardsFeature } from '../cardsFeature';

const open = (vqml: string) => openNote([cardsFeature], [p('before'), block('foreigncontent', { vqml })]);
const panelOf = (view: ReturnType<typeof open>) =>
  view.dom.querySelector<HTMLElement>('foreign-content .inner') as HTMLElement;

test('foreign markup shows without anything that runs or leaves its place', async () => {
  const panel = panelOf(
    open(
      '<div style="position: fixed !important; top: 0">A <b>bold</b> page<img src="x:" onerror="hacked = true">' +
        '<script>hacked = true</script><a href="javascript:hacked = true">link</a></div>',
    ),
  );
  expect(panel.textContent).toContain('A bold page');
  expect(panel.innerHTML).not.toMatch(/script|onerror|fixed/);
  // The script, the picture's handler and this link would each set `hacked`, so one check at the
  // end covers all three.
  panel.querySelector('a')?.click();
  // The picture has failed: a handler of its own would have run.
  await expect(panel.querySelector('img')?.decode()).rejects.toThrow();
  expect((window as { hacked?: boolean }).hacked).toBeUndefined();
});

test('search hits are marked across formats, and unmarked again', () => {
  const view = open('<p>one t<b>wo</b> three</p>');
  const node = view.state.doc.child(1);
  // ProseMirror keeps the node view in its view description, which lets the test hand over
  // decorations without a search plugin.
  const block = (view.dom.querySelector('foreign-content') as any).pmViewDesc.spec;
  block.update(node, [{ spec: { term: 'two' } }]);
  // The hit lies in two text nodes, so it gets two wrappers.
  expect([...panelOf(view).querySelectorAll('accentuate')].map(hit => hit.textContent)).toEqual(['t', 'wo']);
  block.update(node, []);
  expect(panelOf(view).innerHTML).toBe('<p>one t<b>wo</b> three</p>');
  expect(shape(view)).toContain('foreigncontent');
});
