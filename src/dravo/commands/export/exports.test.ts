/*
 * Starts an editor on small notes and checks what its export commands make of them: the XML parts
 * of a Word document, the print version in the page, and pictures drawn page by page. Most tests
 * go through the open helper, which puts the running editor into a shared variable that the
 * clean-up after each test reads. The Word tests then ask for the exportWord value and parse its
 * main part; the print and picture tests run commands and look at the live page and at a stubbed
 * VQ object.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { startEditor } from '../../shell/testing/startEditor';
import { fitTables } from './snapshot/fitTables';

let editor: Editor;
// The optional call covers a start that failed before an editor was assigned. The stubs of VQ go
// here as well, so that no later test reports to them.
afterEach(() => {
  editor?.cleanup();
  vi.unstubAllGlobals();
});

const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * The keys are the hashes that the vq-media elements name. The picture has its data inline and
 * needs no request; the PDF has a file name but no url.
 */
const resources = {
  ab12: { hash: 'ab12', mime: 'image/png', url: pixel },
  cd34: { hash: 'cd34', mime: 'application/pdf', filename: 'plan.pdf' },
};
/**
 * Await this before touching the editor, and call it once per test: a second call would replace
 * the editor, and the clean-up reaches just the last one.
 */
const open = async (content: string) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, { rte: { resources } });
};

/**
 * The expected numbers below depend on this markup: a list nested in another, an item with two
 * lines, a cell that spans two rows, and columns of unequal width.
 */
const note =
  '<div>one <b>two &amp; &lt;three&gt;</b> <a href="https://a.b/?c=1&amp;d=\'2">site</a></div>' +
  '<ul><li><div>first</div></li><ul><li><div>second</div></li></ul></ul><ol><li><div>third</div><div>more</div></li></ol>' +
  '<div><vq-todo checked="true" />done</div>' +
  '<div style="-vq-codeblock: true;"><div>let a;</div><div>let b;</div></div><hr /><hr />' +
  '<table><colgroup><col style="width: 600px;" /><col style="width: 100px;" /></colgroup><tbody>' +
  '<tr><td rowspan="2"><div>a</div></td><td><div>b</div></td></tr><tr><td><div><br /></div></td></tr></tbody></table>' +
  '<div><vq-media hash="ab12" type="image/png" /></div><div><vq-media hash="cd34" type="application/pdf" /></div>';

interface Parts {
  document: string;
  _rels: string;
}

const parse = (text: string) => {
  // DOMParser doesn't throw on malformed XML but returns a document with a parsererror element.
  // Expecting its text to be undefined makes the failure show the parser's own message.
  const parsed = new DOMParser().parseFromString(text, 'application/xml');
  expect(parsed.querySelector('parsererror')?.textContent).toBeUndefined();
  return parsed;
};

test('a Word document has the text, the lists, the tables and what they refer to', async () => {
  await open(note);
  const { document: main, _rels } = editor.queryCommandValue('exportWord') as Parts;
  const parsed = parse(main);
  // Looks elements up by their name with its prefix, which spares the escaping of the colon that a
  // selector would need.
  const all = (name: string) => [...parsed.getElementsByTagName(`w:${name}`)];
  const val = (name: string) => all(name).map(element => element.getAttribute('w:val'));
  const lines = all('p').map(line => line.textContent);
  for (const line of ['one two & <three> site', 'first', 'second', 'third', 'let a;let b;', 'a', 'b'])
    expect(lines).toContain(line);
  // Four lines stand in lists but three levels are expected: "more" is the second line of its item
  // and gets no number of its own.
  expect(val('ilvl')).toEqual(['0', '1', '0']);
  // The nested list shares the numbering of the list around it, while the ordered list after them
  // starts another.
  expect(val('numId')).toEqual(['1', '1', '2']);
  expect(all('sym')[0].getAttribute('w:char')).toBe('F0FE');
  expect(all('gridCol').map(column => column.getAttribute('w:w'))).toEqual(['7600', '1425']);
  // The cell with rowspan 2 becomes one that restarts a merge and, in the row below, one that
  // continues it. The second has no value, hence null, and it is why both rows have two cells
  // although the markup gives the second row one.
  expect(val('vMerge')).toEqual(['restart', null]);
  expect(all('tr').map(row => row.getElementsByTagName('w:tc').length)).toEqual([2, 2]);
  expect(all('b').length).toBe(1);
  const targets = [...parse(_rels).getElementsByTagName('Relationship')].map(each =>
    each.getAttribute('Target'),
  );
  // The order counts here. The link's address comes back with a plain ampersand since parsing has
  // undone the escape, and the PDF has no target at all.
  expect(targets).toEqual([
    "https://a.b/?c=1&d='2",
    'media/ab12.png',
    'styles.xml',
    'numbering.xml',
    'fontTable.xml',
  ]);
});

