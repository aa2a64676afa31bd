/*
 * Builds documents by hand with the editor's schema, writes each to markup, reads that markup back
 * and writes it once more. The first comparison is of the two documents, reduced by stored to what
 * a note is expected to keep; the second is of the two markup texts, which must agree character
 * for character. A separate test feeds in links whose addresses run and expects no link from
 * reading and no address from rendering. The small builders at the top share one schema, so that
 * cases can be written as nested calls.
 */
import { DOMSerializer, type Node } from 'prosemirror-model';
import { describe, expect, it } from 'vitest';
import { generateNoteDoc } from '../vqml/generateNoteDoc';
import { vqmlWriter } from '../vqml/vqmlWriter';
import { createSchema } from './createSchema';
import { markerSummaryCodec } from './markerSummaryCodec';
import type { AttrSpec, Attrs } from './specTypes';

const schema = createSchema();

/**
 * Puts back the note element that write takes off, so that the reader gets a whole note.
 */
const read = (markup: string) => generateNoteDoc(`<vq-note>${markup}</vq-note>`, schema);
/**
 * Two alternatives, hence the g flag: everything up to and including the opening tag of the note,
 * and the closing tag at the very end. What is left can go straight into read without nesting one
 * note in another. The dot matches no line break, so whatever precedes the opening tag has to
 * stand on one line.
 */
const write = (doc: Node) =>
  vqmlWriter.getVQML(doc.content, schema).replace(/^.*?<vq-note>|<\/vq-note>$/g, '');

type Content = Node | string | (Node | string)[];
/**
 * Arrays among the contents are flattened by one level and strings become text nodes. ProseMirror
 * refuses empty text, so an empty block is made by passing no content at all, as p() does.
 * Attributes that aren't given take their defaults.
 */
const node = (type: string, attrs?: Attrs | null, ...content: Content[]) =>
  schema.node(
    type,
    attrs,
    content.flat().map(part => (typeof part === 'string' ? schema.text(part) : part)),
  );
const p = (...content: Content[]) => node('p', null, ...content);
/**
 * The order in which a case lists the marks doesn't matter: ProseMirror sorts them by their rank
 * in the schema.
 */
const marked = (text: string, ...marks: [string, Attrs?][]) =>
  schema.text(
    text,
    marks.map(([type, attrs]) => schema.mark(type, attrs)),
  );
const doc = (...blocks: Node[]) => schema.node('doc', null, blocks);

/** What a note stores of a document: no identifiers made anew, nothing private to this client. */
function stored(of: Node): unknown {
  // Only values that differ from the default are kept, so a failing comparison shows what a case
  // is about and not every attribute of the type.
  const kept = Object.entries(of.attrs).filter(([name, value]) => {
    const spec: AttrSpec | undefined = of.type.spec.attrs?.[name];
    // A heading's blockId has to survive, as 'abc' does in the headings case. On other types it
    // may be replaced in reading, so the 'x' of the code block is left out on both sides.
    if (spec?.yPrivate || name === 'reference' || (name === 'blockId' && of.type.name !== 'h')) return false;
    // Compared as JSON because lists and records, such as the cols of a table, are equal here by
    // content and not by identity.
    return JSON.stringify(value) !== JSON.stringify(spec?.default);
  });
  // Both fields are overwritten on either side, so a difference in them can't fail the comparison.
  // Every other attribute of a mark counts, defaults included.
  const marks = of.marks.map(({ type, attrs }) => [type.name, { ...attrs, guid: null, textContent: '' }]);
  // A text node ends the recursion with its string; any other node gives the list of its children,
  // which is empty for a card.
  return [of.type.name, Object.fromEntries(kept), marks, of.text ?? of.children.map(stored)];
}

const summary = markerSummaryCodec.encode({ bookFragment: { guid: 'g', pageNum: 3 } });
const cell = (text: string, attrs?: Attrs) => node('td', attrs, p(text));

