/** Each kind of cell becomes each other kind, and says so first where something of it would be gone. */
import { Fragment, type Node } from 'prosemirror-model';

import { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test } from 'vitest';
import type { CellTypeInfo } from '../../base/tables/cellTypeInfo';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { block, p, schema } from '../../base/testing/noteView';
import { cellTypeTable, mostOptions } from './cellTypes';
import { dateText, isEmpty } from './cellValues';
import { canTransformWithoutConfirm, carryCell, convertCell, pastedCell } from './convertCell';
import { setColumnType } from './setColumnType';

/**
 * Months count from zero, so this is 3 February 2020 at 04:05. The parts are local time, as is
 * what the cells show, so the test machine's zone doesn't matter.
 */
const made = new Date(2020, 1, 3, 4, 5).getTime();
const picked = new Date(2021, 5, 7, 8, 9).getTime();
const option = (title: string) => ({ title, color: 'red', backgroundColor: 'blue' });
/**
 * Every type gets the options, which only select columns read. With no dateFormat given, dateText
 * falls back to its default form with the time, the same as for an empty data object.
 */
const typeOf = (type: string): CellTypeInfo => ({ type, data: { options: ['A', 'B'].map(option) } });
const capsule = (title: string) => block('capsuletext', option(title));

/**
 * The third entry is spread over the cell's attributes; where it is missing, nothing is added.
 */
const contents: [type: string, content: Node[], attrs?: object][] = [
  ['text', [p('word')]],
  ['text', [p('12')]],
  ['text', [p('12'), p('5')]],
  ['text', [p('12 apples')]],
  ['text', [p('1'), block('image', { hash: 'h' })]],
  ['number', [p('-1.50')]],
  ['number', [p('many')]],
  ['percent', [p('12.5')]],
  ['currency', [p('1200')]],
  ['singleSelect', [p(capsule('A'))]],
  ['multipleSelect', [p(capsule('A'), capsule('B'))]],
  ['multipleSelect', [p(capsule('gone'))]],
  ['member', [p(block('membercapsule', { name: 'Ann', uuid: '1' }))]],
  ['checkBox', [p(block('todo', { checked: true }))]],
  // One that nobody has looked at yet hasn't written its text.
  ['date', [p()], { cellValue: String(picked) }],
  ['date', [p(dateText(picked, {}))], { cellValue: String(picked) }],
  ['attachment', [block('file', { hash: 'h' })]],
  ['degree', [p('3')]],
  ['progressBar', [p('70')]],
  // Merged with the cell beside them.
  ['degree', [p('3'), p('word')]],
  ['progressBar', [p('70'), block('image', { hash: 'h' })]],
  ['createTime', [p(dateText(made, {})), p('word')]],
];

/** All that a cell tells a reader; numbers by their value, a percent as the part that it is. */
function said(cell: Node, asTyped = false): string[] {
  const { typeInfo, cellValue } = cell.attrs;
  // The stored time counts, not the text, so a date cell whose text isn't written yet says the
  // same as one that shows it.
  if (typeInfo.type === 'date' && cellValue) return [new Date(Number(cellValue)).toDateString()];
  const parts: string[] = [];
  cell.descendants(({ text, isLeaf, type, attrs }) => {
    if (text) {
      // A date that has become text is brought to the form that a date cell gives above:
      // 2021年06月07日 08:09 turns into Mon Jun 07 2021. The time of day isn't compared.
      const day = /^(\d{4})\D(\d\d)\D(\d\d)/.exec(text);
      // A percent of 12.5 counts as 0.125, which is what convertCell writes for it in a number
      // column. Into text it goes as 12.5, hence asTyped. Words give NaN and stand for themselves.
      const value = Number(text) / (typeInfo.type === 'percent' && !asTyped ? 100 : 1);
      parts.push(
        day
          ? new Date(+day[1], +day[2] - 1, +day[3]).toDateString()
          : String(Number.isNaN(value) ? text : value),
      );
    } else if (isLeaf && type.isLeaf && !type.isTextblock)
      parts.push(`${type.name} ${attrs.title ?? attrs.name ?? attrs.hash ?? attrs.checked}`);
  });
  return parts;
}

