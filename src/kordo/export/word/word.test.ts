/*
 * Exports small documents and checks the XML parts that come back, as text or as a parsed tree.
 * One test runs a note with many kinds of blocks through a list of format rules; the others each
 * pin down a construct, such as numbering, relationships, merged cells or picture sizes. Most of
 * them look only at the body, so what stands in styles or section settings can't satisfy or
 * disturb them. Before each test the configuration and the note's spacing are set anew, so that no
 * test depends on the one before.
 */
import type { Node } from 'prosemirror-model';
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { setNoteInformation } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { make, marked, p, schema } from '../../base/testing/testEditor';
import { testNote, testPicture } from '../../base/testing/testNote';
import { wordExport } from './wordExport';
import { wordDateRun } from './wordRuns';

beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  dispatchToStore(setNoteInformation({ paragraphSpacing: '', lineHeight: '' }));
});

const write = (...blocks: Node[]) => wordExport(make('doc', blocks));
/**
 * Gives what stands between the body's start and its section settings; if either is missing, the
 * match is null and the test fails here.
 */
const bodyOf = (...blocks: Node[]) =>
  /<w:body>(.*)<w:sectPr>/s.exec(write(...blocks).parts['word/document.xml'])![1];

function parse(text: string): Document {
  const document = new DOMParser().parseFromString(text, 'application/xml');
  // DOMParser doesn't throw on malformed XML but returns a document with a parsererror element, so
  // it has to be looked for. Comparing its text puts the parser's message into the failure.
  expect(document.querySelector('parsererror')?.textContent).toBeUndefined();
  return document;
}

/**
 * The format fixes the order of child elements within these properties, and a right element in the
 * wrong place makes a file invalid.
 */
const orders: { [name: string]: string } = {
  pPr: 'pStyle keepNext numPr pBdr shd spacing ind jc outlineLvl',
  rPr: 'rStyle rFonts b bCs i strike color sz szCs u shd vertAlign',
  tcPr: 'tcW gridSpan vMerge shd vAlign',
  pBdr: 'top left bottom right',
};

/** What word processors refuse a file for. */
function faultsOf(document: Document): string[] {
  const faults: string[] = [];
  for (const element of document.querySelectorAll('*')) {
    const children = [...element.children].map(({ localName }) => localName);
    const order = orders[element.localName]?.split(' ');
    const sorted = order?.filter(name => children.includes(name));
    // The children must equal the list cut down to those present: color before b is reported,
    // because the list gives b, color. A child that the list lacks, or one that stands there
    // twice, is reported as well, so a new property has to be added to the list.
    if (sorted && sorted.join() !== children.join()) faults.push(`order ${children}`);
    // A cell has to end with a paragraph even if its content is a table.
    if (element.localName === 'tc' && children.at(-1) !== 'p') faults.push('a cell without a last paragraph');
    if (element.localName === 'tbl' && !children.includes('tr')) faults.push('a table without rows');
    for (const { prefix, localName, value } of element.attributes) {
      // A declaration such as xmlns:w has the local name w, and would be taken for a width that is
      // no number.
      if (prefix === 'xmlns') continue;
      // The attribute val holds a number only in some elements and a word in others, such as
      // superscript in vertAlign, so there the element's name decides.
      const isMeasure =
        /^(?:line|before|after|left|firstLine|hanging|w|cx|cy|\w+Lines|\w+Chars)$/.test(localName) ||
        (localName === 'val' && /^(?:sz|szCs|numId|ilvl|gridSpan)$/.test(element.localName));
      // Only digits pass, which catches NaN, undefined, fractions like 22.5 and negative values
      // alike.
      if (isMeasure && !/^\d+$/.test(value)) faults.push(`${element.localName} ${localName}=${value}`);
      const isColour = localName === 'fill' || (element.localName === 'color' && localName === 'val');
      if (isColour && !/^[\da-f]{6}$/i.test(value)) faults.push(`colour ${value}`);
    }
  }
  return faults;
}

