/** Who writes on after any command, or any press in the toolbar or a menu, loses no more than was selected. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { installTries, type Outcome, type Tries } from './everyTool.ts';
import { bookLine, callout, codeBlock, thoughtLine } from './kordoBlocks.ts';

const browser = await launch();
let page: Page;

// Both tests use this one page. The toolbar must be there before the tries begin, and
// `installTries` puts `tryEach` on the window, where `tryAll` calls it.
beforeAll(async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 1500, height: 1000 } });
  page = editor.page;
  await editor.initialize({ rte: { aiConfig: { helpMeWriteEnabled: true, clientEnabled: true } } });
  await editor.setup('<vq-note><div>a</div></vq-note>', { editable: true });
  await page.locator('#topmenu-container button').first().waitFor();
  await page.evaluate(installTries);
});
afterAll(() => browser.close());

/** No letter stands twice in a note, so each that is gone can be named. */
const line = (index: number) =>
  String.fromCharCode(...Array.from({ length: 6 }, (_, i) => 0x4e00 + index * 6 + i));
/**
 * Six letters each, in a row: `top` has letters 0 to 5, `one` 6 to 11, `two` 12 to 17, and so on
 * up to 35. The ends in `selections` count in these.
 */
const [top, one, two, three, four, end] = [0, 1, 2, 3, 4, 5].map(line);
const div = (text: string) => `<div>${text}</div>`;
const rows = `<tbody><tr><td>${one}</td><td>${two}</td></tr><tr><td>${three}</td><td>${four}</td></tr></tbody>`;
/**
 * One head for each of the two columns of `rows`. The JSON ends up in a style attribute, so its
 * quotes are turned into entities there.
 */
const heads = JSON.stringify(['A', 'B'].map(text => ({ text, style: {}, cellStyle: {} })));
/**
 * Each place holds `one` and then `two`, so the same ends and the same search word fit everywhere.
 */
const places = {
  text: div(one) + div(two),
  heading: `<h2>${one}</h2><h2>${two}</h2>`,
  list: `<ul><li>${one}</li><li>${two}</li></ul>`,
  tasks: `<ul style="--vq-todo:true;"><li>${one}</li><li>${two}</li></ul>`,
  quote: `<div style="--vq-blockquote:true">${div(one)}${div(two)}</div>`,
  callout: callout(div(one) + div(two)),
  book: bookLine('g', one) + bookLine('g', two) + thoughtLine('g', three),
  thoughts: bookLine('g', one) + thoughtLine('g', two),
  code: codeBlock(one, two),
  table: `<table>${rows}</table>`,
  smart: `<table style="--vq-headInfos:${heads.replaceAll('"', '&quot;')};--vq-type:smarttable;">${rows}</table>`,
};
const isTable = (place: string) => place === 'table' || place === 'smart';

/**
 * The names in the string are run without a value. `search` looks for the first letter of `two`,
 * which is in each of the places.
 */
const commands: Tries['commands'] = [
  ...'bold code removeformat insertorderedlist inserttodolist inserttodo indent blockquote callout codeblock'
    .split(' ')
    .map((name): [string] => [name]),
  ['heading', 'h1'],
  ['fontsize', '20'],
  ['justifycenter'],
  ['createlink', 'http://a.test'],
  ['unlink'],
  ['copy'],
  ['cut'],
  ['paste', { values: [{ type: 'text/plain', value: 'pasted' }] }],
  ['inserthorizontalrule'],
  ['inserttable', { rows: 2, cols: 2 }],
  ['mathblock', { type: 'insert', latex: 'a' }],
  ['mathblock'],
  ['crypt'],
  ['date'],
  ['bookmark', { type: 'add', url: 'https://b.test/' }],
  ['insertLine', { position: 'before', content: 'x' }],
  ['resources', { action: 'insert', hash: 'y', mime: 'image/png' }],
  ['search', { keyword: two[0] }],
  ['formatpainter', 'onetimeformat'],
  ['ai'],
];
/**
 * An empty string gives names such as `inserttablecol`, and `smart` such as `insertsmarttablecol`.
 * Merging breaks the pattern, so its two names are written out.
 */