test('the card of a document is its link in Word', async () => {
  const href = 'https://docs.google.com/document/d/1AbCdEfGhIjKlM/edit';
  const content = `<div><a rev="vq_rl_small" href="${href}">Plan</a></div>`;
  editor = await startEditor(`<vq-note>${content}</vq-note>`, { rte: { richLinks: true } });
  expect(editor.field.querySelector('img.vq-richlink')).not.toBeNull();
  const { document: main, _rels } = editor.queryCommandValue('exportWord') as Parts;
  // Compares the text of the whole document, so anything written besides the link's title would
  // fail.
  expect(parse(main).documentElement.textContent).toBe('Plan');
  expect(_rels).toContain(href);
});

test('raised and lowered text is that in a Word document, too', async () => {
  await open('<div>10<sup>2</sup> H<sub>2</sub>O</div>');
  const { document: main } = editor.queryCommandValue('exportWord') as Parts;
  const raised = [...parse(main).getElementsByTagName('w:vertAlign')].map(each => each.getAttribute('w:val'));
  expect(raised).toEqual(['superscript', 'subscript']);
});

const inCell = (content: string) =>
  `<table><tbody><tr><td>${content}</td><td><div>b</div></td></tr></tbody></table>`;
const inCode = (content: string) => `<div style="-vq-codeblock: true;">${content}</div>`;

// Each case is a name, the note's content and the paragraphs expected with text in them.
// Paragraphs without text are dropped before comparing, so a cell with just a file leaves only "b"
// of its neighbour.
test.each([
  ['a file alone in a cell', inCell('<div><vq-media hash="cd34" type="application/pdf" /></div>'), ['b']],
  ['an empty list in a cell', inCell('<ul><li><div><br /></div></li></ul>'), ['b']],
  [
    'a list in code',
    inCode('<div>a</div><ul><li><div>b</div></li><li><div>c</div></li></ul>'),
    ['a\nb\nc\n'],
  ],
  ['a line of code with a break in it', inCode('<div>a\nb</div>'), ['a\nb\n']],
  ['an indent out of a code editor', '<div><span style="white-space: pre;">    </span>a</div>', ['    a']],
  ['an indent of wide blanks before a format', '<div>\u3000\u3000<b>a</b>b</div>', ['\u3000\u3000ab']],
  ['text that is laid out in its markup', '<div>\n\ta\n\t<b>b</b>\n\t\tc</div>', ['a b c']],
  ['a line of code that ends in no text', inCode('<div>a<vq-todo /></div><div>b</div>'), ['a \nb\n']],
])('%s makes a document that Word opens', async (_, content, lines) => {
  await open(content);
  const parsed = parse((editor.queryCommandValue('exportWord') as Parts).document);
  const all = (name: string) => [...parsed.getElementsByTagName(`w:${name}`)];
  // Word rejects a cell that doesn't end in a paragraph, which a cell with only a file or an empty
  // list could easily lead to.
  for (const cell of all('tc')) expect(cell.lastElementChild?.tagName).toBe('w:p');
  for (const paragraph of all('p')) expect(paragraph.parentElement?.tagName).toMatch(/^w:(body|tc)$/);
  // Within a text Word takes a line feed for a blank.
  for (const { textContent } of all('t')) expect(textContent).not.toContain('\n');
  // A break has no text, so it becomes a line feed here to show up in the comparison. The list is
  // a copy, so replacing elements while looping skips none.
  for (const lineBreak of all('br')) lineBreak.replaceWith('\n');
  // An empty text turns into an empty array, which flatMap drops.
  expect(all('p').flatMap(({ textContent }) => textContent || [])).toEqual(lines);
});

