/*
 * Checks how times are shown and how stored marks are read back.
 */
import { expect, test } from 'vitest';
import { decodeMarks, encodeMarks, markTime } from './audioMarks';
import { formatAudioTime } from './formatAudioTime';

// 59.5 is rounded to 60 before it is split.
test.each([
  [0, '0:00:00'],
  [59.5, '0:01:00'],
  [3725, '1:02:05'],
  [null, '0:00:00'],
])('%s seconds read %s', (seconds, text) => {
  expect(formatAudioTime(seconds)).toBe(text);
});

test('marks come back by time, and those of one moment as one', () => {
  const marks = [
    { time: 30, text: 'later' },
    { time: 10, text: '章节' },
    { time: 30, text: 'also' },
  ];
  expect(decodeMarks(encodeMarks(marks))).toEqual([
    { time: 10, text: '章节' },
    { time: 30, text: 'later_also' },
  ]);
  expect(markTime(12.3456)).toBe(12.35);
});

// These fail at different steps: decoding, parsing, filtering an object that is no list, and the
// check for a string.
test.each(['%', 'no marks', '{"time":1}', null])('%s holds no marks', stored => {
  expect(decodeMarks(stored)).toEqual([]);
});
