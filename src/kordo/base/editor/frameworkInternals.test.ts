import { Decoration } from 'prosemirror-view';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { strictMatch } from '../document/placementChecks';
import { block, openNote, p, schema } from '../testing/noteView';
import {
  classOfDecoration,
  drawAnew,
  drawnBy,
  finishPress,
  isShiftHeld,
  metaOf,
  parseFromClipboard,
  takeInDelayedText,
  takeInTypedText,
  unobserved,
} from './frameworkInternals';

test('the view still has what the editor reaches for', async () => {
  const view = openNote([], [p('a'), block('bookmark', { href: 'http://a.test/' })]);
  await userEvent.keyboard('{Shift>}');
  expect(isShiftHeld(view)).toBe(true);
  await userEvent.keyboard('{/Shift}');
  expect(view).toHaveProperty('input.lastIOSEnter');

  const card = view.dom.lastElementChild!;
  expect(drawnBy(card)).toMatchObject({ posBefore: 3, node: view.state.doc.lastChild });
  const { left, top } = card.getBoundingClientRect();
  card.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
  expect([finishPress(view), finishPress(view)]).toEqual([3, null]);

  unobserved(view, () => view.dom.firstElementChild!.setAttribute('title', 'kept'));
  await Promise.resolve();
  expect(view.dom.firstElementChild!.getAttribute('title')).toBe('kept');

  view.dom.firstElementChild!.append('b');
  takeInDelayedText(view);
  expect(view.state.doc.textContent).toBe('a');
  takeInTypedText(view);
  expect(view.state.doc.textContent).toBe('ab');

  const text = view.dom.firstElementChild!.firstChild;
  drawAnew(view);
  view.updateState(view.state);
  expect(view.dom.textContent).toContain('ab');
  expect(view.dom.contains(text)).toBe(false);

  expect(metaOf(view.state.tr.setMeta('a', 1))).toEqual({ a: 1 });
  expect(classOfDecoration(Decoration.inline(0, 1, { class: 'a' }))).toBe('a');
  expect(parseFromClipboard(view, '', '<p>b</p>', false, view.state.doc.resolve(0))?.content.size).toBe(3);
});

test('the schema still takes identifiers and strict wrappers', () => {
  const { h, td, table } = schema.nodes;
  expect(h.create().attrs.blockId).not.toBe(h.create().attrs.blockId);
  expect(strictMatch(td).matchType(h)).toBeNull();
  expect(strictMatch(table).findWrapping(h)).toBeNull();
});