test.each([
  ['200', 200],
  ['100%', undefined],
])('before its web view is shown a note is exported with pictures %s wide', async (width, pixels) => {
  await open(`<div><vq-media hash="ab12" type="image/png" width="${width}" /></div>`);
  const image = editor.field.querySelector('img')!;
  // The natural width is 0 until the picture has loaded, and the case of 100% expects just that
  // width.
  await vi.waitFor(() => expect(image.naturalWidth).toBeGreaterThan(0));
  // A root one pixel wide stands for a view without a layout. It has to be window.document: the
  // constant declared on the next line shadows the global, and reading it here would throw.
  const unseen = vi.spyOn(window.document.documentElement, 'clientWidth', 'get').mockReturnValue(1);
  const { document } = editor.queryCommandValue('exportWord') as Parts;
  unseen.mockRestore();
  // A pixel at 96 to the inch is 9525 units of the drawing, so 200 gives 1905000. The closing
  // quote keeps a longer number from matching.
  expect(document).toContain(`<wp:extent cx="${(pixels ?? image.naturalWidth) * 9525}"`);
});

test('on paper a table and its last column, a tall picture and each of two equal ones have their place', async () => {
  const cell = '<td><div>x</div></td>';
  // All three pictures share one hash, so a size kept by resource rather than by element would
  // give them the same width.
  const media = (width: number, height: number) =>
    `<div><vq-media hash="ab12" type="image/png" style="width: ${width}px; height: ${height}px;" /></div>`;
  const pictures = media(200, 100) + media(100, 50) + media(400, 3000);
  await open(`${pictures}<table><tr>${cell.repeat(7)}</tr></table>`);
  await vi.waitFor(() => expect(editor.field.querySelector('img')!.getBoundingClientRect().width).toBe(200));
  const parsed = parse((editor.queryCommandValue('exportWord') as Parts).document);
  const numbers = (name: string, attribute: string) =>
    [...parsed.getElementsByTagName(name)].map(each => Number(each.getAttribute(attribute)));
  const [first, second, tall] = numbers('wp:extent', 'cx');
  expect([first, second]).toEqual([200 * 9525, 100 * 9525]);
  const [, , height] = numbers('wp:extent', 'cy');
  // Dividing by 635 turns drawing units into twentieths of a point. Unscaled, 3000 pixels would be
  // 45000 of them, far above the limit, so the picture has to shrink, and the ratio below checks
  // that its width shrinks along.
  expect(height / 635).toBeLessThanOrEqual(13_957);
  const shown = editor.field.querySelectorAll('img')[2].getBoundingClientRect();
  expect(height / tall).toBeCloseTo(shown.height / shown.width, 3);
  const columns = numbers('w:gridCol', 'w:w');
  expect(columns).toHaveLength(7);
  // The seven columns may exceed the width of 9025 by one unit each, which leaves room for
  // rounding.
  expect(columns.reduce((sum, width) => sum + width)).toBeLessThanOrEqual(9025 + 7);
});

