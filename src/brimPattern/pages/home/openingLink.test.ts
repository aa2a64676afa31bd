/*
 * Checks where a page's address leads: each case reads a search text with `openingLinkOf`, feeds
 * the link to a fresh rule and looks at what was posted to a stubbed host object.
 */
import { expect, test, vi } from 'vitest';
import { openingLinkOf, openingLinkRule } from './openingLink';

const series = [
  {
    seriesId: 7,
    name: 'Seven',
    type: 1,
    order: 0,
    subseriesInfo: [{ seriesId: 71, name: '', order: 0, templates: [] }],
  },
  {
    seriesId: 8,
    name: 'Eight',
    type: 1,
    order: 1,
    subseriesInfo: [
      {
        seriesId: 81,
        name: '',
        order: 0,
        templates: [{ templateId: 5, title: 'Five', templateType: 'NOTE' as const, order: 0 }],
      },
    ],
  },
];

// Template 5 wins over series 7 although it belongs to series 8, and subseries 81 leads to its
// parent 8. A 'my-templates' tab outranks a template, whereas 'team-templates' lets the series
// open.
test.each([
  ['templateId=5&seriesId=7', { hash: '#/preview', templateId: 5 }],
  ['subseriesId=81', { hash: '#/subseries', currentSelectedSeriesId: 8 }],
  ['seriesId=7', { hash: '#/subseries', title: 'Seven' }],
  ['templateId=6&seriesId=7', undefined],
  ['tab=my-templates&templateId=5', undefined],
  ['tab=team-templates&seriesId=7', { hash: '#/subseries' }],
  ['', undefined],
])('a page opened with “%s” leads to %o', (search, expected) => {
  const sent: object[] = [];
  vi.stubGlobal('brimPattern', {
    postNotification: (_: string, info: string) => sent.push(JSON.parse(info)),
  });
  const follow = openingLinkRule();
  const link = openingLinkOf({ search, hash: '' }, {});
  // The empty list must not use up the link, though it counts as synced, and the repeated list
  // must not open anything twice.
  for (const list of [[], series, series]) follow(list, link, true, () => {});
  expect(sent).toHaveLength(expected ? 1 : 0);
  if (expected) expect(sent[0]).toMatchObject(expected);
  vi.unstubAllGlobals();
});
