/**
 * What commands change that `everyOutcome` leaves out, each entry of their tables by itself, as it stands in
 * `everyChange.txt`. Where a change is meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, Selection, TextSelection } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import { expect, test, vi } from 'vitest';
import { localStore } from '../../../common/storage/localStore';
import { commandNames } from '../../base/commands/commandNames';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { describeChange, describeState } from '../testing/describeChange';
import { places, values } from '../testing/everyPlace';
import { showDoc, testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

/**
 * `row('x')` gives the cells `x1`, `x2` and `x3`, so a cell's text tells its place in the record.
 */
const row = (name: string) => `<tr>${[1, 2, 3].map(i => `<td>${name}${i}</td>`).join('')}</tr>`;
const heads = ['A', 'B', 'C'].map(text => ({ text, style: { color: '#112233' }, cellStyle: {} }));
/**
 * The JSON goes into a `style` attribute that is itself in double quotes, so its own quotes have
 * to be escaped.
 */
const headInfos = JSON.stringify(heads).replaceAll('"', '&quot;');
/**
 * Both tables are three columns wide. In the plain one `a1` spans the first two, so row 0 has two
 * cells and the merged one stands for columns 0 and 1.
 */
const tables = {
  smart:
    `<table style="--vq-type:smarttable; --vq-headInfos:${headInfos};"><thead>` +
    `<tr style="--vq-compatible:true"><td>A</td><td>B</td><td>C</td></tr></thead>` +
    `<tbody>${row('x')}${row('y')}${row('z')}</tbody></table>`,
  plain:
    '<table><tr><td colspan="2">a1</td><td style="background-color: #FFE6E6;">a3</td></tr>' +
    `${row('b')}${row('c')}</table>`,
};

/** Of the cells that are selected, the first and the last. */
const areas: Record<string, [row: number, column: number][]> = {
  'a cell': [[1, 1]],
  'the first cell': [
    [0, 0],
    [0, 0],
  ],
  'four cells': [
    [1, 1],
    [2, 2],
  ],
  'a column': [
    [0, 2],
    [2, 2],
  ],
};

const red = '#FF0000';
const inHead = { pos: 1, column: 1 };
/**
 * The lookahead drops a name that holds `fitnote`, `content` or `moreaction` or ends in `menu`,
 * even if it also holds `table`.
 */
const ofTables = commandNames.filter(name =>
  // The room that the note has isn't the same everywhere.
  /^(?!.*(?:fitnote|content|moreaction|menu$)).*(?:table|columnhead)/.test(name),
);
/**
 * The first pattern that matches decides, so a narrower one must stand before a wider one. White
 * is given in both cases of letters, and an empty string is tried as a colour and as a width.
 */
const tableValues: [names: RegExp, values: unknown[]][] = [
  [/^insert.*(?:col|row)$/, ['before', 'after']],
  [/^merge/, [true, false]],
  [/tablealign$/, ['right', 'left']],
  [/verticalalign/, ['middle', 'top', 'elsewhere']],
  [/horizontalalign/, ['center', 'left']],
  [/borderwidth$/, ['2', '']],
  [/(?:border|cell)color$/, [red, '#FFFFFF', '#ffffff', '']],
  [/cellheader/, [{ index: 1 }, { applyAll: true }].map(info => ({ color: red, info }))],
  [/^columnhead/, [{ ...inHead, color: red, align: 'left', fontSize: 20, name: 'N' }]],
];
/**
 * A name that no pattern matches is run once, with its value from `values`.
 */
const valueInTables = (name: string) =>
  tableValues.find(([names]) => names.test(name))?.[1] ?? [values[name]];

/**
 * Without `trim` the line breaks at both ends would add empty names to the list.
 */
const ofText = `
  italic underline strikethrough subscript fontname forecolor lowercase capitalize
  justifyleft justifyright justifyfull insertLine placeinsertblock insertEmptyBlockToTop convertblock deleteblock
  insertBaiduPanContent resources attachmentstatuschanged codeblockSetting languageselect
`
  .trim()
  .split(/\s+/);

/** Lines that have each format, and boxes. */
const dressed =
  '<div style="text-align: center;"><vq-todo checked="true"/>a<b>b</b><i>c</i><u>d</u><s>e</s><sub>f</sub><code>g</code>' +
  '<span style="font-size: 24px;">h</span><span style="color: #FF0000;">i</span>' +
  '<span style="background-color: #FFF199;">j</span><span style="font-family: Serif;">k</span>' +
  '<a href="http://a.test/">l</a></div>' +
  '<div style="margin-left: 40px;"><vq-todo checked="false"/><b>m n</b></div><div>o</div>';