test('the print version shows files and check boxes on paper, and gives the note back', async () => {
  const execCommand = vi.fn();
  vi.stubGlobal('VQ', { execCommand });
  await open(`${note}<div>my <vq-crypt cipher="AES" length="128" hint="">zz</vq-crypt></div>`);
  const ready = vi.fn();
  editor.on('printready', ready);
  // Printing twice without closing has to replace the first version, not add a second, yet
  // announce each as ready.
  for (const _ of [1, 2])
    editor.execCommand('printpreview', '{"tags":"Stichworte:"}', {
      title: '<i>t</i>',
      author: 'Ann',
      tags: 'x',
    });
  const version = document.querySelectorAll('#print-container');
  expect(version).toHaveLength(1);
  expect(editor.queryCommandValue('printpreview')).toBe(true);
  // The label passed for the tags replaces the default one, the author's stays as it is, and
  // fields without a value leave their cells blank.
  expect([...version[0].querySelectorAll('#header-table td')].map(cell => cell.textContent)).toEqual([
    'Author: Ann',
    '',
    '',
    'Stichworte: x',
    '',
    '',
    '',
    '',
  ]);
  expect(version[0].querySelector('#header-title')?.textContent).toBe('<i>t</i>');
  expect(version[0].querySelector('.pdf')?.textContent).toBe('plan.pdf');
  expect(version[0].querySelectorAll('.checkbox.checked')).toHaveLength(1);
  expect(version[0].querySelector('.vq-crypt-hidden')!.getBoundingClientRect().width).toBeGreaterThan(50);
  expect(ready).toHaveBeenCalledTimes(2);
  // An element that isn't rendered has no client rectangles: the note is hidden while its print
  // version shows, and has one again after closing.
  expect(editor.field.getClientRects()).toHaveLength(0);
  editor.execCommand('printpreview', undefined, { disable: true });
  expect(document.getElementById('print-container')).toBeNull();
  expect(editor.field.getClientRects()).toHaveLength(1);
  expect(execCommand).not.toHaveBeenCalled();
});

test.each(['', '--vq-type: smarttable;'])(
  'a table that is wider than the note is whole on paper and in pictures: "%s"',
  async style => {
    const columns = '<col style="width: 300px;" />'.repeat(8);
    const cells = '<td><div>x</div></td>'.repeat(8);
    await open(
      `<table style="${style}"><colgroup>${columns}</colgroup><tbody><tr>${cells}</tr></tbody></table>`,
    );
    const hasLastCell = (note: Element) =>
      [...note.querySelectorAll('td')].at(-1)!.getBoundingClientRect().right <=
      note.getBoundingClientRect().right;
    // Eight columns of 300 pixels make 2400, so the table must overflow at first; otherwise the
    // checks below would prove nothing.
    expect(hasLastCell(editor.field)).toBe(false);
    editor.execCommand('printpreview');
    const paper = document.getElementById('print-container')!;
    expect(hasLastCell(paper)).toBe(true);
    for (const adornments of paper.querySelectorAll('vq-adornments'))
      expect(getComputedStyle(adornments).display).toBe('none');
    // The print version has to close before the field is measured: while hidden, its rectangles
    // are all zero and the comparison would hold for any table.
    editor.execCommand('printpreview', undefined, { disable: true });
    fitTables(editor.field);
    expect(hasLastCell(editor.field)).toBe(true);
  },
);

test('a note is drawn page by page, with its title on the first', async () => {
  const notifyAsync = vi.fn();
  vi.stubGlobal('VQ', { notifyAsync });
  const line = '<div style="font-size: 80px;">text</div>';
  await open(line.repeat(4));
  // Drawing is refused until snapshotStart has run.
  expect(editor.execCommand('snapshot')).toBe(false);
  editor.execCommand('snapshotStart', { title: 'Title' });
  expect(notifyAsync.mock.calls[0][0]).toBe('snapshotReady');
  expect(editor.execCommand('snapshot')).toBe(true);
  const drawing = () => document.getElementById('__snapshotWrapper__');
  // The pages arrive after the command has returned. The wrapper's removal tells that drawing is
  // over, so the calls are read only then.
  await expect.poll(drawing, { timeout: 10_000 }).toBeNull();
  // The first call was the ready notice; the others carry a page as their second argument.
  const pages = notifyAsync.mock.calls.slice(1).map(([, page]) => page);
  expect(pages.length).toBeGreaterThan(1);
  expect(pages).toHaveLength(pages[0].pageTotal);
  for (const { success, data } of pages)
    expect([success, data.slice(0, 22)]).toEqual([true, 'data:image/png;base64,']);
  editor.execCommand('snapshotFinish');
  expect(document.querySelector('vq-noteheader')).toBeNull();
});
