/*
 * Checks that events attached to a transaction reach the tracker in one batch when it is applied,
 * and that analyticsHelper picks the category by platform. Spies stand in for tracker and host.
 */
import { Schema } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { afterEach, expect, test, vi } from 'vitest';
import { EventCategory } from '../../../common/analytics/vocabulary';
import { platform } from '../config/platform';
import { HostNotifier } from '../host/hostNotifier';
import { addAnalyticsMeta, analyticsPlugin } from './analyticsPlugin';
import { analytics, analyticsHelper } from './analyticsTracker';

afterEach(() => {
  vi.restoreAllMocks();
  // The platform is shared by the tests, so the switch to android must not outlast the one that
  // makes it.
  platform.init('web');
});

test('events of a transaction count when it is applied', () => {
  const schema = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } });
  const state = EditorState.create({ schema, plugins: [analyticsPlugin()] });
  const tracked = vi.spyOn(analytics, 'trackMany').mockImplementation(() => {});
  const tr = addAnalyticsMeta(addAnalyticsMeta(state.tr, 'c', 'first', 'l'), 'c', 'second');
  expect(tracked).not.toHaveBeenCalled();
  // The new state is of no interest: applying runs the plugin's state field, which does the
  // tracking.
  state.apply(tr);
  expect(tracked.mock.calls).toEqual([
    [
      [
        { eventCategory: 'c', eventAction: 'first', eventLabel: 'l' },
        { eventCategory: 'c', eventAction: 'second', eventLabel: undefined },
      ],
    ],
  ]);
});

test('AI events are counted apart on phones', () => {
  const sent = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);
  // Sent before the switch and without a category, so it shows the default.
  analyticsHelper('l', 'a');
  platform.init('android');
  analyticsHelper('l', 'a', EventCategory.AI);
  expect(sent.mock.calls.map(([, info]) => (info as { category: string }).category)).toEqual([
    'brimleaf',
    'qz_ai_mobile',
  ]);
});