/** What a host may send to these, and each of them for the second time. */
const textValues: { [name: string]: unknown[] } = {
  ...Object.fromEntries(
    `bold italic underline strikethrough subscript superscript code uppercase removeformat unlink indent outdent
     justifyleft justifycenter blockquote callout codeblock insertorderedlist insertunorderedlist`
      .split(/\s+/)
      .map(name => [name, [undefined]]),
  ),
  inserttodolist: [undefined, true],
  inserttodo: [undefined, 'toggle'],
  controltodos: [undefined, 'on', 'off'],
  createlink: ['http://b.test/', { url: 'http://b.test/', title: 'B' }],
  insertLine: [{ position: 'after', content: 'x' }],
  heading: ['p', 'h3'],
  lineheight: ['1', '1.5', ''],
  fontname: ['', 'system', 'Serif'],
  fontsize: ['', '24', '9'],
  forecolor: ['', red],
  highlight: ['transparent', '#FFF199'],
};

/**
 * Runs each command with each of its values from the same start, and returns a line for each run
 * that changed the described state. By default a command has one value, the one in `values`.
 */
function changes(
  doc: Node,
  selection: Selection,
  names: readonly string[],
  valuesOf = (name: string): unknown[] => [values[name]],
): string[] {
  const lines: string[] = [];
  for (const name of names)
    for (const value of valuesOf(name)) {
      // The document is shown anew for each run, so that no command starts from what the one
      // before it has left.
      const view = showDoc(doc, selection);
      view.focus();
      const before = describeState(view.state);
      // The command gets a copy, as the values are shared between places and one that it altered
      // would spoil later runs.
      vq().execCommand(name as never, structuredClone(value) as never);
      // Throws when a command has left content that the schema does not allow, even if the
      // description would look right.
      view.state.doc.check();
      const after = describeState(view.state);
      // The value is written out where it differs from the usual one: `fontname` with `system` is
      // recorded as `fontname "system"`, unless that is its entry in `values`.
      const given = value === values[name] ? '' : ` ${JSON.stringify(value)}`;
      if (after !== before) lines.push(`  ${name}${given}: ${describeChange(before, after)}`);
    }
  return lines;
}

// In one turn: nothing that is fetched or drawn later comes between.
test('what each command changes is as recorded', { timeout: 600_000 }, async () => {
  // What was chosen last in other notes.
  vi.spyOn(localStore, 'getItem').mockReturnValue(null);
  const { schema } = getEditorInstance()!.view.state;
  const lines: string[] = [];
  for (const [place, given] of Object.entries(places)) {
    // Rebuilt from JSON with the open editor's schema, since nodes made with another schema's
    // types can't be used in its document. The selection is then resolved in the new document.
    const doc = schema.nodeFromJSON(given.$from.doc.toJSON());
    lines.push('', place, ...changes(doc, Selection.fromJSON(doc, given.toJSON()), ofText));
  }
  const doc = generateNoteDoc(`<vq-note>${dressed}</vq-note>`, schema);
  // Positions in the document that `dressed` makes. `content.size - 1` lies just before the
  // closing boundary of the last line, at the end of its text.
  const ends = {
    'a caret': [4, 4],
    'some letters': [3, 7],
    'a line': [1, 14],
    'all lines': [1, doc.content.size - 1],
  };
  for (const [place, [from, to]] of Object.entries(ends)) {
    const selection = TextSelection.create(doc, from, to);
    // The starting state is recorded too, so that a shift of these positions against the text
    // shows in the record.
    lines.push('', `${place} with formats: ${describeState(EditorState.create({ doc, selection }))}`);
    lines.push(...changes(doc, selection, Object.keys(textValues), name => textValues[name]));
  }
  for (const [kind, table] of Object.entries(tables)) {
    const doc = generateNoteDoc(`<vq-note>${table}<div>end</div></vq-note>`, schema);
    const { map, width } = TableMap.get(doc.firstChild!);
    // Commands named for smart tables or column heads run in the smart table, and the others in
    // the plain one.
    const own = ofTables.filter(name => /smart|columnhead/.test(name) === (kind === 'smart'));
    for (const [area, cells] of Object.entries(areas)) {
      // `map` lists cell positions row by row: with a width of 3, row 1 and column 1 is entry 4.
      // They are counted from inside the table, which itself stands at 0, hence the 1 added.
      const [first, last] = cells.map(([row, column]) => 1 + map[row * width + column]);
      // An area with one entry leaves `last` undefined and gives a caret in the cell's text. `the
      // first cell` names its cell twice, and so becomes a cell selection of a single cell.
      const selection =
        last === undefined ? TextSelection.create(doc, first + 3) : CellSelection.create(doc, first, last);
      lines.push('', `${area} of a ${kind} table`, ...changes(doc, selection, own, valueInTables));
    }
  }
  // `trim` removes the blank line that the first heading brings, and one line break is put at the
  // end.
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyChange.txt');
});