it('writes valid parts of every kind of block, and names all that they refer to', () => {
  const { parts, media } = write(...testNote());
  // The part's name stands on both sides of the comparison only so that a failure shows which part
  // is at fault.
  for (const [name, text] of Object.entries(parts)) expect([name, faultsOf(parse(text))]).toEqual([name, []]);
  const document = parse(parts['word/document.xml']);
  const attributes = (source: Document, name: string) =>
    [...source.querySelectorAll('*')].flatMap(element => element.getAttribute(name) ?? []);
  const rels = attributes(parse(parts['word/_rels/document.xml.rels']), 'Id');
  expect(new Set(rels).size).toBe(rels.length);
  const used = [...attributes(document, 'r:id'), ...attributes(document, 'r:embed')];
  // The last three relationships are those of styles, numbering and fonts, which the document
  // doesn't refer to by id. Each id that a link or picture uses must be among the ones before
  // them.
  expect(rels.slice(0, -3)).toEqual(expect.arrayContaining(used));
  expect(media).toEqual([{ path: 'word/media/picture2.png', data: expect.stringMatching(/^iVBOR/) }]);
});

/**
 * The null stands for an item that has no checkbox.
 */
const li = (text: string, checked: boolean | null = null) => make('li', p(text), { checked });
const sized = (value: number) => marked('a', 'bold', ['fontsize', { value }]);

// Each case names a feature, the blocks, and a text or pattern to be found in the body; patterns
// that begin with a negative lookahead demand that something is absent. Sizes are in half points:
// 15 pixels are 11.25 points, or 22.5 halves, written as 23, while 16 pixels give exactly 24. List
// levels count from 0, so an item nested once has 1. Between rules stands an empty paragraph,
// because Word joins equal borders of neighbouring paragraphs into one. Control characters and
// lone surrogates are not allowed in XML and would make the whole part unreadable.
test.each<[string, Node[], string | RegExp]>([
  ['blanks between runs', [p(['a ', marked('b', 'bold')])], '<w:t xml:space="preserve">a </w:t>'],
  ['whole half points', [p([sized(15)])], '<w:b/><w:sz w:val="23"/><w:szCs w:val="23"/>'],
  ['bold at 16 pixels', [p([sized(16)])], '<w:rPr><w:b/><w:sz w:val="24"/><w:szCs w:val="24"/></w:rPr>'],
  ['bold Thai', [p([marked('ไทย', 'bold', 'italic')])], '<w:rPr><w:b/><w:bCs/><w:i/><w:iCs/></w:rPr>'],
  [
    'a colour in any notation',
    [p([marked('a', ['forecolor', { color: 'rgb(255, 0, 16)' }])])],
    '<w:color w:val="FF0010"/>',
  ],
  [
    'highlighted words of a dark cell',
    [p([marked('a', ['forecolor', { color: '#FFFFFF' }], ['highlight', { bgColor: '#FFF199' }])])],
    /^(?!.*<w:color)/,
  ],
  ['raised text', [p(['10', marked('2', 'superscript')])], '<w:vertAlign w:val="superscript"/>'],
  ['a heading', [make('h', 'a', { level: 2 })], '<w:pPr><w:pStyle w:val="2"/>'],
  ['an indent', [p('a', { indent: 2 })], '<w:ind w:leftChars="200" w:left="420"/>'],
  ['justified text as it is', [p('a', { textAlign: 'justify' })], /^(?!.*w:jc)/],
  [
    'a ticked item',
    [make('todolist', [li('a', true)])],
    /w:numId w:val="4".*<w:strike\/><w:color w:val="94999d"\/>/,
  ],
  [
    'a nested item',
    [make('ul', [li('a'), make('ul', [li('b')])])],
    '<w:numPr><w:ilvl w:val="1"/><w:numId w:val="1"/></w:numPr>',
  ],
  [
    'three rules',
    [make('hr'), make('hr'), make('hr')],
    /(?:<w:p><w:pPr>.*?<\/w:p><w:p><\/w:p>){2}<w:p><w:pPr>/,
  ],
  ['no control characters', [p('a\u0007b\ud800c')], '>abc<'],
  ['tabs', [p('a\tb')], '</w:t><w:tab/><w:t'],
  [
    'the lines of a text that is unlocked',
    [p([make('crypt', [], { revealed: true, plaintext: 'a\nb' })])],
    />a<\/w:t><w:br\/><w:t [^>]*>b</,
  ],
  [
    'a picture that is only linked',
    [make('image', [], { hash: 'x', src: 'https://a/b' })],
    /<w:p><w:hyperlink r:id="rId1">.*https:\/\/a\/b/,
  ],
  [
    'a meeting whose time is damaged',
    [make('wemeet', [], { name: 'W', meetingLink: 'https://m.b/', startTime: '2026-01-01 10:00_wemeet' })],
    '2026-01-01 10:00',
  ],
])('writes %s', (_, blocks, expected) => {
  const body = bodyOf(...blocks);
  if (typeof expected === 'string') expect(body).toContain(expected);
  else expect(body).toMatch(expected);
});

