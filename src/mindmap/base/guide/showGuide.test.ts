/*
 * Checks showGuide through its returned boolean, the card in the document and the events
 * dispatched to the host. The helper open supplies options under which the AI tip shows, and each
 * case overrides what it is about.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { PopupData, VERSION } from './guideData';
import { type GuideOptions, showGuide } from './showGuide';

// showGuide adds no card while a .popup is in the document, so a card left over would spoil the
// next test.
afterEach(() => document.body.replaceChildren());

function open(options: Partial<GuideOptions> = {}) {
  const dispatch = vi.fn();
  const answer = showGuide({
    value: undefined,
    tips: PopupData.mindmapData,
    initial: { randomStatus: {}, directivityStatus: { ai: true } },
    platform: 'mac',
    dispatch,
    targetOf: () => document.body,
    ...options,
  });
  return { answer, dispatch, card: document.querySelector<HTMLElement>('.popup') };
}

test('a tip is shown until it is dismissed, which the host is told', async () => {
  // Both calls of open share this object: dismissing sets its ai to false, which is why the second
  // call shows nothing.
  const initial = { randomStatus: {}, directivityStatus: { ai: true } };
  const { card, dispatch } = open({ initial });
  expect(card?.textContent).toContain('澜屿 AI 现已开启体验');
  card!.querySelector('button')!.click();
  // The host is told from a setTimeout, after the click has returned.
  await vi.waitFor(() =>
    expect(dispatch).toHaveBeenLastCalledWith('updatePopupStatus', {
      [VERSION]: { randomStatus: {}, directivityStatus: { ai: false } },
    }),
  );
  expect(open({ initial }).card).toBeNull();
});

// The columns are the name, the options, the returned value and whether a card appears. True
// doesn't mean that a card was shown: a phone gets true and none.
test.each<[string, Partial<GuideOptions>, boolean, boolean]>([
  [
    'a tip seen before',
    { value: `{"${VERSION}":{"randomStatus":{},"directivityStatus":{"ai":false}}}` },
    true,
    false,
  ],
  [
    'a status of an earlier version',
    { value: '{"version1":{"directivityStatus":{"ai":false}}}' },
    true,
    true,
  ],
  ['text that is no JSON', { value: 'x' }, false, false],
  ['a phone', { platform: 'android' }, true, false],
  ['a control that is missing', { targetOf: () => null }, false, false],
])('%s', (_, options, answer, isShown) => {
  const opened = open(options);
  expect([opened.answer, Boolean(opened.card)]).toEqual([answer, isShown]);
});
