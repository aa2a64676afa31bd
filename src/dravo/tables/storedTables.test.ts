/*
 * Loads notes with stored tables into an editor in the browser and checks what the field shows and
 * what is saved again. A test gives markup to startEditor, may change the note by commands or
 * straight in the DOM, and then looks at the field or at savedContent, often through parse, so
 * that it can compare elements and styles. All tests share one editor variable, which the hook
 * tears down after each of them, so what startEditor returns has to be assigned to it.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { Editor } from '../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';

let editor: Editor;
// If the very first startEditor fails, nothing has been assigned yet; the question mark keeps the
// hook from adding an error of its own.
afterEach(() => editor?.cleanup());

/**
 * The attributes are put right behind the tag name, so they have to bring their own leading space.
 */
const td = (text: string, attributes = '') => `<td${attributes}><div>${text}</div></td>`;
/**
 * The markup is read into a document of its own, apart from the page. The parser completes it as
 * HTML asks: rows that stand directly in a table get a body around them.
 */
const parse = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body;

/**
 * The custom properties hold JSON, with its quotes escaped because the style attribute is itself
 * in double quotes. The title A is stored twice, in --vq-headInfos and in the head's cell. Later
 * tests derive their tables from this string by replace, which silently does nothing if the text
 * it looks for has changed here.
 */
const smart = `<table style="--vq-type:smarttable; --vq-headInfos:[{&quot;text&quot;:&quot;A&quot;}];"><colgroup><col style="width: 190px;" /></colgroup><thead><tr style="--vq-compatible:true"><td>A</td></tr></thead><tbody><tr>${td('42', ' style="--vq-createTime:1;"')}</tr></tbody></table>`;

// The last value of a case says whether the field gets a vq-table for it. The two cases with false
// are those with a table inside a cell; their content has to survive saving all the same.
test.each([
  ['with merged cells', `<tr>${td('a', ' rowspan="2"')}${td('b')}</tr><tr>${td('c')}</tr>`, true],
  [
    'with a head and a foot',
    '<thead><tr><th>a</th></tr></thead><tfoot><tr><td>c</td></tr></tfoot><tbody><tr><td>b</td></tr></tbody>',
    true,
  ],
  ['in a table', `<tr><td>a<table><tr>${td('b')}${td('c')}</tr></table>d</td></tr>`, false],
  [
    'with lists, files and check boxes',
    `<tr><td><ul><li><div>a</div></li></ul></td><td><div><vq-media hash="a1" type="x/y" /></div></td><td><div><vq-todo checked="true" />b</div></td></tr>`,
    true,
  ],
  [
    'whose cells a page lays out as boxes',
    `<tr>${td('a')}${td('b', ' style="display: inline-block;"')}${td('c', ' style="float: left;"')}</tr>`,
    true,
  ],
  [
    'beside another in a cell',
    `<tr><td>a<table style="display: inline;"><tr>${td('b')}${td('c')}</tr></table>d</td></tr>`,
    false,
  ],
  ['without cells', '<tr></tr>', true],
  ['whose column spans less than itself', `<colgroup><col span="-1"/></colgroup><tr>${td('a')}</tr>`, true],
  [
    'with cells of its own colours',
    `<tr>${td('a', ' style="background-color: rgb(255, 0, 0); border-color: blue; vertical-align: middle;"')}</tr>`,
    true,
  ],
])('a table %s keeps its content', async (_, rows, isEdited) => {
  editor = await startEditor(`<vq-note><div>x</div><table>${rows}</table><div>y</div></vq-note>`);
  expect(editor.field.querySelector('vq-table') !== null).toBe(isEdited);
  const once = savedContent(editor);
  const before = parse(`<table>${rows}</table>`);
  const after = parse(once);
  // A string is iterated by characters, so each letter is looked for alone, whatever markup or
  // text saving puts between them. For the table without cells the loop has nothing to do.
  for (const text of before.textContent!.trim()) expect(after.textContent).toContain(text);
  // Equal counts rule out both loss and doubling: a table within a table must still be two, and a
  // merged cell must keep its rowspan.
  for (const kind of ['vq-media', 'vq-todo', 'li', 'table', '[rowspan]'])
    expect(after.querySelectorAll(kind)).toHaveLength(before.querySelectorAll(kind).length);
  expect(once).not.toMatch(/vq-table|adornments|handle/);
  // The first save may spell things differently from the source. From then on nothing may move:
  // loading the saved note and saving it again has to give the same string, or a note would change
  // each time it is opened.
  editor.execCommand('content', `<vq-note>${once}</vq-note>`);
  expect(savedContent(editor)).toBe(once);
});