it('numbers each ordered list from its own start, and only the first paragraph of an item', () => {
  const two = make('li', [p('two'), p('more')]);
  // The start is given as text, and still has to arrive as a number in the numbering part.
  const { parts } = write(make('ol', [li('one'), two]), p('x'), make('ol', [li('three')], { start: '3' }));
  const body = parts['word/document.xml'];
  // Four paragraphs belong to lists but only three ids are found: the second paragraph of an item
  // has none, or it would get a number of its own. The second list has another id than the first,
  // since with the same one it would go on counting at 3 only by chance.
  expect([...body.matchAll(/w:numId w:val="(\d)"/g)].map(([, id]) => id)).toEqual(['2', '2', '5']);
  expect(parts['word/numbering.xml']).toMatch(/w:numId="5">.*?<w:startOverride w:val="3"\/>/);
});

it('counts relationships in the order of the note', () => {
  const link = (href: string) => p([marked('l', ['link', { href }])]);
  const picture = make('image', [], { hash: 'h', mime: 'image/png', state: 'loaded' });
  const { parts, media } = write(link('https://a/?x=1&y="2"'), picture, link('https://b'));
  // XML names are case-sensitive, so the attribute Id doesn't show up as the element's id
  // property, and getAttribute supplies it.
  const rels = [...parse(parts['word/_rels/document.xml.rels']).querySelectorAll('Relationship')].map(rel =>
    [rel.id || rel.getAttribute('Id'), rel.getAttribute('Target')].join(' '),
  );
  // Links and pictures share one count in the order of the note, and the fixed parts follow after
  // them. The parser has undone the escaping of & and quotes, so the address must read as it was
  // given.
  expect(rels).toEqual([
    'rId1 https://a/?x=1&y="2"',
    'rId2 media/h.png',
    'rId3 https://b',
    'rId4 styles.xml',
    'rId5 numbering.xml',
    'rId6 fontTable.xml',
  ]);
  // For this picture the entry carries the hash with its path and no data.
  expect(media).toEqual([{ path: 'word/media/h.png', hash: 'h' }]);
});

test('a very long log is one paragraph', () => {
  // So many items can overflow the stack if they are spread into the arguments of one call. The
  // expected count is 130,000 breaks and one paragraph.
  const body = bodyOf(make('codeblock', '\n'.repeat(130_000)));
  expect(body.match(/<w:br\/>|<w:p>/g)).toHaveLength(130_001);
});

it('says where a route on a map begins and ends', () => {
  const names = { fromName: 'A', toName: 'B' };
  const route = make('baidumap', [], { mapType: 'dir', ...names, baiduLink: 'https://m.test/' });
  expect(bodyOf(route)).toContain('>A - B - 百度地图<');
});

