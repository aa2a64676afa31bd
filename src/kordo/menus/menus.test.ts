/*
 * Runs the actions of the block menu on small documents, then the plugin behind the bar of
 * formats. Deleting and converting go through `actions`, which looks a block up by its position,
 * and are judged by the outline that remains. The last test drives the plugin with fake timers and
 * reads the store.
 */
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, onTestFinished, test, vi } from 'vitest';
import { pluginKeys } from '../base/editor/pluginKeys';
import { markerSummaryCodec } from '../base/schema/markerSummaryCodec';
import { hideSelectMenu } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { make, openEditor, p, shape } from '../base/testing/testEditor';
import { blockActions } from './convertMenu/blockActions';
import { blockTypeOf } from './convertMenu/blockTypeOf';
import { selectMenuPlugin } from './selectMenu/selectMenuPlugin';

/** As it comes from a book. */
const passage = (guid: string) =>
  (['bookFragment', 'userExperience'] as const).map(kind =>
    p(`${kind} ${guid}`, { summary: markerSummaryCodec.encode({ [kind]: { guid } }) }),
  );
/**
 * What remains once passage 1 is gone: both paragraphs of passage 2 stay, although they are of the
 * same kinds.
 */
const rest = 'p(y) p(bookFragment 2) p(userExperience 2) p(z)';

/**
 * An item with one letter is 5 long, so in `list` the items stand at 1, 6 and 11, and 6 is 'b'.
 */
const li = (text: string) => make('li', [p(text)]);
const list = () => openEditor(make('ul', [li('a'), li('b'), li('c')]), p('z'));

function actions(view: EditorView, pos: number) {
  const node = view.state.doc.nodeAt(pos);
  if (!node) throw new Error('no block there');
  return blockActions(view, node, blockTypeOf(node), pos);
}

// Position 3 follows 'p(y)' and is just the first paragraph of passage 1, yet its thoughts must go
// too. An only item takes its list along, and an only block leaves an empty paragraph.
test.each([
  ['an item', list(), 6, 'ul(li(p(a)) li(p(c))) p(z)'],
  ['the only item', openEditor(make('ul', [li('a')]), p('z')), 1, 'p(z)'],
  ['the only block', openEditor(p('z')), 0, 'p()'],
  [
    'a passage with the thoughts on it',
    openEditor(p('y'), ...passage('1'), ...passage('2'), p('z')),
    3,
    rest,
  ],
  ['a paragraph of a quote', openEditor(make('blockquote', [p('y'), p('z')])), 1, 'blockquote(p(z))'],
])('%s is deleted by its menu', (_what, view, pos, left) => {
  actions(view, pos).del();
  expect(shape(view)).toBe(left);
});

test.each([
  ['h2', 'ul(li(p(a))) h(b) ul(li(p(c))) p(z)'],
  ['callout', 'ul(li(p(a))) callout(p(b)) ul(li(p(c))) p(z)'],
])('an item turned into %s leaves its list', (target, expected) => {
  const view = list();
  actions(view, 6).convert(target);
  expect(shape(view)).toBe(expected);
});

test('the bar of formats stays away from a form that took its place, whatever others write above', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const isShown = () => editorStore.getState().selectMenu.show;
  const view = openEditor(p('above'), p('word'));
  view.updateState(view.state.reconfigure({ plugins: [selectMenuPlugin()] }));
  const write = () => {
    // Each write pushes the selected word one further, from 8–12 to 9–13, so the plugin does see a
    // changed selection.
    view.dispatch(view.state.tr.insertText('x', 1).setMeta(pluginKeys.ySync, {}));
    vi.runAllTimers();
  };
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 8, 12)));
  write();
  expect(isShown()).toBe(true);
  dispatchToStore(hideSelectMenu());
  write();
  expect(isShown()).toBe(false);
});