test('the parts of a table become one, in the order and on the grounds in which one sees them', async () => {
  const part = (tag: string, text: string, colour: string) =>
    `<${tag} style="background-color: ${colour}; color: white;"><tr>${td(text)}</tr></${tag}>`;
  const head = part('thead', 'head', 'navy');
  const bodies = `<tbody><tr>${td('one')}</tr></tbody>${part('tbody', 'two', 'green')}`;
  editor = await startEditor(
    `<vq-note><table>${head}${bodies}${part('tfoot', 'total', 'black')}</table></vq-note>`,
  );
  const table = editor.field.querySelector('table')!;
  expect(table.tBodies).toHaveLength(1);
  // What was the background of a head, body or foot is now that of its row. The row from the body
  // without a colour has none, so it hasn't taken over its neighbour's.
  expect(Array.from(table.rows, row => [row.textContent, row.style.backgroundColor])).toEqual([
    ['head', 'navy'],
    ['one', ''],
    ['two', 'green'],
    ['total', 'black'],
  ]);
});

test('colours, widths and what the newer editor says of a cell stay', async () => {
  const cell =
    ' style="--vq-typeInfo:{&quot;type&quot;:&quot;text&quot;}; background-color: rgb(255, 0, 0);"';
  editor = await startEditor(
    `<vq-note><table style="margin-left: auto; margin-right: auto;"><colgroup><col style="width: 130px;"/><col style="width: 70px;"/></colgroup><tbody><tr>${td('a', `${cell} colspan="2"`)}</tr></tbody></table></vq-note>`,
  );
  const table = parse(savedContent(editor)).querySelector('table')!;
  const { style } = table.rows[0].cells[0];
  // The cell spans both columns, and its width is their sum: 130 + 70 = 200.
  expect(style.width).toBe('200px');
  expect(style.backgroundColor).toBe('rgb(255, 0, 0)');
  // Compared as parsed JSON, so that only the value counts and not its spacing.
  expect(JSON.parse(style.getPropertyValue('--vq-typeInfo'))).toEqual({ type: 'text' });
  expect(table.style.marginLeft).toBe('auto');
});

test('a table that the newer editor has centred is so here', async () => {
  const table = `<table align="center"><colgroup><col style="width: 130px;"/></colgroup><tbody><tr>${td('a')}</tr></tbody></table>`;
  editor = await startEditor(`<vq-note><div>x</div>${table}<div>y</div></vq-note>`);
  const { style } = parse(savedContent(editor)).querySelector('table')!;
  // The align attribute of the source comes out as automatic margins on both sides.
  expect([style.marginLeft, style.marginRight]).toEqual(['auto', 'auto']);
});

test('a table whose kind only the newer editor knows comes back as it was', async () => {
  editor = await startEditor(`<vq-note><div>x</div>${smart}<div>y</div></vq-note>`);
  // An exact comparison of strings: even the order of attributes and the spacing within the styles
  // must be kept. The vq-note around the content isn't part of what is saved.
  expect(savedContent(editor)).toBe(`<div>x</div>${smart}<div>y</div>`);
});

/**
 * The same table with a date as its text and a --vq-cellValue in place of the creation time.
 */
const dated = smart.replace('--vq-createTime:1;', '--vq-cellValue:9;').replace('42', '2026-01-01');