describe('tables', () => {
  const td = (text: string, attrs = {}) => make('td', p(text), attrs);

  it.each(['table', 'smarttable'])('puts placeholders under cells that span rows of a %s', kind => {
    // Cell b reaches into the second row. In the note that row has only two cells, but Word needs
    // a third there that continues the merge, or the columns would shift.
    const body = bodyOf(
      make(kind, [
        make('tr', [td('a', { colspan: 2 }), td('b', { rowspan: 2, colwidth: [401] })]),
        make('tr', [td('c'), td('d')]),
      ]),
    );
    // Each cell is reduced to its merge mark and its text, joined by a bar; a missing one becomes
    // empty, so a plain cell reads "|a" and a placeholder "vMerge|".
    const rows = [...body.matchAll(/<w:tr>(.*?)<\/w:tr>/g)].map(([, row]) =>
      [...row.matchAll(/<w:tc>(.*?)<\/w:tc>/g)].map(([, cell]) =>
        [/vMerge[^/]*/.exec(cell)?.[0], /<w:t [^>]*>(.*?)</.exec(cell)?.[1]].join('|'),
      ),
    );
    expect(rows).toEqual([
      ['|a', 'vMerge w:val="restart"|b'],
      ['|c', '|d', 'vMerge|'],
    ]);
    const wide = bodyOf(make('table', [make('tr', [td('b', { colwidth: [401] })])]));
    expect(wide).toContain('<w:tcW w:w="8000" w:type="dxa"/>');
  });

  test.each([
    ['table', 'table'],
    ['table', 'smarttable'],
    ['smarttable', 'table'],
  ])('keeps a %s and a %s below it apart', (...kinds) => {
    const body = bodyOf(...kinds.map(kind => make(kind, make('tr', td('a')))));
    // Word runs two tables into one if nothing stands between them. For each table the match
    // reaches to the next paragraph or table, so touching tables would show as a w:tbl here; the
    // last table needs a paragraph after it too.
    expect(body.match(/<\/w:tbl>.*?<w:(?:p|tbl)\b/g)).toEqual(['</w:tbl><w:p', '</w:tbl><w:p']);
  });

  it('keeps tables apart between which a file stands', () => {
    // The file leaves nothing in the body, so the tables would touch although they are no
    // neighbours in the note.
    const table = make('table', make('tr', td('a')));
    expect(bodyOf(table, make('file', [], { filename: 'a', hash: 'h' }), table)).toContain(
      '</w:tbl><w:p/><w:tbl>',
    );
  });

  // The places can be stored as a number or as text. Without a readable number, as with none or no
  // entry, a value keeps its own places; percent ignores the setting and rounds to three at most.
  // A degree counts out of five, so 3 becomes 60%. Text that is no number stays as it is.
  test.each([
    ['number', { decimal: 2 }, '1234.5', '1,234.50'],
    ['number', { decimal: 'none' }, '3.14159', '3.14159'],
    ['number', { decimal: 'none' }, '110105199003072316', '110,105,199,003,072,316'],
    ['currency', { currencyType: 'dollar', decimal: '2' }, '19.9', '$19.90'],
    ['currency', { currencyType: 'dollar' }, '5', '$5'],
    ['percent', {}, '12.3456', '12.346%'],
    ['degree', {}, '3', '60%'],
    ['number', { decimal: 2 }, 'none', 'none'],
  ])('shows a %s as its column does', (type, data, text, shown) => {
    // The type is an attribute of the cell, and the formatter finds it two levels above the text,
    // past the paragraph.
    const cell = td(text, { typeInfo: { type, data } });
    expect(bodyOf(make('smarttable', make('tr', cell)))).toContain(`>${shown}<`);
  });

  it('writes a smart table whose titles can’t be read', () => {
    // The titles are broken JSON on purpose: the cells must be written all the same.
    expect(bodyOf(make('smarttable', make('tr', td('a')), { headInfos: '[{"text":"A "b"' }))).toContain(
      '>a<',
    );
  });

  it('leaves a number whole whose digits look different', () => {
    // The bold mark splits 1234 into two runs. Formatted one by one they would read 12%34%, so
    // neither gets a percent sign.
    const cell = make('td', p(['12', marked('34', 'bold')]), { typeInfo: { type: 'percent', data: {} } });
    const body = bodyOf(make('smarttable', make('tr', cell)));
    expect([...body.matchAll(/<w:t [^>]*>(.*?)</g)].map(([, text]) => text)).toEqual(['12', '34']);
  });
});

// Months count from 0, so the 2 is March. Seen from 7 March 2024, the same day becomes a word,
// another day of that year loses its year, and the same day of the year before is written in full.
test.each([
  [new Date(2024, 2, 7, 9, 5), 'date', '今天'],
  [new Date(2024, 0, 2, 9, 5), 'datetime', '01月02日 09:05'],
  [new Date(2023, 2, 7), 'date', '2023年03月07日'],
])('writes the date %s', (date, type, text) => {
  const run = wordDateRun({ type: 'date', attrs: { timestamp: date.getTime(), type } }, new Date(2024, 2, 7));
  expect(run).toContain(`>${text}<`);
});

