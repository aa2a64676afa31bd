/*
 * Checks how names and mime types become file types, which fonts a note is found to use, and how a
 * font is declared to the page. The font list is read from a small document built with the schema
 * below, while the last test works on the live `document` and needs one that has `fonts`.
 */
import { Schema } from 'prosemirror-model';
import { describe, expect, it } from 'vitest';
import { loadFont, ptToPx, pxToPt, usedFontIds } from '../looks/fonts';
import { fileTypeFromMime, fileTypeFromName, isImageFile, splitFileName } from './fileTypes';

const schema = new Schema({
  nodes: {
    doc: { content: 'block*' },
    p: { group: 'block', content: 'text*' },
    codeblock: { group: 'block', content: 'text*', attrs: { meta: { default: null } } },
    smarttable: { group: 'block', attrs: { headInfos: { default: [] } } },
    text: {},
  },
  marks: { fontname: { attrs: { fontname: {} } }, bold: {} },
});
const _p = (...texts: string[]) =>
  schema.node(
    'p',
    null,
    texts.map((text, i) => schema.text(text, i % 2 ? [schema.mark('bold')] : [])),
  );

describe('files and fonts', () => {
  // The last dot decides, so `archive.tar.gz` is looked up as `gz`. `.bashrc` has nothing before
  // its dot and counts as having no extension; `photo.jpg` gives null because the table behind
  // this function doesn't list `jpg`.
  it.each([
    ['Report.PDF', 'generic-pdf'],
    ['archive.tar.gz', 'generic-zip'],
    ['.bashrc', null],
    ['README', null],
    ['photo.jpg', null],
  ])('knows the type of %s', (name, type) => expect(fileTypeFromName(name)).toBe(type));

  it('splits names and reads mime types', () => {
    expect(splitFileName('archive.tar.gz')).toEqual({ name: 'archive.tar', ext: '.gz' });
    expect(splitFileName('plain')).toEqual({ name: 'plain', ext: '' });
    const types = ['IMAGE/SVG+XML', 'image/png', 'application/octet-stream', 'unknown'].map(fileTypeFromMime);
    expect(types).toEqual(['generic-svg', 'generic-image', null, 'generic-unknown']);
    expect([
      isImageFile('image/svg+xml'),
      isImageFile('', 'photo.jpg'),
      isImageFile('text/plain', 'a.png'),
    ]).toEqual([true, true, true]);
  });

  it('lists the custom fonts of a note', () => {
    const text = schema.text('x', [schema.mark('fontname', { fontname: "'MyFont', sans-serif" })]);
    const plain = schema.text('y', [schema.mark('fontname', { fontname: 'Courier New' })]);
    const table = schema.node('smarttable', { headInfos: [{ style: { fontFamily: 'Other' } }, {}] });
    const doc = schema.node('doc', null, [schema.node('p', null, [text, plain]), table]);
    expect(usedFontIds({ doc, schema })).toEqual(['MyFont', 'Other']);
  });

  it('declares a font once, and lets no name out of its quotes', () => {
    const faces = () => [...document.fonts].map(face => face.family);
    // Put unescaped into a style rule, the quote in this id would end the name, and what follows
    // would hide the body.
    const font = { fontGuid: 'a"; } body { display: none } "', fontUrl: 'data:font/woff2,' };
    loadFont(font);
    loadFont(font);
    expect(faces()).toHaveLength(1);
    expect(getComputedStyle(document.body).display).not.toBe('none');
    // 11 pt are 14.67 px, so the 15 shows that the result is rounded.
    expect([pxToPt(16), ptToPx(12), ptToPx(11)]).toEqual([12, 16, 15]);
  });
});