test('a date that was written over here is the one that the newer editor reads', async () => {
  editor = await startEditor(`<vq-note><div>x</div>${dated}<div>y</div></vq-note>`);
  expect(savedContent(editor)).toBe(`<div>x</div>${dated}<div>y</div>`);
  // The text is changed straight in the DOM, without a command, so saving itself has to find out
  // that the stored value no longer belongs to it. A value of 9 left beside the new text would
  // still speak for the old date.
  editor.field.querySelector('tbody td div')!.textContent = '2026-01-06';
  expect(savedContent(editor)).toContain('2026-01-06');
  expect(savedContent(editor)).not.toMatch(/cellValue|data-valued/);
});

test('a row that is added to a smart table stands below its last one, without that one’s date', async () => {
  editor = await startEditor(`<vq-note><div>x</div>${dated}<div>y</div></vq-note>`);
  editor.enterEditMode();
  placeCaret(editor, '2026-01-01');
  editor.execCommand('inserttablerow', 'after');
  const { tBodies } = parse(savedContent(editor)).querySelector('table')!;
  const storedIn = ({ cells }: HTMLTableRowElement) => cells[0].style.getPropertyValue('--vq-cellValue');
  // A property that isn't set reads as an empty string. So the old row stands first and keeps its
  // 9, and the new one below has no value.
  expect([...tBodies[0].rows].map(storedIn)).toEqual(['9', '']);
});

test('in a smart table, a new first row has the types of the columns, and a new column none', async () => {
  const type = '--vq-createTime:1; --vq-typeInfo:{&quot;type&quot;:&quot;checkBox&quot;};';
  const typed = smart.replace('--vq-createTime:1;', type);
  editor = await startEditor(`<vq-note><div>x</div>${typed}<div>y</div></vq-note>`);
  editor.enterEditMode();
  placeCaret(editor, '42');
  editor.execCommand('inserttablerow', 'before');
  editor.execCommand('inserttablecol', 'after');
  const { tBodies } = parse(savedContent(editor)).querySelector('table')!;
  // Gives the property's values as a grid, one array for each row. The new row was put before the
  // old one and the new column after, so the old cell is found at the start of the second array.
  const said = (name: string) =>
    [...tBodies[0].rows].map(({ cells }) => [...cells].map(({ style }) => style.getPropertyValue(name)));
  // The type is handed on down the column, so both rows have it in the first cell. The creation
  // time belongs to the one old cell and isn't copied into the new row.
  expect(said('--vq-typeInfo')).toEqual(Array(2).fill(['{"type":"checkBox"}', '']));
  expect(said('--vq-createTime')).toEqual([
    ['', ''],
    ['1', ''],
  ]);
});

test('the titles of a smart table are the newer editor’s, too, after one was changed and rows and columns have come', async () => {
  editor = await startEditor(`<vq-note><div>x</div>${smart}<div>y</div></vq-note>`);
  editor.enterEditMode();
  placeCaret(editor, 'A');
  editor.execCommand('inserttablerow', 'before');
  editor.execCommand('inserttablecol');
  editor.field.querySelector('[data-column]')!.innerHTML = 'B<br>C';
  const saved = savedContent(editor);
  const { style } = parse(saved).querySelector('table')!;
  const heads: { text: string }[] = JSON.parse(style.getPropertyValue('--vq-headInfos'));
  // The added column comes first, with an empty title, and the title that was written over follows
  // it. The line break in it has become a space.
  expect(heads.map(({ text }) => text)).toEqual(['', 'B C']);
  // The hook only reaches the editor that the variable holds at the end, so the first one has to
  // be cleaned up before it is replaced.
  editor.cleanup();
  editor = await startEditor(`<vq-note>${saved}</vq-note>`);
  expect(parse(savedContent(editor)).querySelector('table')!.getAttribute('style')).toBe(style.cssText);
});