const ofTable = (smart: string): Tries['commands'] => [
  [`insert${smart}tablecol`],
  [`insert${smart}tablerow`, 'before'],
  [`delete${smart}tablecol`],
  [`delete${smart}tablerow`],
  [smart ? 'mergesmarttablecells' : 'mergecells'],
  [`${smart}tablecellcolor`, '#FF0000'],
];

/**
 * These acts may take letters beyond the selection, as deleting a column takes whole cells. The
 * letter typed afterwards gets no such leave.
 */
const deletes = /^(?:delete|cut)|Delete/;
/** After these other cells are selected, or several have become one. */
const reshapes =
  /^(?:insert|merge|delete)(?:smart)?(?:table)?(?:col|row|cells)|Insert (?:Col|Row)|Merge|Delete/;

function faultsOf(where: string, outcomes: Outcome[], areCells = false): string[] {
  return outcomes.flatMap(({ act, isWritten, selected, taken, replaced, isBack }) => {
    // True as soon as one of the letters wasn't selected; at a caret nothing is, so any loss
    // counts.
    const isMore = (letters: string) => [...letters].some(letter => !selected.includes(letter));
    // Entries that come out false or as an empty string are no fault and are filtered out. With
    // cells, an act that reshapes the table leaves another selection, so the letter may not even
    // replace what was selected before.
    const faults = [
      !isWritten && 'the letter is nowhere',
      isMore(taken) && !deletes.test(act) && `took ${taken}`,
      (isMore(replaced) || (areCells && replaced && reshapes.test(act))) && `the letter replaced ${replaced}`,
      !isBack && 'undo leaves something',
    ];
    return faults.filter(Boolean).map(fault => `${where}, ${act}: ${fault}`);
  });
}

const tryAll = (tries: Tries): Promise<Outcome[]> =>
  page.evaluate(all => (window as any).tryEach(all), tries);

/**
 * Counted from 0, the last end not included: in plain text `word` is letters 7 to 9, within `one`,
 * and `lines` is 8 to 14, the last four of `one` and the first three of `two`.
 */
const selections: Record<string, Tries['ends']> = { caret: [8, 8], word: [7, 10], lines: [8, 15] };

test('after any command one writes on', { timeout: 300_000 }, async () => {
  const faults: string[] = [];
  for (const [place, block] of Object.entries(places)) {
    const vqml = `<vq-note>${div(top)}${block}${div(end)}</vq-note>`;
    const own = isTable(place) ? ofTable(place === 'smart' ? 'smart' : '')! : [];
    for (const [kind, ends] of Object.entries(selections)) {
      // In a table 8 to 15 would run from the first cell into the second.
      if (isTable(place) && kind === 'lines') continue;
      const outcomes = await tryAll({ vqml, ends, commands: [...commands!, ...own] });
      faults.push(...faultsOf(`${place}, ${kind}`, outcomes));
    }
    if (!isTable(place)) continue;
    // Cells 0 and 2 are those of `one` and `three`, the first column.
    const outcomes = await tryAll({ vqml, ends: [0, 2], areCells: true, commands: own });
    faults.push(...faultsOf(`${place}, column`, outcomes, true));
  }
  expect(faults).toEqual([]);
});

test('after any press in the toolbar or a menu one writes on', { timeout: 300_000 }, async () => {
  const faults: string[] = [];
  // The ends count letters in the first two entries and cells in the last, where 0 to 3 spans the
  // whole table.
  const all: [place: keyof typeof places, press: Tries['press'], ends: Tries['ends'], areCells?: boolean][] =
    [
      ['list', 'toolbar', [7, 10]],
      ['smart', 'menu', [8, 8]],
      ['table', 'toolbar', [0, 3], true],
    ];
  for (const [place, press, ends, areCells] of all) {
    const vqml = `<vq-note>${div(top)}${places[place]}${div(end)}</vq-note>`;
    const outcomes = await tryAll({ vqml, ends, areCells, press });
    // Were no control found, there would be no fault either; this keeps an empty run from passing.
    expect(outcomes.length).toBeGreaterThan(10);
    faults.push(...faultsOf(`${place}, ${press}`, outcomes, areCells));
  }
  expect(faults).toEqual([]);
});