describe('a stored note', () => {
  // The first entry of a row names the test, the second holds its blocks. The blocks are built
  // while the tests are collected, so content that the schema refuses throws before any case runs.
  it.each<[string, Node[]]>([
    [
      'paragraphs',
      [
        node('p', { indent: 2, textAlign: 'center', textAlignLast: 'justify' }, 'a'),
        node('p', { tagName: 'p', paragraph: true, lineHeight: '1.5' }, 'b'),
        node('p', { backgroundColor: 'rgb(1, 2, 3)', color: 'red', summary }),
        node('p', { borderTop: '1px solid red', borderBottom: '2px dotted blue' }, 'c'),
      ],
    ],
    [
      'headings',
      [
        node('h', { level: 3, blockId: 'abc', otherProps: { note: '标题 é' }, textAlign: 'right' }, 'a'),
        node('h', { level: 1, color: 'red' }),
      ],
    ],
    [
      'quotes',
      [
        node('blockquote', null, p('a'), p()),
        ...['color123456', '红'].map(bgColorId => node('callout', { bgColorId }, p('a'))),
      ],
    ],
    ['rules', [node('hr'), node('sectionbreak'), node('hr', { width: '50%' }), p()]],
    [
      'lists',
      [
        node(
          'ol',
          { start: '3', type: 'a' },
          node('li', { value: '7' }, p('a')),
          node('ul', null, node('li', { color: 'red' }, p('b'), p('c'))),
        ),
        node('todolist', null, node('li', { checked: true }, p('a')), node('li', { checked: false }, p())),
        p(node('todo', { checked: true }), 'b'),
      ],
    ],
    [
      'code',
      [node('codeblock', { blockId: 'x', codeblockLanguage: 'go' }, 'a  b\n    c <b>&amp;</b>\n\n\td\n')],
    ],
    [
      'tables',
      [
        node(
          'table',
          { cols: [{ width: 100 }, { width: 200 }], width: '300px', fitwindow: true, backgroundColor: 'red' },
          node('tr', null, cell('a', { colspan: 2, colwidth: [100, 200], backgroundColor: 'blue' })),
          node(
            'tr',
            null,
            cell('b', { colwidth: [100], textAlign: 'center' }),
            node('td', { colwidth: [200] }, node('ul', null, node('li', null, p('x')))),
          ),
        ),
        node(
          'smarttable',
          {
            cols: [{ width: 190 }, { width: 64 }],
            width: '254px',
            showCount: true,
            headInfos: [
              { style: {}, text: 'A; "b"', cellStyle: { height: 30 }, countType: 'sum' },
              { style: { color: '#fff' }, text: '列2', cellStyle: {}, countType: 'count' },
            ],
          },
          node(
            'tr',
            null,
            cell('12', {
              colwidth: [190],
              typeInfo: { type: 'number', data: { unit: '%' } },
              cellValue: 12,
              createTime: '1700000000000',
              updateMember: 'Ann; Lee',
            }),
            node(
              'td',
              { colwidth: [64], cellValue: '12' },
              p(node('capsuletext', { title: 'one; two', color: '#111', backgroundColor: '#eee' })),
            ),
          ),
        ),
      ],
    ],
    [
      'resources',
      [
        node('image', { type: 'image/png', mime: 'image/png', hash: 'a1', width: '100px' }),
        node('audio', { type: 'audio/mpeg', mime: 'audio/mpeg', hash: 'a2', marks: '%5B%7B%7D%5D' }),
        node('video', { type: 'video/mp4', mime: 'video/mp4', hash: 'a3', uploadstate: 'uploaded' }),
        node('file', { type: 'application/pdf', mime: 'application/pdf', hash: 'a4' }),
        node('img', { src: 'https://a.b/c.png', url: 'https://a.b/c.png', isDataUrl: false, width: '20' }),
      ],
    ],
    [
      'cards',
      [
        node('mathblock', { latex: 'YV8yXzI=' }),
        node('onlinevideo', { href: 'https://a.b/v?x=1&y=2' }),
        node('bookmark', {
          href: 'https://a.b/',
          title: 'T',
          description: 'D; e',
          icon: 'https://a.b/i',
          hash: 'h',
        }),
        node('wemeet', { name: 'N', meetingCode: '123', meetingLink: 'https://m.t/', guid: 'g' }),
        node('baidupan', {
          name: 'f (1).txt',
          size: '3 KB',
          path: 'https://p.b/s?a=b;c',
          icon: 'https%3A%2F%2Fi',
        }),
        node('baidumap', { mapType: 'dir', fromName: 'A', toName: 'B', baiduLink: 'https://m.b/' }),
        node('fallback', { originalyfrag: '{"nodeName":"new","attrs":{"a":1}}' }),
      ],
    ],
    [
      'inline blocks',
      [
        p(
          'a',
          node('crypt', { hint: 'h "q"', cipher: 'AES', length: '128', ciphertext: 'VkRDMA==' }),
          node('date', { timestamp: 1700000000000, type: 'datetime', task: 't1' }),
          node('membercapsule', { name: 'Ann Lee', avatar: 'https://a.b/x.png', uuid: 'u1' }),
        ),
      ],
    ],
    [
      'marks',
      [
        p(
          marked('a', ['bold'], ['italic'], ['underline'], ['strikethrough']),
          marked('b', ['fontsize', { value: 12, unit: 'pt' }], ['fontname', { fontname: 'Times' }]),
          marked('c', ['forecolor', { color: 'rgb(1, 2, 3)' }], ['highlight', { bgColor: '#fff199' }]),
          marked('d', ['link', { href: 'https://a.b/?x=1&y=2', rev: 'vq_rl_none' }], ['code']),
          marked('e', ['superscript']),
          marked('f', ['subscript'], ['fontweight', { fontweight: '600' }]),
          marked('g', ['q', { cite: 'https://a.b/' }]),
        ),
      ],
    ],
  ])('keeps %s', (_, blocks) => {
    const original = doc(...blocks);
    // Building a node checks only its own children; this goes through the whole tree and its
    // marks, so that a badly built case fails here and not as a fault of reading or writing.
    original.check();
    const markup = write(original);
    const again = read(markup);
    // The markup is passed as the message, so a failure shows the text that was read.
    expect(stored(again), markup).toEqual(stored(original));
    // Also catches what stored leaves out, such as a new identifier, wherever it reaches the
    // markup.
    expect(write(again)).toBe(markup);
  });
});

it('makes no link of an address that runs', () => {
  // The second address has a blank in front and a line break inside the scheme. Browsers drop both
  // when they resolve an address, so it would run just like the first.
  const doc = read('<div><a href="javascript:alert(1)">a</a><a href=" java\nscript:alert(1)">b</a></div>');
  // Without marks the two texts join into one; a link that survived would show up around its
  // letter.
  expect(doc.toString()).toBe('doc(p("ab"))');
  // Building a mark directly bypasses the reading rules, so this half tests the rendering alone.
  const link = schema.mark('link', { href: 'javascript:alert(1)' });
  const shown = DOMSerializer.fromSchema(schema).serializeNode(schema.text('c', [link])) as Element;
  // Null means that the attribute is absent; an empty address would fail.
  expect(shown.getAttribute('href')).toBeNull();
});
