/*
 * Checks that records survive encoding and decoding, and that other values give null.
 */
import { expect, test } from 'vitest';
import { markerSummaryCodec } from './markerSummaryCodec';

test.each(['12', '第十二页', 'é', '📖'])('a page number of %s comes back whole', pageNum => {
  const record = { bookFragment: { guid: 'g', pageNum } };
  expect(markerSummaryCodec.decode(markerSummaryCodec.encode(record))).toEqual(record);
});

test('what stands in the attribute for other reasons is no marker', () => {
  // `true` is valid base64, so it gets past `atob` and fails in `JSON.parse`.
  expect([
    markerSummaryCodec.decode('true'),
    markerSummaryCodec.decode(null),
    markerSummaryCodec.encode(null),
  ]).toEqual([null, null, null]);
});