test('a cell that becomes another kind unasked still says all that it said', () => {
  const lost: string[] = [];
  let asked = 0;
  for (const [from, content, attrs] of contents) {
    const cell = block('td', { typeInfo: typeOf(from), ...attrs }, ...content);
    for (const { type: to } of cellTypeTable) {
      if (to === from) continue;
      if (!canTransformWithoutConfirm(cell, typeOf(to))) {
        asked++;
        continue;
      }
      const next = convertCell(cell, typeOf(to), made);
      // Creating a node doesn't test its content against the schema; check throws if a conversion
      // put a block where none may stand.
      next.check();
      // The comparison goes one way: the new cell may say more, but each part of the old one has
      // to be there.
      const after = said(next);
      // Text stays as it was typed.
      if (said(cell, to === 'text').some(part => !after.includes(part)))
        lost.push(`${from} ${said(cell)} as ${to}: ${after}`);
      // Nor does a new cell keep a value that it doesn't show.
      if (next.attrs.cellValue && to !== 'date') lost.push(`${from} as ${to} keeps ${next.attrs.cellValue}`);
    }
  }
  expect(lost).toEqual([]);
  // With a check that hardly ever asks, or a list of cells cut short, this count would drop.
  expect(asked).toBeGreaterThan(50);
});

test.each([
  ['is converted', convertCell, 'text'],
  ['is pasted as text', pastedCell, 'text'],
  ['is pasted among choices', pastedCell, 'singleSelect'],
  ['comes among numbers with its row', carryCell, 'number'],
])('a date that %s says what one sees, though its text is another’s or missing', (_how, adapt, to) => {
  // The first text is the picked moment as a clock 18 hours ahead shows it, already on the next
  // day; the second is a cell not yet written. Both have to give way to cellValue.
  for (const text of ['2021年06月08日 02:09', '']) {
    const cell = block('td', { typeInfo: typeOf('date'), cellValue: String(picked) }, p(text));
    expect(adapt(cell, typeOf(to)).textContent).toBe(dateText(picked, {}));
  }
});

test.each(contents)(
  'other settings of its column leave a %s with %s what it holds',
  (type, content, attrs) => {
    // Here "gone" is an option too, since toSelect drops any capsule whose title the column lacks.
    const options = ['A', 'B', 'gone'].map(option);
    const cell = block('td', { typeInfo: typeOf(type), ...attrs }, ...content);
    const year = { options, dateFormat: 'YYYY', showTime: false };
    // The type stays, so convertCell leaves cellValue alone. A date now shows its year only, and
    // the way back below depends on that value.
    const next = convertCell(cell, { type, data: year } as CellTypeInfo, made);
    expect([next.attrs.cellValue, said(next)]).toEqual([cell.attrs.cellValue, said(cell)]);
    // Nor is anything gone that the first settings showed.
    const again = convertCell(next, { type, data: { options } } as CellTypeInfo, made);
    // A date without text gets it by the conversion, so its content rightly differs from the
    // start.
    if (cell.textContent) expect(again.content.eq(cell.content)).toBe(true);
  },
);

test.each([
  ['moved', carryCell],
  ['pasted', pastedCell],
])('an option that is %s into a column without room for another stays in its cell', (_how, adapt) => {
  // The list is full and has no A. Converting would drop the capsule; carryCell and fitCell, to
  // which pastedCell hands a cell without typed text, keep the content through keepsOptions.
  const options = Array.from({ length: mostOptions }, (_, i) => option(String(i)));
  for (const [from, to] of [
    ['singleSelect', 'singleSelect'],
    ['singleSelect', 'multipleSelect'],
  ]) {
    const cell = block('td', { typeInfo: typeOf(from) }, p(capsule('A')));
    expect(said(adapt(cell, { type: to, data: { options } }))).toEqual(['capsuletext A']);
  }
});

test.each(cellTypeTable.map(({ type }) => type))(
  'when a row was made is known in a column that becomes %s and back',
  type => {
    // The rows are a day apart, so a time taken from the wrong row shows.
    const created = [made, made + 86_400_000];
    const table = createSmartTable(schema, { rows: 2, columns: 1 });
    const rows = table.children.map((row, i) =>
      row.copy(row.content.replaceChild(0, schema.nodes.td.create({ createTime: String(created[i]) }, p()))),
    );
    let state = EditorState.create({ doc: schema.node('doc', null, [table.copy(Fragment.from(rows)), p()]) });
    const view = {
      editable: true,
      // A getter, because dispatch replaces the state: a plain property would keep showing
      // setColumnType the first one.
      get state() {
        return state;
      },
      dispatch(tr: EditorState['tr']) {
        state = state.apply(tr);
      },
    } as EditorView;
    const texts = () => state.doc.firstChild!.children.map(row => row.textContent);
    const shown = created.map(time => dateText(time, {}));
    // Types such as member empty the cell on the way, so the second createTime can't get its text
    // from what the cell held.
    for (const next of ['createTime', type, 'createTime']) {
      // Some clients leave the format empty.
      setColumnType(view, 0, 0, { type: next, data: { dateFormat: '' } });
      if (next === 'createTime' || next === 'date' || next === 'text') expect(texts(), next).toEqual(shown);
    }
    expect(isEmpty(state.doc.firstChild!.firstChild!.firstChild!)).toBe(false);
  },
);
