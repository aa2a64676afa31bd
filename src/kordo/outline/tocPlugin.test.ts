/*
 * Checks that the current heading is kept as a place that moves along with edits.
 */
import { expect, test } from 'vitest';
import { pluginKeys } from '../base/editor/pluginKeys';
import { make, openEditor, p } from '../base/testing/testEditor';
import { tocPlugin } from './tocPlugin';

test('the outline goes on marking the heading that one is at when others write above', () => {
  const view = openEditor(p('above'), make('h', 'one'), make('h', 'two'), p('text|'));
  view.updateState(view.state.reconfigure({ plugins: [tocPlugin()] }));
  const current = () => {
    const { currentPosAt } = pluginKeys.tableContent.getState(view.state)!;
    return currentPosAt === null ? null : view.state.doc.nodeAt(currentPosAt)?.textContent;
  };
  // Opening builds the tree and takes the heading before the caret.
  view.dispatch(view.state.tr.setMeta(pluginKeys.tableContent, { type: 'folded', payload: false }));
  expect(current()).toBe('two');
  // Puts four characters in front of both headings without setting a selection, so only the
  // mapping can carry the position along.
  view.dispatch(view.state.tr.insertText('Far ', 1));
  expect(current()).toBe('two');
});
