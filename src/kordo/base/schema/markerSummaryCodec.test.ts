import { expect, test } from 'vitest';
import { decodeSummary, encodeSummary } from './markerSummaryCodec';

test.each(['12', '第十二页', 'é', '📖'])('a page number of %s comes back whole', pageNum => {
  const record = { bookFragment: { guid: 'g', pageNum } };
  expect(decodeSummary(encodeSummary(record))).toEqual(record);
});

test('what stands in the attribute for other reasons is no marker', () => {
  expect([decodeSummary('true'), decodeSummary(null), encodeSummary(null)]).toEqual([null, null, null]);
});
