/*
 * Runs the helpers that reach into the editing framework against a real view in a browser, so that
 * a moved or renamed internal fails here. The first test takes one view through keys, a press,
 * page changes and redrawing, each step building on the last; the others cover redrawing around a
 * line and the schema.
 */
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
  keepLineInPlace,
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
  // `forgetPendingEnter` only assigns this field, which would succeed silently under a name that
  // the framework no longer reads.
  expect(view).toHaveProperty('input.lastIOSEnter');

  const card = view.dom.lastElementChild!;
  expect(drawnBy(card)).toMatchObject({ posBefore: 3, node: view.state.doc.lastChild });
  const { left, top } = card.getBoundingClientRect();
  card.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
  expect(view).toHaveProperty('input.mouseDown.didMove', false);
  // The first paragraph takes positions 0 to 3, so the card stands at 3. Finishing ends the press,
  // and a second call finds none.
  expect([finishPress(view), finishPress(view)]).toEqual([3, null]);

  unobserved(view, () => view.dom.firstElementChild!.setAttribute('title', 'kept'));
  await Promise.resolve();
  expect(view.dom.firstElementChild!.getAttribute('title')).toBe('kept');

  view.dom.firstElementChild!.append('b');
  // Without a delayed flush pending this reads nothing, so b stays in the page alone until the
  // forced flush below.
  takeInDelayedText(view);
  expect(view.state.doc.textContent).toBe('a');
  takeInTypedText(view);
  expect(view.state.doc.textContent).toBe('ab');

  const text = view.dom.firstElementChild!.firstChild;
  // The state stays the same, so only the refusal to match makes the view replace the text node.
  drawAnew(view);
  view.updateState(view.state);
  expect(view.dom.textContent).toContain('ab');
  expect(view.dom.contains(text)).toBe(false);

  expect(metaOf(view.state.tr.setMeta('a', 1))).toEqual({ a: 1 });
  expect(classOfDecoration(Decoration.inline(0, 1, { class: 'a' }))).toBe('a');
  expect(parseFromClipboard(view, '', '<p>b</p>', false, view.state.doc.resolve(0))?.content.size).toBe(3);
});

test('a line stays in the page though new blocks and one from behind it come before it', () => {
  const view = openNote([], [p('a'), p('line'), p('behind')]);
  const line = view.dom.children[1];
  const { tr, doc } = view.state;
  tr.replaceWith(0, doc.content.size, [doc.child(0), doc.child(2), p('new'), p('line')]);
  // Position 4 is the start of the old line, and the end less 1 is inside the new one. The drawn
  // blocks from the line on refuse a, behind and new, which now come before it, so the line's
  // element is neither reused for another block nor removed to reach the old one of behind.
  keepLineInPlace(view, doc.resolve(4), tr.doc.resolve(tr.doc.content.size - 1), () => view.dispatch(tr));
  expect(Array.from(view.dom.children, ({ textContent }) => textContent)).toEqual([
    'a',
    'behind',
    'new',
    'line',
  ]);
  expect(view.dom.lastElementChild).toBe(line);
});

test('the schema still takes identifiers and strict wrappers', () => {
  const { h, td, table } = schema.nodes;
  expect(h.create().attrs.blockId).not.toBe(h.create().attrs.blockId);
  expect(strictMatch(td).matchType(h)).toBeNull();
  expect(strictMatch(table).findWrapping(h)).toBeNull();
});