it('gives a picture the size that it has in the note', async () => {
  const image = make('image', [], { hash: 'h', state: 'loaded' });
  const sizes = (doc: Node, elements: Element[] = []) => {
    // An image is a leaf of size 1, so the positions of the three are 0, 1 and 2 and serve as
    // indexes into the elements. Other blocks would need another lookup.
    const { parts } = wordExport(doc, pos => elements[pos] ?? null);
    return [...parts['word/document.xml'].matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)].map(([, ...size]) =>
      size.map(Number),
    );
  };
  // One that stands there twice, and one that is higher than the paper.
  const shown = [200, 100, 5000].map((width, index) => {
    const block = document.createElement('div');
    const picture = document.createElement('img');
    // All three show the same picture, so a size can be right only if it is read from the element
    // at the node's own position, not from the first that matches.
    picture.dataset.url = picture.src = testPicture();
    picture.style.cssText = `width: ${width}px; height: ${index === 2 ? 10_000 : width / 2}px`;
    block.append(picture);
    document.body.append(block);
    return block;
  });
  const [first, second, tall] = sizes(make('doc', [image, image, image]), shown);
  // Word measures pictures in EMU, 9525 to a pixel: 200 pixels are 1,905,000.
  expect([first, second]).toEqual([
    [1_905_000, 952_500],
    [952_500, 476_250],
  ]);
  // The limit is a height in twips, at 635 EMU each. The width has to shrink with it, which the
  // unchanged ratio of 2 shows.
  expect(tall[1]).toBeLessThanOrEqual(14_570 * 635);
  expect(tall[1] / tall[0]).toBeCloseTo(2);
  const sized = make('image', [], { hash: 'h', state: 'loaded', width: '400', height: '100' });
  // Before the web view is shown it may have no room for them.
  const unseen = vi.spyOn(window.document.documentElement, 'clientWidth', 'get').mockReturnValue(1);
  // The element is 200 wide but the result is 400 × 9525, so the node's own attributes are used
  // while the window has no room to measure in.
  expect(sizes(make('doc', [sized]), shown)).toEqual([[3_810_000, 952_500]]);
  unseen.mockRestore();
  for (const block of shown) block.remove();
  // With neither an element nor attributes, a fixed square is written, since a picture without a
  // size would not be valid.
  expect(sizes(make('doc', [image]))).toEqual([[1_000_000, 1_000_000]]);
  expect(sizes(make('doc', [sized]))).toEqual([[3_810_000, 952_500]]);
});

it('keeps a table of many columns on the paper, its cells too', () => {
  // Seven columns of 130 pixels are 910, or 13,650 twips at 15 to the pixel, which is more than
  // the 9640 allowed, so they have to be narrowed.
  const cells = Array.from({ length: 7 }, () => make('td', p('a'), { colwidth: [130] }));
  const cols = cells.map(() => ({ width: 130 }));
  const body = bodyOf(make('table', [make('tr', cells)], { cols }));
  // The grid and the cells state their widths separately, and narrowing only one of them would
  // leave the two at odds.
  for (const name of ['gridCol', 'tcW']) {
    const widths = [...body.matchAll(new RegExp(`<w:${name} w:w="(\\d+)"`, 'g'))].map(([, width]) =>
      Number(width),
    );
    expect([name, widths.length]).toEqual([name, 7]);
    expect(widths.reduce((sum, width) => sum + width)).toBeLessThanOrEqual(9640);
  }
});

it('names the type of a drawing as readers know it', () => {
  // The subtype here is svg+xml, but the file extension has to be plain svg, with the full type
  // beside it.
  const drawing = make('image', [], { hash: 'h', mime: 'image/svg+xml', state: 'loaded' });
  expect(write(drawing).parts['[Content_Types].xml']).toContain(
    'Extension="svg" ContentType="image/svg+xml"',
  );
});

it('knows nothing of the editor in its copy', () => {
  const doc = make('doc', testNote());
  // The text is taken before the export because toJSON hands out the nodes' own attribute objects:
  // a change made to them in the copy would reach the editor's document, and only an earlier
  // string can show it.
  const before = JSON.stringify(doc.toJSON());
  wordExport(doc);
  expect(JSON.stringify(doc.toJSON())).toBe(before);
  expect(doc.type.schema).toBe(schema);
});
