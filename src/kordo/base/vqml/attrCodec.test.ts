/*
 * Checks how node attributes are read from an element and written back, both as stored markup and
 * as view attributes. Small attribute tables stand in for a schema's specs. Their flags decide
 * whether a value travels as a `--vq-` declaration, a plain attribute or a data attribute.
 */
import { expect, test } from 'vitest';
import { attrsFromMarkup, attrsToDom, attrsToMarkup, typedValue } from './attrCodec';

function element(html: string): HTMLElement {
  return new DOMParser().parseFromString(html, 'text/html').body.firstElementChild as HTMLElement;
}

const style = { default: null, vqml: true };
/**
 * Stored as a style declaration in markup, but as a data attribute in the view.
 */
const styleBorne = { default: null, vqml: true, vqStyleAttr: true, dataAttr: true };

test('the old prefix is read, and replaced on the element', () => {
  const div = element('<div style="-vq-codeblock:true; color:red">');
  expect(attrsFromMarkup(div, { style, codeblock: { ...styleBorne, type: 'boolean' } })).toEqual({
    codeblock: true,
    style: 'color:red;',
  });
  expect(div.getAttribute('style')).toMatch(/^--vq-codeblock/);
});

test.each([
  ['1', 'boolean', true],
  ['0', 'boolean', false],
  ['yes', 'boolean', null],
  ['12px', 'number', 12],
  ['', 'object', null],
  ['{"a":1}', 'object', { a: 1 }],
  ['{broken', 'object', '{broken'],
] as const)('%s as %s', (text, type, value) => {
  expect(typedValue(text, type)).toEqual(value);
});

// `color1` has a declaration and an attribute, so "a" wins over "b". `bgColorId` has only its data
// attribute. "auto" is kept as a string, but as a number it parses to NaN and the name is left
// out.
test('the style goes before the attribute, the attribute before the data attribute', () => {
  const table = { color1: styleBorne, bgColorId: styleBorne, size: style };
  const div = element('<div color1="b" data-bg-color-id="c" size="auto" style="--vq-color1: a">');
  expect(attrsFromMarkup(div, table)).toEqual({ color1: 'a', bgColorId: 'c', size: 'auto' });
  expect(attrsFromMarkup(div, { size: { type: 'number' } })).toEqual({});
});

test('an object is one declaration in markup, one data attribute in the view', () => {
  const table = { typeInfo: { ...styleBorne, type: 'object' as const } };
  const attrs = { typeInfo: { type: 'a;b' } };
  expect(attrsToMarkup(attrs, table)).toEqual({ style: '--vq-typeInfo:{"type":"a;b"};' });
  expect(attrsToDom(attrs, table)).toEqual({ 'data-type-info': '{"type":"a;b"}' });
});

test.each([
  "it's (a) file; really.png",
  'a; b: c',
  'open ( and "',
  ' spaces ',
  'C:\\00003b',
  '中文；名字',
  'a\nb',
])('free text survives in a style: %s', text => {
  // `after` is written behind the free text: a value that ended its declaration early would damage
  // or lose it.
  const table = { style, name: styleBorne, after: styleBorne };
  const attrs = { style: 'color:red;', name: text, after: 'x' };
  const div = document.implementation.createHTMLDocument('').createElement('div');
  div.setAttribute('style', attrsToMarkup(attrs, table).style);
  expect(attrsFromMarkup(div, table)).toEqual(attrs);
});