test('a copy from amid the titles of a smart table on has its columns under their own titles', async () => {
  // Adds a second title in both places where titles are stored, and a second cell, 43, to the
  // body's row.
  const wide = smart
    .replace('&quot;A&quot;}', '&quot;A&quot;},{&quot;text&quot;:&quot;B&quot;}')
    .replace('A</td>', 'A</td><td>B</td>')
    .replace('</tr></tbody>', `${td('43')}</tr></tbody>`);
  editor = await startEditor(`<vq-note><div>x</div>${wide}<div>y</div></vq-note>`);
  editor.enterEditMode();
  const at = (selector: string) => editor.field.querySelector(selector)!;
  editor.field.focus();
  // From the start of the title B to the end of 43, which is two characters long. In document
  // order, 42 in the first column lies between them, so the copy needs the title A as well, though
  // the selection starts behind it.
  getSelection()!.setBaseAndExtent(
    at('thead td + td').firstChild!,
    0,
    at('tbody td + td div').firstChild!,
    2,
  );
  const { html } = editor.queryCommandValue('copy') as { html: string };
  const { style } = parse(html).querySelector('table')!;
  expect(JSON.parse(style.getPropertyValue('--vq-headInfos'))).toEqual([{ text: 'A' }, { text: 'B' }]);
});

test.each(['', ' cellpadding="4"'])('a caption becomes the line above its table%s', async attributes => {
  editor = await startEditor(
    `<vq-note><table${attributes}><caption>Prices</caption><tr>${td('a')}</tr></table></vq-note>`,
  );
  // The anchor at the start makes sure that the caption's line is the first thing in the note and
  // that the table follows it directly.
  expect(savedContent(editor)).toMatch(/^<div>Prices<\/div><table/);
});

test('an empty line before a table stays', async () => {
  editor = await startEditor(
    `<vq-note><div>x</div><div><br/></div><table><tr>${td('a')}</tr></table></vq-note>`,
  );
  expect(savedContent(editor)).toMatch(/^<div>x<\/div><div><br \/><\/div><table/);
});

test('no empty lines come around a table that floats, as on a clipped page', async () => {
  const table = `<table style="float: right;"><tr>${td('a')}</tr></table>`;
  editor = await startEditor(`<vq-note><div>x</div>${table}<div>y</div></vq-note>`);
  // Anchored at both ends, with the neighbours' lines right against the table, so an empty line on
  // either side would fail.
  expect(savedContent(editor)).toMatch(/^<div>x<\/div><table.*<\/table><div>y<\/div>$/);
});

test('what the browser has put beside a table in its frame is saved', async () => {
  editor = await startEditor(`<vq-note><table><tr>${td('a')}</tr></table></vq-note>`);
  // Puts a bare text node into the frame, behind the table and outside its cells. Saving has to
  // move it into a line of its own after the table.
  editor.field.querySelector('vq-table')!.append('stray');
  expect(savedContent(editor)).toContain('</table><div>stray</div>');
});

/**
 * Reads the number in front of the unit. A cell without a width gives NaN, which fails the
 * comparisons below.
 */
const widthsOf = (root: ParentNode) =>
  [...root.querySelectorAll<HTMLElement>('td')].map(({ style }) => Number.parseInt(style.width, 10));

test('a title that spans more columns than there are brings no new ones', async () => {
  const rows = `<tr>${td('title', ' colspan="1000"')}</tr><tr>${td('a')}${td('b')}</tr>`;
  editor = await startEditor(`<vq-note><table>${rows.repeat(20)}</table></vq-note>`);
  const [title, ...cells] = parse(savedContent(editor)).querySelectorAll('td');
  expect(title.colSpan).toBe(2);
  // Twenty times one title and two cells make 60 cells; without the first title, 59 are left. The
  // span of 1000 is cut to the two columns that the other rows have.
  expect(cells).toHaveLength(59);
});

test('a cell that spans more rows than its part of the table has reaches into no other, and no new one', async () => {
  const rows = `<tr>${td('a', ' rowspan="9"')}${td('b')}</tr>`;
  editor = await startEditor(
    `<vq-note><table><thead>${rows}</thead><tbody>${rows}<tr>${td('c')}</tr></tbody></table></vq-note>`,
  );
  editor.enterEditMode();
  placeCaret(editor, 'c');
  editor.execCommand('inserttablerow', 'after');
  const table = editor.field.querySelector('table')!;
  // In the body, the first cell reaches down beside c, which is why that row has only one cell of
  // its own. The added row has two: had the span of 9 been kept, the cell would reach into it,
  // too, and leave it with one.
  expect(Array.from(table.rows, ({ cells }) => cells.length)).toEqual([2, 2, 1, 2]);
});

