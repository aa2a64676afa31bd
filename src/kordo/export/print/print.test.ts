/*
 * Runs the print command on a small note in a test editor and compares its folds and its table's
 * attribute, written out as text by shape, before, during and after print mode.
 */
import { expect, it } from 'vitest';
import { make, openEditor, p, run, shape } from '../../base/testing/testEditor';
import { printModeCommand } from './printModeCommand';

it('prints all of the note, and folds again what was folded before', () => {
  const h = (text: string, opened: number, blockId: string) => make('h', text, { opened, blockId });
  const table = make('table', make('tr', make('td', p('c'))));
  const view = openEditor(h('a', 0, 'a'), p('x'), h('b', 1, 'b'), table, make('callout', [p('y')]));
  const print = (value: unknown) => run(view, printModeCommand, 'printmode', value);
  const now = () => shape(view, 'opened', 'printMode');
  const before = now();
  print('true');
  // The second call finds nothing folded any more, so the command has to keep the id that the
  // first one noted; otherwise block a would stay open at the end.
  print(true);
  expect(now()).toBe('h opened=1(a) p(x) h opened=1(b) table printMode=true(tr(td(p(c)))) callout(p(y))');
  expect(document.body.classList.contains('printMode')).toBe(true);
  print(false);
  expect(now()).toBe(before);
  expect(document.body.classList.contains('printMode')).toBe(false);
  view.destroy();
});
