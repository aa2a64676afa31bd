/** Tables with each kind of cell: what one says is what was put there, whatever is done around it. */
import fc from 'fast-check';
import { history, undo, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { CellSelection, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, expect, test, vi } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { editorStore } from '../../base/store/editorStore';
import { type CellTypeInfo, typingCellTypes } from '../../base/tables/cellTypeInfo';
import { headInfosOf } from '../../base/tables/headInfos';
import { block, openNote, p } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { columnTitleRequest } from '../commands/columnHeadCommands';
import { pasteIntoCells } from '../shared/moving/cellGrid';
import { deleteColumns, deleteRows, insertColumn, insertRow } from '../shared/tableStructure';
import { typeOverCells } from '../shared/typeOverCells';
import { tablesFeature } from '../tablesFeature';
import { smartTableDropHandler } from './smartTableDragDrop';

// Every property run opens an editor and applies up to six steps, which can take far longer than
// the usual limit.
vi.setConfig({ testTimeout: 120_000 });

/**
 * The helpers below read this variable, so a test has to assign it before it calls `table`,
 * `select` or `saidNow`.
 */
let view: EditorView;
beforeEach(() => {
  // The picker test switches the platform, so each test starts again from web.
  platform.init('web');
  standingNote();
});

const titles = ['A', 'B', 'C', 'D'];
/**
 * Option number n belongs to row n: the single select of row 2 holds 'C'.
 */
const options = titles.map(title => ({ title, color: 'red', backgroundColor: 'blue' }));
/**
 * Months count from 0, so row 0 stands for 1 February 2020 in local time.
 */
const day = (row: number) => new Date(2020, 1, 1 + row).getTime();

/** What the cells of a column hold, by their rows. A date that nobody has looked at yet has written no text. */
const kinds: Record<string, (row: number) => [content: Node, attrs?: object]> = {
  text: row => [p(`word ${row}`)],
  number: row => [p(`${row}.5`)],
  singleSelect: row => [p(block('capsuletext', options[row]))],
  // Row 0 holds no capsule and row 3 holds three, so an empty choice is covered too.
  multipleSelect: row => [p(...options.slice(0, row).map(option => block('capsuletext', option)))],
  member: row => [p(block('membercapsule', { name: `Ann ${row}`, uuid: String(row) }))],
  checkBox: row => [p(block('todo', { checked: row % 2 > 0 }))],
  // The paragraph is empty on purpose; the date is in the attribute alone.
  date: row => [p(), { cellValue: String(day(row)) }],
  attachment: row => [block('file', { hash: `h${row}` })],
  degree: row => [p(String(row))],
  progressBar: row => [p(String(row * 10))],
};

/**
 * Four rows, one per title, and one column per type. Each head is titled with its type's name, by
 * which the last test finds the column again.
 */
function filledTable(types: readonly string[]): Node {
  const headInfos = types.map(text => ({ style: {}, text, cellStyle: {}, countType: 'count' }));
  const rows = titles.map((_, row) =>
    types.map(type => {
      const [content, attrs] = kinds[type](row);
      return block('td', { typeInfo: { type, data: { options } } as CellTypeInfo, ...attrs }, content);
    }),
  );
  return block(
    'smarttable',
    { headInfos, cols: types.map(() => ({ width: 190 })) },
    ...rows.map(row => block('tr', {}, ...row)),
  );
}

/**
 * The table is the first node of the note, which is why the commands below get 0 as its position.
 */
const table = () => view.state.doc.firstChild!;

/**
 * A date is told by its attribute, because its text may not have been written yet. Other cells
 * give their text and then their leaves: Ann of row 2 reads 'membercapsule Ann 2'. Destructuring
 * the rest of a node keeps its own properties only; `content` is one of them, while getters are
 * lost.
 */
function said({ attrs, textContent, ...cell }: Node): string {
  if (attrs.cellValue) return `date ${attrs.cellValue}`;
  const leaves: string[] = [];
  cell.content.descendants(({ isLeaf, isText, type, attrs: own }) => {
    // `??` passes over missing attributes but keeps `false`, so an unticked box is told as well.
    if (isLeaf && !isText) leaves.push(`${type.name} ${own.title ?? own.name ?? own.hash ?? own.checked}`);
  });
  return [textContent, ...leaves].join(' ').trim();
}

const saidNow = () => table().children.map(row => row.children.map(said));
/**
 * The map counts from inside the table; 1 steps over the table's opening token at position 0.
 */
const cellAt = (row: number, column: number) => 1 + TableMap.get(table()).positionAt(row, column, table());
/**
 * Both corners are given as row and column, and both belong to the selection.
 */
const select = (from: [number, number], to: [number, number]) =>
  view.dispatch(
    view.state.tr.setSelection(CellSelection.create(view.state.doc, cellAt(...from), cellAt(...to))),
  );

/**
 * Raw numbers only: the test reduces them by the table's size at each step, so they stay in range
 * whatever earlier steps have added or removed.
 */
const steps = fc.array(
  fc.record({
    act: fc.constantFrom('row', 'column', 'delete', 'move', 'move column', 'copy', 'cut', 'type', 'bring'),
    from: fc.nat(9),
    to: fc.nat(9),
    end: fc.nat(9),
  }),
  { minLength: 1, maxLength: 6 },
);

test('cells of every kind say the same in their places, each is there once, and undo brings all back', () => {
  fc.assert(
    fc.property(fc.subarray(Object.keys(kinds), { minLength: 3, maxLength: 5 }), steps, (types, row) => {
      view = openNote([tablesFeature], [filledTable(types), p('after')], [history({ newGroupDelay: 0 })]);
      // Taken after opening, so whatever the editor fills in on opening belongs to the state that
      // undo must restore.
      const start = saidNow();
      for (const { act, ...places } of row) {
        const before = saidNow();
        const [height, width] = [before.length, before[0].length];
        const isColumn = act.endsWith('column');
        const count = isColumn ? width : height;
        // `from` is an existing line, `to` a gap between lines, of which there is one more. With
        // four rows, `from` runs from 0 to 3 and `to` from 0 to 4, where 4 is the end.
        const from = places.from % count;
        const to = places.to % (count + 1);
        const { tr } = view.state;
        let expected = before;
        if (act === 'bring') {
          // The same node goes out and comes back in two transactions, so `expected` remains
          // `before`.
          const moved = table();
          view.dispatch(tr.delete(0, moved.nodeSize));
          view.dispatch(view.state.tr.insert(0, moved));
        } else if (act === 'row') {
          view.dispatch(insertRow(tr, 0, to));
          // What a new line says is taken from the result; the check is about the old cells around
          // it.
          expected = before.toSpliced(to, 0, saidNow()[to]);
        } else if (act === 'column') {
          view.dispatch(insertColumn(tr, 0, to));
          expected = before.map((cells, i) => cells.toSpliced(to, 0, saidNow()[i][to]));
        } else if (act === 'delete') {
          // Rows go while there are more than two, then columns. At that point `from` is 0 or 1,
          // as it was reduced by the height, and the width check leaves at least one column. So
          // the table keeps two rows or more, on which the pasting below relies.
          const isRow = height > 2;
          if (isRow) deleteRows(tr, 0, from, from + 1);
          else if (width > from + 1) deleteColumns(tr, 0, from, from + 1);
          else continue;
          view.dispatch(tr);
          expected = isRow ? before.toSpliced(from, 1) : before.map(cells => cells.toSpliced(from, 1));
        } else if (act.startsWith('move')) {
          // Selects the whole line, since the selection's content is the slice that is dropped.
          select(isColumn ? [0, from] : [from, 0], isColumn ? [height - 1, from] : [from, width - 1]);
          // Stands for what the start of a drag leaves on the view. Only a moved column brings its
          // head along.
          const drag = {
            move: true,
            tableDrag: isColumn ? 'column' : 'row',
            tableDropPos: 0,
            tableDropIndex: to,
            tableHeadInfos: isColumn ? [headInfosOf(table())[from]] : undefined,
          };
          Object.assign(view, { dragging: drag });
          smartTableDropHandler(view, { left: 0, top: 0 }, view.state.selection.content(), drag as never);
          // The gap was counted with the line still in place. Moving row 1 of a, b, c, d to gap 3
          // takes out b, so the gap becomes 2 and the result is a, c, b, d.
          const place = to > from ? to - 1 : to;
          const move = <Line>(lines: Line[]) => lines.toSpliced(from, 1).toSpliced(place, 0, lines[from]);
          expected = isColumn ? before.map(move) : move(before);
        } else if (act === 'type') {
          // The two rows are drawn in any order, so they are sorted; the selection runs from
          // column 0 to `right`.
          const [top, bottom] = [from, places.end % height].sort((a, b) => a - b);
          const right = places.to % width;
          // Tells for each column whether its type takes typed text; the others must keep their
          // content.
          const typed = table().firstChild!.children.map(({ attrs }) =>
            typingCellTypes.includes(attrs.typeInfo.type),
          );
          select([top, 0], [bottom, right]);
          typeOverCells(view, 'x');
          // If the right-hand column takes text, the letter lands in the bottom right cell,
          // otherwise in the top row of the first column that does. With typed columns 0 and 2,
          // `right` 1 and rows 1 to 2, it lands in row 1, column 0, and row 2 of that column is
          // emptied. With no such column, nothing changes.
          const last = typed[right] ? right : typed.indexOf(true);
          expected = before.map((cells, i) =>
            cells.map((text, j) => {
              if (i < top || i > bottom || j > right || !typed[j]) return text;
              const isWritten = typed[right] ? i === bottom && j === right : i === top && j === last;
              return isWritten ? 'x' : '';
            }),
          );
        } else {
          // A cut takes one row away, and the paste needs two to select.
          if (height < 3) continue;
          select([from, 0], [from, width - 1]);
          const copied = view.state.selection.content();
          const kept = act === 'cut' ? before.toSpliced(from, 1) : before;
          if (act === 'cut') {
            deleteRows(tr, 0, from, from + 1);
            view.dispatch(tr);
          }
          // Keeps `top + 1` inside the table: with four rows left, `top` is at most 2.
          const top = places.to % (kept.length - 1);
          select([top, 0], [top + 1, width - 1]);
          pasteIntoCells(view, copied);
          // One copied row fills both selected rows, so it is expected twice.
          expected = kept.toSpliced(top, 2, before[from], before[from]);
        }
        // Throws if the document breaks its schema.
        view.state.doc.check();
        expect(saidNow(), act).toEqual(expected);
        // Pickers and others' changes find a cell by its name.
        const names = table().children.flatMap(({ children }) => children.map(({ attrs }) => attrs.blockId));
        expect(new Set(names).size, act).toBe(names.length);
      }
      // Goes on until nothing is left to undo, however the history has grouped the steps.
      while (undoDepth(view.state)) undo(view.state, view.dispatch);
      expect(saidNow()).toEqual(start);
      view.destroy();
    }),
    { numRuns: 60 },
  );
});

/** What a picker tells of its choice, and what the cell says then. */
const picks: Record<string, [report: unknown, said: string]> = {
  singleSelect: [{ selectedOptions: [options[3]], allOptions: options }, 'capsuletext D'],
  multipleSelect: [{ selectedOptions: [options[3]], allOptions: options }, 'capsuletext D'],
  member: [{ selectedOptions: [{ name: 'Bob', uuid: 'b' }] }, 'membercapsule Bob'],
  date: [day(9), `date ${day(9)}`],
  progressBar: [77, '77'],
};
/**
 * A short real wait, in which pending timers and promises can run.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 5));

/**
 * A popup reports its choice through one of these; `openPicker` takes `onChange` where it exists.
 */
interface Picker {
  onChange?: (report: unknown) => void;
  onClose?: (report: unknown) => void;
}

/** Opens the picker of a cell, and answers how it is confirmed with a choice. */
async function openPicker(type: string, row: number, column: number): Promise<(report: unknown) => void> {
  const cell = view.nodeDOM(cellAt(row, column)) as HTMLElement;
  cell.querySelector<HTMLElement>('.contentDOM')!.click();
  const { contact, tableSelect, timepicker } = editorStore.getState();
  if (platform.getIsMobileClient()) {
    // Reads the store at every use, so confirming deals with the sheet as it is then and not as it
    // was at opening.
    const sheet = () => editorStore.getState().mobileContainer.menus;
    await expect.poll(() => sheet().state).toBe('on');
    return report => {
      const { onChange, onFinish } = sheet().mapStateToProps(editorStore.getState()) as {
        onChange: (report: unknown) => void;
        onFinish: (run: () => void) => void;
      };
      // Some tell their last choice only when they are asked for it.
      onFinish(() => onChange(report));
      // Pressing the button is what confirms, so the choice has to be handed over before.
      sheet().rightButtonConfig!.handler();
    };
  }
  // Members and dates have popups of their own in the store, and other types share `tableSelect`.
  // The state is read straight after the click, and the last popup is the one just opened.
  const { popups } = { member: contact, date: timepicker }[type] ?? tableSelect;
  const picker = Object.values(popups).at(-1) as unknown as Picker;
  return (picker.onChange ?? picker.onClose)!;
}

/**
 * What may happen to the table between opening a picker and confirming it. The clicked cell is in
 * row 1, column 1, so these shift it, move it, or remove it.
 */
const meanwhile: Record<string, (tr: EditorView['state']['tr']) => unknown> = {
  nothing: () => {},
  'a row above': tr => insertRow(tr, 0, 0),
  'a column before': tr => insertColumn(tr, 0, 0),
  'no row above': tr => deleteRows(tr, 0, 0, 1),
  'another place for the row': tr => {
    // Row 1 is taken out and put back at the end. The end is measured on `tr.doc`, which no longer
    // has the row; one less than the table's size is just before its closing token.
    const row = table().child(1);
    const pos = 1 + table().child(0).nodeSize;
    tr.delete(pos, pos + row.nodeSize).insert(tr.doc.firstChild!.nodeSize - 1, row);
  },
  'its row is gone': tr => deleteRows(tr, 0, 1, 2),
};

test.each(['web', 'android'])(
  'what is picked goes to the cell that was clicked, wherever that is by then: %s',
  async client => {
    platform.init(client);
    editorConfig.init({ env: { client }, rte: {}, user: {} } as never);
    for (const [type, [report, expected]] of Object.entries(picks)) {
      if (type === 'progressBar' && client === 'web') continue;
      for (const [what, change] of Object.entries(meanwhile)) {
        view = openNote([tablesFeature], [filledTable(['text', type]), p('after')], [history()]);
        await settle();
        // The cell's name is what identifies it later, as its place may change.
        const name = table().child(1).child(1).attrs.blockId;
        const confirm = await openPicker(type, 1, 1);
        const { tr } = view.state;
        change(tr);
        // 'nothing' leaves the transaction without steps, and no dispatch happens.
        if (tr.docChanged) view.dispatch(tr);
        await settle();
        const cells = () =>
          new Map(
            table().children.flatMap(({ children }) =>
              children.map(cell => [cell.attrs.blockId, said(cell)]),
            ),
          );
        // Taken after the change, so the comparison is about the pick alone.
        const before = cells();
        confirm(report);
        await settle();
        // If the cell is gone, the expectation stays as it was: the pick must not land in any
        // other cell.
        if (before.has(name)) before.set(name, expected);
        expect(cells(), `${type}, ${what}`).toEqual(before);
        view.destroy();
      }
    }
  },
);

test('what the host says of a column’s title goes to that column, wherever it is by then', () => {
  for (const [what, change] of Object.entries(meanwhile)) {
    view = openNote([tablesFeature], [filledTable(['text', 'date', 'number']), p('after')], [history()]);
    // The request is made before the change and its values are sent back as they were, so the
    // command has to find the column from them. After 'a column before', the date column is at
    // index 2 instead of 1.
    const { pos, column } = columnTitleRequest(table(), 0, 1);
    const { tr } = view.state;
    change(tr);
    view.dispatch(tr);
    const titlesNow = () => headInfosOf(table()).map(({ text }) => text);
    const expected = titlesNow().map(text => (text === 'date' ? 'new' : text));
    const value = { pos, column, name: 'new' };
    const { state, dispatch } = view;
    tablesFeature.commands!.columnheadername!.execCommand!({
      name: 'columnheadername',
      value,
      state,
      dispatch,
      view,
    });
    expect(titlesNow(), what).toEqual(expected);
    view.destroy();
  }
});
