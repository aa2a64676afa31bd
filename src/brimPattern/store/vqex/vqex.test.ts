/*
 * Reads export files with `parseVqex`, writes them with `buildVqex`, and checks that a note
 * survives the way there and back. The helpers put together a small file whose content and
 * resources each test can replace. Most cases vary one thing that real exporters do differently,
 * such as escaping, line breaks in the data or missing parts.
 */
import { expect, test } from 'vitest';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { buildVqex } from './buildVqex';
import { parseVqex } from './parseVqex';

/**
 * The note has an XML declaration and a document type of its own, which may stand inside the file
 * only because it is carried as text.
 */
const body = `<?xml version="1.0"?>${vqmlDoctype}<vq-note><div>A &amp; B<br/><vq-todo checked="true"/>x</div><img alt="x"/></vq-note>`;
const file = (resources = '', content = `<![CDATA[${body}]]>`) =>
  `<?xml version="1.0"?><!DOCTYPE vq-export SYSTEM "x.dtd"><vq-export><note><title>Tom &amp; Ann</title><content>${content}</content><created>2020</created><note-attributes><source>web &lt;clip&gt;</source><content-class>own.class</content-class></note-attributes>${resources}</note></vq-export>`;
const picture = (data: string) =>
  `<resource><data encoding="base64">${data}</data><mime> image/png </mime><resource-attributes><file-name>a.png</file-name></resource-attributes></resource>`;

test('a note comes out of its export file', () => {
  const note = parseVqex(file());
  expect(note.title).toBe('Tom & Ann');
  expect(note.vqml).toBe(body);
  expect(note.metaData).toMatchObject({ sourceText: 'web <clip>', contentClass: 'own.class' });
  // Without a title the text is empty, but without content the markup is `undefined`, so a missing
  // note can be told from an empty one.
  expect(parseVqex('<vq-export><note><content-class>c</content-class></note></vq-export>')).toMatchObject({
    title: '',
    vqml: undefined,
    metaData: { contentClass: 'c' },
  });
});

test('a file is read though its exporter didn’t write for a strict reader', () => {
  // The title mixes an HTML entity, a bare "&", an unknown name, control characters raw and as a
  // reference, and references to "<" and to a letter outside ASCII. Only the control characters
  // vanish; the unknown name stays as text. In the note's CDATA section the raw control character
  // goes too, and the rest is untouched.
  const loose = file()
    .replace('Tom &amp; Ann', 'Tom&nbsp;& Ann\x0b &unknown; &#60;&#11;&#x4e2d;')
    .replace('<div>A', '<div>\x0bA');
  const note = parseVqex(loose);
  expect([note.title, note.vqml]).toEqual(['Tom\u00a0& Ann &unknown; <中', body]);
});

test('resources are known by their bytes, or by what the file says about them', () => {
  const elsewhere =
    '<resource><mime>image/png</mime><resource-attributes><file-name>x:abc:y:photo.png:z:2048</file-name><source-url>https://files/1?a=b</source-url></resource-attributes></resource>';
  // The first two pictures differ only by a line break in the base64 text, so both give the same
  // bytes, the same hash and one entry. The third has no data: its file name is split at the
  // colons into hash `abc`, name `photo.png` and size 2048, and the signature is added to its
  // address.
  const { resources } = parseVqex(file(picture('aGVs\r\nbG8=') + picture('aGVsbG8=') + elsewhere), 'S');
  expect(Object.keys(resources)).toEqual(['5d41402abc4b2a76b9719d911017c592', 'abc']);
  expect(resources['5d41402abc4b2a76b9719d911017c592']).toMatchObject({
    url: 'data:image/png;base64,aGVsbG8=',
    filename: 'a.png',
  });
  expect(resources.abc).toMatchObject({
    filename: 'photo.png',
    filesize: '2048',
    url: 'https://files/1?a=b&sig=S',
  });
  expect(() => parseVqex(file(picture('%%%')))).toThrow();
});

test.each([
  body,
  `${vqmlDoctype}<vq-note><!-- a remark --><div>x</div></vq-note>`,
  `${vqmlDoctype}<vq-note style="color:red"><div>a\u00a0b</div></vq-note>`,
  `${vqmlDoctype}<vq-note><p>x<div>in</div>y</p><title>own</title></vq-note>`,
  `${vqmlDoctype}<vq-note><div><![CDATA[a < b]]></div></vq-note>`,
])('a note is carried over unchanged: %s', markup => {
  // Here the markup stands escaped in the content, not in a CDATA section, which is the other form
  // that the parser takes.
  const note = parseVqex(
    file(
      picture('aGVsbG8='),
      markup.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;'),
    ),
  );
  // The parser puts the bytes into `url` and leaves `data` unset, but the writer needs `data`, so
  // it is filled in.
  const resources = Object.values(note.resources).map(resource => ({ ...resource, data: 'aGVsbG8=' }));
  // The case with a CDATA section of its own is written as two sections, split within "]]>", and
  // the parser joins them again.
  const again = parseVqex(buildVqex(note.title, note.vqml!, resources, note.metaData));
  expect(again).toMatchObject({ vqml: markup, title: 'Tom & Ann', resources: note.resources });
});

test('a note that lacks its document type line gets it', () => {
  const written = buildVqex('t', '<vq-note style="a">x</vq-note>', [], { sourceText: '' });
  // The line goes right before the root element, whose attributes stay as they are.
  expect(written).toContain(`<content><![CDATA[${vqmlDoctype}<vq-note style="a">x</vq-note>]]></content>`);
});

test('a resource that isn’t here can’t be written', () => {
  const resource = { hash: 'a', mime: 'image/png', url: '', metaexist: true, state: 'loaded' } as const;
  // The missing `data` makes the writer throw inside; it logs that and gives an empty text instead
  // of a file without the picture.
  expect(buildVqex('t', '<vq-note></vq-note>', [resource], { sourceText: '' })).toBe('');
});

test('what is no XML is no note', () => {
  // The unclosed `<br>` breaks the XML, so a login page fails loudly and isn't read as a note
  // without content.
  expect(() => parseVqex('<html><body>Please log in<br></body></html>')).toThrow();
});