test.each([false, true])('columns have widths that can be read, with noNormalize %s', async noNormalize => {
  const cells = `<tbody><tr>${td('a')}${td('b')}</tr></tbody>`;
  const cols = '<colgroup><col style="width: 25%;"/><col style="width: 75%;"/></colgroup>';
  editor = await startEditor(`<vq-note><table>${cells}</table><table>${cols}${cells}</table></vq-note>`, {
    noNormalize,
  } as object);
  // Two cells from each table, in document order: the first table has no widths of its own, the
  // second has shares of 25% and 75%.
  const [a, b, quarter, rest] = widthsOf(parse(savedContent(editor)));
  expect([a, b]).toEqual([264, 264]);
  expect(rest / quarter).toBeCloseTo(3, 1);
  // Percentages left as they were would pass the check of the ratio, too, since 75 / 25 is 3. But
  // 25 isn't above 80, so this one shows that they were turned into real widths.
  expect(quarter).toBeGreaterThan(80);
});

test('columns keep their shares in a note that is opened before its web view is shown', async () => {
  const { innerWidth, innerHeight } = window;
  // With a window of one pixel there is no useful width to measure, so the shares have to come
  // from the stored percentages.
  await page.viewport(1, 1);
  const row = `<tr>${td('a', ' style="width: 25%;"')}${td('b', ' style="width: 75%;"')}</tr>`;
  editor = await startEditor(`<vq-note><table style="width: 100%;">${row}</table></vq-note>`);
  const [quarter, rest] = widthsOf(parse(savedContent(editor)));
  // Put back before the check, so that a failure there doesn't leave the tiny window to the tests
  // that follow.
  await page.viewport(innerWidth, innerHeight);
  expect(rest / quarter).toBeCloseTo(3, 1);
});

test('on a phone a wide table shows from the start that it goes on', async () => {
  const row = `<tr>${td('a').repeat(9)}</tr>`;
  editor = await startEditor(`<vq-note><table>${row}</table></vq-note>`, { env: { client: 'android' } });
  // Asks again until the bar is visible, as it may come only after the editor has started. While
  // there is no such element the value is undefined, which counts as not yet.
  await expect.poll(() => editor.field.querySelector('.scrollbar')?.checkVisibility()).toBe(true);
});

test('a cell keeps where its content stands', async () => {
  const cell = td('a', ' style="vertical-align: middle; color: rgb(255, 0, 0);"');
  editor = await startEditor(`<vq-note><table><tr>${cell}</tr></table></vq-note>`);
  const saved = parse(savedContent(editor));
  expect(saved.querySelector('td')!.style.verticalAlign).toBe('middle');
  // The alignment stays with the cell, while the text colour moves from the cell to a span within
  // it.
  expect(saved.querySelector('span')!.getAttribute('style')).toBe('color: rgb(255, 0, 0);');
});

test("a pasted cell's own colour counts more than its table's", async () => {
  editor = await startEditor('<vq-note><div>x</div></vq-note>');
  editor.enterEditMode();
  editor.selection.selectEnd(editor.field);
  const dark = td('light', ' style="background-color: rgb(0, 0, 0); color: rgb(255, 255, 255);"');
  const value = `<table style="color: rgb(1, 2, 3);"><colgroup><col style="width: 90px"><col style="width: 90px"></colgroup><tbody><tr>${dark}${td('dark')}</tr></tbody></table>`;
  editor.execCommand('paste', { values: [{ type: 'text/html', value }] });
  // The colour may sit on an element within the line rather than on the line itself, so the first
  // inner element is asked if there is one. The computed colour also covers one that is inherited.
  const colours = [...editor.field.querySelectorAll('td')].map(
    cell => getComputedStyle(cell.querySelector('div *') ?? cell.querySelector('div')!).color,
  );
  // The first cell keeps its own white; the second has no colour and takes the one of the pasted
  // table.
  expect(colours).toEqual(['rgb(255, 255, 255)', 'rgb(1, 2, 3)']);
});
