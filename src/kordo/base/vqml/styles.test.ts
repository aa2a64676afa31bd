/*
 * Pins how style texts are split, read and changed as strings, including stored names that hold a
 * lone quote or bracket.
 */
import { expect, test } from 'vitest';
import { getStyleProperty, parseStyleText, removeStyleProperty, setStyleProperty } from './styles';

// In "it's (one" the apostrophe opens no quote, but the bracket never closes, so the value ends at
// the ";" before "color:".
test.each([
  ['COLOR : red !important; width: 1px', 'color', 'red'],
  ['border: order 1px', 'order', null],
  ['background-color:blue', 'backgroundColor', 'blue'],
  ['background:url(data:image/png;base64,AA==);color:red', 'background', 'url(data:image/png;base64,AA==)'],
  ['--vq-headInfos:[{"text":"a;b"}]; color:red', '--vq-headInfos', '[{"text":"a;b"}]'],
  ["--vq-name:it's (one; color:red", 'color', 'red'],
  ['', 'color', null],
])('%s: %s is %s', (style, name, value) => {
  expect(getStyleProperty(style, name)).toBe(value);
});

test('removing a declaration leaves the others and one separator', () => {
  expect(removeStyleProperty('a:1;b:2;c:3', 'b')).toBe('a:1;c:3');
  expect(removeStyleProperty('b:0; b:2; c:3', 'b')).toBe('c:3');
  expect(setStyleProperty('margin:0', 'textAlign', 'right')).toBe('margin:0;text-align:right;');
  // A null value returns the rest untrimmed, so the space behind the removed declaration stays.
  expect(setStyleProperty('color:red; margin:0', 'color', null)).toBe(' margin:0');
});

test('later declarations overwrite earlier ones', () => {
  expect(parseStyleText('a: 1; junk; b:x:y ; a:2')).toEqual({ a: '2', b: 'x:y' });
});
