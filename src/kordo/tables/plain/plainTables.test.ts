/*
 * Runs the commands, selection rules and drops of plain tables on an editor view in a real
 * browser. `open` puts a new note into the shared `view`, and the helpers read its current state
 * at each call, so it has to come first. Tests name a cell by its text: `at` and `cellAt` turn
 * that into positions, and `cells` writes a table back as one string to compare.
 */
import { history, redo, undo } from 'prosemirror-history';
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { NodeSelection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import {
  distributeColumns,
  fitColumnWidths,
  getColumnWidths,
  syncColumnWidths,
} from '../../base/tables/columnWidths';
import { block, openNote, p } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { typeText } from '../../base/writer/typeText';
import { cutSelected } from '../../clipboard/lastCut';
import { pasteIntoCells } from '../shared/moving/cellGrid';
import type { TableDrag } from '../shared/moving/tableDragDrop';
import { tablesFeature } from '../tablesFeature';
import { tableDropHandler } from './plainTableDragDrop';

let view: EditorView;
beforeEach(() => {
  platform.init('web');
  standingNote();
});

const td = (text = '', attrs: object = {}) => block('td', attrs, p(text));
/**
 * A string becomes a cell with one paragraph; a cell with attributes or other content is passed as
 * a node.
 */
const table = (rows: (string | Node)[][], attrs: object = {}) =>
  block(
    'table',
    attrs,
    ...rows.map(row => block('tr', {}, ...row.map(cell => (typeof cell === 'string' ? td(cell) : cell)))),
  );
const open = (...blocks: Node[]) => {
  view = openNote([tablesFeature], blocks, [history()]);
  return view;
};

/**
 * Matches only a text node that equals `text` as a whole, takes the last of several, and gives -1
 * if there is none. Texts that are looked up must therefore be unique in the note.
 */
function at(text: string): number {
  let found = -1;
  view.state.doc.descendants((node, pos) => {
    if (node.text === text) found = pos;
  });
  return found;
}
/**
 * One step back leaves the block and one more the cell, so a text at 5 has its cell at 3. This
 * holds only for text that begins the first block of its cell.
 */
const cellAt = (text: string) => at(text) - 2;
const caret = (text: string) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at(text))));
/**
 * In pixels of the window, a little to the right of where the text begins and halfway down its
 * line.
 */
function middleOf(text: string): [number, number] {
  const { left, top, bottom } = view.coordsAtPos(at(text));
  return [left + 2, (top + bottom) / 2];
}
const selectCells = (from: string, to = from) =>
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, cellAt(from), cellAt(to))));

/**
 * A name without a command gives undefined, so a test that expects `true` or `false` also proves
 * that the command exists.
 */
const run = (name: string, value?: unknown) =>
  tablesFeature.commands?.[name as 'mergecells']?.execCommand?.({
    name,
    value,
    state: view.state,
    dispatch: view.dispatch,
    view,
  });

/** Cells by row, those that are selected with a star. */
function cells(index = 0): string {
  const found: Node[] = [];
  view.state.doc.descendants(node => {
    if (node.type.name === 'table') found.push(node);
    return true;
  });
  const { selection } = view.state;
  // Nodes are compared by identity, which works since `forEachCell` hands out the nodes of this
  // very document.
  const selected = new Set<Node>();
  if (selection instanceof CellSelection) selection.forEachCell(cell => selected.add(cell));
  // Empty cells keep their separator: `c` and an empty cell make `c ` with a space at the end. A
  // merged cell is written once, in the row where it begins.
  const write = (row: Node) =>
    row.content.content.map(cell => cell.textContent + (selected.has(cell) ? '*' : '')).join(' ');
  return found[index]?.content.content.map(write).join(' / ') ?? 'none';
}
/**
 * The default is read anew at each call and expects the table to be the first block of the note.
 */
const widths = (node = view.state.doc.firstChild!) => getColumnWidths(node).map(({ width }) => width);
const cols = (...sizes: number[]) => ({ cols: sizes.map(width => ({ width })) });

describe('widths of columns', () => {
  // A width of 0 counts as missing: the middle column falls back to 60 from `cols`, while 100 and
  // 80 from the cell win over 50 and 70. With neither source, each column gets 130.
  it.each([
    [
      'are those of the first cells, then the record',
      { colspan: 3, colwidth: [100, 0, 80] },
      cols(50, 60, 70),
      [100, 60, 80],
    ],
    ['are the usual ones without any', { colspan: 3 }, {}, [130, 130, 130]],
  ])('%s', (_, cell, attrs, expected) => {
    const wide = table([[td('a', cell)], ['b', 'c', 'd']], attrs);
    expect(widths(wide)).toEqual(expected);
  });

  // 600 into 760 is a factor of 1.266…, and 126.6… and 253.3… are rounded down. Twenty columns
  // would get 38 each, but none goes below 48, so the table ends up at 960, wider than the room.
  it.each([
    [[100, 200, 300], 760, [126, 253, 380]],
    [Array(20).fill(130), 760, Array(20).fill(48)],
  ])('fit a room of their own accord: %j into %i', (sizes, room, expected) => {
    const node = table([sizes.map(String)], cols(...sizes));
    expect(fitColumnWidths(node, room).map(({ width }) => width)).toEqual(expected);
  });

  // Only columns 0 and 1 share, and the third keeps its 90. 100 and 161 average 130.5, which
  // becomes 131 for both; 40 and 50 average 45, which is raised to 48.
  it.each([
    [
      [100, 161, 90],
      [131, 131, 90],
    ],
    [
      [40, 50, 90],
      [48, 48, 90],
    ],
  ])('are shared: %j', (sizes, expected) => {
    expect(
      distributeColumns(table([['a', 'b', 'c']], cols(...sizes)), [0, 1])?.map(({ width }) => width),
    ).toEqual(expected);
  });

  it('agree after loading, and then nothing is left to do', () => {
    open(table([['a', 'b']], cols(100, 120)));
    const tr = syncColumnWidths(view.state.tr, view.state.doc.resolve(0));
    expect(tr.doc.firstChild!.attrs.width).toBe('220px');
    // The second pass starts from the result of the first. Steps in it would mean that the note
    // changes again each time it is checked.
    expect(syncColumnWidths(view.state.apply(tr).tr, tr.doc.resolve(0)).steps).toEqual([]);
  });
});

describe('commands', () => {
  it.each([
    ['deletetablecol', 'b', 'c', 'a* d* / e h', [10, 40]],
    ['deletetablecol', 'a', 'b', 'c* d* / g h', [30, 40]],
    ['deletetablerow', 'e', 'e', 'a* b c d', [10, 20, 30, 40]],
  ])('%s from %s to %s', (name, from, to, expected, sizes) => {
    open(
      table(
        [
          ['a', 'b', 'c', 'd'],
          ['e', 'f', 'g', 'h'],
        ],
        cols(10, 20, 30, 40),
      ),
      p('after'),
    );
    selectCells(from, to);
    run(name);
    expect(cells()).toBe(expected);
    expect(widths()).toEqual(sizes);
    // A single undo has to bring back cells and widths together, so the command must make both
    // changes as one event of the history. Stars are dropped, as the selection does not matter
    // here.
    undo(view.state, view.dispatch);
    expect(cells().replaceAll('*', '')).toBe('a b c d / e f g h');
    expect(widths()).toEqual([10, 20, 30, 40]);
  });

  // `m` and `d` reach down into the second row, which for that reason holds only `e`. When the row
  // of `c` is deleted, both move down and stand on either side of `e`. A row inserted behind it
  // gets just one empty cell, under `c`, because `m` and `d` grow across it.
  it.each([
    ['deletetablerow', undefined, 'm e d / f g h i'],
    ['inserttablerow', 'after', 'm c d /  / e / f g h i'],
  ])('%s %s beside merged cells keeps these, and each in its columns', (name, value, expected) => {
    const wide = td('m', { colspan: 2, rowspan: 2 });
    open(table([[wide, 'c', td('d', { rowspan: 2 })], ['e'], ['f', 'g', 'h', 'i']]), p('after'));
    caret('c');
    run(name, value);
    expect(cells()).toBe(expected);
  });

  // The typed `x` shows where the caret went: to the cell that moved up into the place, as from
  // `a` to `b`, or to the one before when the last column or row was deleted, as from `b` to `a`.
  // It comes behind the letter although `caret` stands in front of it.
  it.each([
    ['deletetablecol', 'a', 'bx / d'],
    ['deletetablecol', 'b', 'ax / c'],
    ['deletetablecol', 'd', 'a / cx'],
    ['deletetablerow', 'b', 'c dx'],
    ['deletetablerow', 'c', 'ax b'],
  ])(
    '%s, run while one writes in "%s", leaves the caret in the same place of the table',
    (name, text, expected) => {
      open(
        table([
          ['a', 'b'],
          ['c', 'd'],
        ]),
        p('after'),
      );
      caret(text);
      run(name);
      typeText(view, 'x');
      expect(cells()).toBe(expected);
    },
  );

  it('take the table when all its columns go', () => {
    open(table([['a', 'b']]), p('after'));
    selectCells('a', 'b');
    run('deletetablecol');
    expect(cells()).toBe('none');
  });

  it('merge cells and split them without losing a word', () => {
    open(
      table([
        ['a', 'b', 'c'],
        ['d', 'e', 'f'],
      ]),
    );
    selectCells('a', 'e');
    run('mergecells');
    expect(cells()).toBe('abde* c / f');
    // The same command splits when its value is `false`. All words stay in the first of the four
    // cells and the other three come back empty, which explains the runs of spaces in the expected
    // string.
    run('mergecells', false);
    expect(cells().replaceAll('*', '')).toBe('abde  c /   f');
    // Throws if a node breaks the schema, which the text of the cells would not show.
    view.state.doc.check();
  });

  // `step` reads `view.state` anew each time, since the redo needs the state that the undo has
  // left.
  it.each([
    ['the note has changed', () => view.dispatch(view.state.tr.insertText('!', at('after')))],
    ['the cut was undone and made again', () => [undo, redo].map(step => step(view.state, view.dispatch))],
  ])('paste what was cut over the same cells, though %s since', (_what, change) => {
    open(table([['a', 'b', 'c'], ['d', 'e', 'f'], 'ghi'.split('')]), p('after'));
    selectCells('a', 'e');
    const slice = view.state.selection.content();
    cutSelected(view, '');
    change();
    pasteIntoCells(view, slice);
    expect(cells()).toBe('a* b* c / d* e* f / g h i');
  });

  // The copy has three rows of two columns. Over one column only its first column is used, and a
  // third row is added whose other cell stays empty. Over all cells the whole copy goes in, again
  // with a new row. Over the first row alone only one row is pasted, so that `c d` below is not
  // overwritten.
  it.each([
    ['a column', 'a', 'c', '1* b / 2* d / 3* '],
    ['all cells', 'a', 'd', '1* x* / 2* y* / 3* z*'],
    ['a row above others', 'a', 'b', '1* x* / c d'],
  ])('paste more rows than there are over %s', (_what, from, to, expected) => {
    open(
      table([
        ['a', 'b'],
        ['c', 'd'],
      ]),
    );
    selectCells(from, to);
    const copied = table([
      ['1', 'x'],
      ['2', 'y'],
      ['3', 'z'],
    ]);
    pasteIntoCells(view, new Slice(Fragment.from(copied), 0, 0));
    expect(cells()).toBe(expected);
  });

  // The two spellings of white give different backgrounds, so the case of the letters counts, and
  // neither puts a colour on the text. The darker blue brings white text and the light grey dark
  // text. The colour may also come inside an object.
  it.each([
    ['#FFFFFF', '', undefined],
    ['#ffffff', '#ffffff', undefined],
    ['#0081c2', '#0081c2', '#FFFFFF'],
    [{ color: '#eaeaea' }, '#eaeaea', '#3C3C40'],
  ])('colour a cell with %j', (value, background, text) => {
    open(table([['a', 'b']]));
    caret('a');
    expect(run('tablecellcolor', value)).toBe(true);
    const cell = view.state.doc.nodeAt(cellAt('a'))!;
    expect(cell.attrs.backgroundColor).toBe(background);
    expect(cell.firstChild!.firstChild!.marks[0]?.attrs.color).toBe(text);
  });

  it('colour selected cells by the name of either kind, and no others', () => {
    open(table([['a', 'b']]));
    caret('a');
    // Under this name a bare caret is not enough, unlike `tablecellcolor` above; cells have to be
    // selected.
    run('smarttablecellcolor', '#0081c2');
    expect(view.state.doc.nodeAt(cellAt('a'))!.attrs.backgroundColor).toBeFalsy();
    selectCells('a', 'b');
    run('smarttablecellcolor', '#0081c2');
    for (const name of 'ab')
      expect(view.state.doc.nodeAt(cellAt(name))!.attrs.backgroundColor).toBe('#0081c2');
  });

  it('do nothing outside tables', () => {
    open(p('text'), table([['a']]));
    caret('text');
    // The name is compared along with the result so that a failure tells which command it was.
    for (const name of ['deletetable', 'deletetablecol', 'mergecells', 'tableverticalalign', 'tablefitnote'])
      expect([name, run(name)]).toEqual([name, false]);
  });
});

describe('the selection', () => {
  it('takes in a table that it reaches into', () => {
    open(
      p('before'),
      table([
        ['a', 'b'],
        ['c', 'd'],
      ]),
      p('after'),
    );
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(TextSelection.create(doc, at('before') + 2, at('c') + 1)));
    const { anchor, head } = view.state.selection;
    // One step before the text of the last paragraph is the gap directly behind the table. The
    // head has moved there from inside `c`, while the anchor stays where it was.
    expect([anchor, head]).toEqual([at('before') + 2, at('after') - 1]);
  });

  it.each([
    ['one cell', true, 'a* b'],
    ['that text for who only reads', false, 'a b'],
  ])('is %s when text in two was selected', (_, canWrite, expected) => {
    noteLives.current.access.setByHost(canWrite);
    open(table([['a', 'b']]));
    const { doc, tr } = view.state;
    // Reaches from in front of `a` to behind `b`. Who can write gets the cell where it began as a
    // cell selection; for a reader no cell becomes selected.
    view.dispatch(tr.setSelection(TextSelection.create(doc, at('a'), at('b') + 1)));
    expect(cells()).toBe(expected);
  });

  it('moves on by Tab and by the arrows', async () => {
    open(
      table([
        ['a', 'b'],
        ['c', 'd'],
      ]),
    );
    caret('a');
    await userEvent.keyboard('{End}{ArrowRight}x{ArrowDown}y');
    // `x` in front of `b` shows that the right arrow stopped at the start of the next cell. Where
    // the down arrow lands within `d` depends on the layout of the text, so both orders pass.
    expect(cells().replaceAll('*', '')).toMatch(/^a xb \/ c (yd|dy)$/);
  });

  it.each([
    ['a caret', 'd', 'a', 0],
    ['a selected word', 'c', 'b', 1],
  ])('leaves a table that begins and ends the note, from %s', async (_, last, first, length) => {
    open(
      table([
        ['a', 'b'],
        ['c', 'd'],
      ]),
    );
    const select = (text: string) => {
      const { doc, tr } = view.state;
      view.dispatch(tr.setSelection(TextSelection.create(doc, at(text), at(text) + length)));
    };
    select(last);
    await userEvent.keyboard('{ArrowDown}below');
    select(first);
    await userEvent.keyboard('{ArrowUp}above');
    // The note held nothing but the table, so both paragraphs were made by the arrow keys.
    expect(view.state.doc.content.content.map(({ type }) => type.name)).toEqual(['p', 'table', 'p']);
    expect(view.state.doc.textContent).toBe('aboveabcdbelow');
  });

  it('marks the table once, not for each key', () => {
    open(
      table([
        ['a', 'b'],
        ['c', 'd'],
      ]),
    );
    caret('a');
    const marks = () => {
      const specs: object[] = [];
      // The callback returns nothing, so `someProp` goes on through the decorations of all plugins
      // instead of stopping at the first. `find(0, 0)` asks for those that touch position 0, where
      // the table begins.
      view.someProp('decorations', decorations => {
        const source = decorations.call(view.props as never, view.state);
        source?.forEachSet(set => specs.push(...set.find(0, 0).map(({ spec }) => spec)));
      });
      return specs.filter(spec => 'headCell' in spec);
    };
    const [before] = marks();
    expect(before).toBeDefined();
    view.dispatch(view.state.tr.insertText('x'));
    // Compared by identity: an equal mark that was made anew for the typed letter would fail.
    expect(marks()[0]).toBe(before);
  });
});

it('mends a table that comes in with a cell missing', () => {
  open(p('text'));
  view.dispatch(view.state.tr.insert(0, table([['a', 'b'], ['c']])));
  // The space at the end is the added empty cell. No command was run; inserting the table was
  // enough.
  expect(cells()).toBe('a b / c ');
});

describe('dragging', () => {
  // The slice defaults to what is selected at the time of the call. `drag` is spread last, so a
  // test can override any of the other fields, even with undefined. `target` is the position of
  // the table that receives the drop.
  const drop = (drag: TableDrag, target: number, slice = view.state.selection.content()) => {
    Object.assign(view, { dragging: drag });
    return tableDropHandler(view, { left: 0, top: 0 }, slice, {
      tableType: 'table',
      move: true,
      tableDropPos: target,
      ...drag,
    });
  };

  it.each([
    ['column', 'a', 'd', 3, 'b c a* / e f d*'],
    ['column', 'b', 'e', 0, 'b* a c / e* d f'],
    ['column', 'b', 'e', 2, 'a b* c / d e* f'],
    ['row', 'a', 'c', 2, 'd e f / a* b* c*'],
  ] as const)('moves a %s from %s to line %s', (tableDrag, from, to, tableDropIndex, expected) => {
    open(
      table([
        ['a', 'b', 'c'],
        ['d', 'e', 'f'],
      ]),
    );
    selectCells(from, to);
    expect(drop({ tableDrag, tableDropIndex }, 0)).toBe(true);
    expect(cells()).toBe(expected);
    view.state.doc.check();
  });

  it('takes cells along as they are, whatever the text under the pointer would make of them', () => {
    open(table([[block('td', { colspan: 2 }, block('h', { level: 2 }, 'title'))], ['a', 'b']]));
    selectCells('title');
    const slice = view.state.selection.content();
    // Given as the slice of the drop, while the real cells travel in `drag.slice`. If this one
    // were used, the heading would come out as a paragraph, which the last check would notice.
    const suited = new Slice(Fragment.from(p('title')), 1, 1);
    expect(drop({ tableDrag: 'row', tableDropIndex: 2, slice }, 0, suited)).toBe(true);
    expect(cells()).toBe('a b / title*');
    expect(String(view.state.doc)).toContain('h("title")');
  });

  it('changes nothing when all columns are put where they are', () => {
    open(table([['a', 'b']]));
    selectCells('a', 'b');
    expect(drop({ tableDrag: 'column', tableDropIndex: 1 }, 0)).toBe(true);
    expect(cells()).toBe('a* b*');
  });

  it('parts no merged cell when a column is put where it is', () => {
    open(table([['a', 'b', 'c'], [td('wide', { colspan: 2 }), 'd'], 'efg'.split('')]));
    selectCells('b', 'f');
    const { doc } = view.state;
    expect(drop({ tableDrag: 'column', tableDropIndex: 1 }, 0)).toBe(true);
    // Compared by identity, so even a change that ends in an equal document would fail.
    expect(view.state.doc).toBe(doc);
  });

  it('takes a whole table into another one', () => {
    open(table([['a', 'b']]), table([['c', 'd']]), p('after'));
    selectCells('a', 'b');
    // The first table starts at 0, so its size is the position of the second. Once its columns
    // have all gone over, the emptied table is removed, and the second becomes the first.
    expect(drop({ tableDrag: 'column', tableDropIndex: 2 }, view.state.doc.firstChild!.nodeSize)).toBe(true);
    expect(cells()).toBe('c d a* b*');
    expect(cells(1)).toBe('none');
  });

  it('grows a table for the cells that are dropped at its edge', async () => {
    open(
      table([
        ['a', 'b'],
        ['c', 'd'],
      ]),
      table([
        ['x', 'y'],
        ['z', 'w'],
      ]),
    );
    selectCells('a', 'd');
    const slice = view.state.selection.content();
    // The browser lays cells out when they come into sight.
    await vi.waitFor(() => expect(document.elementFromPoint(...middleOf('w'))?.closest('td')).not.toBeNull());
    const { left, top } = view.coordsAtPos(at('w'));
    // Nothing can be dropped on the cells before the browser has found them to be in sight.
    await vi.waitUntil(() => view.posAtCoords({ left, top: top + 5 })?.pos === at('w'));
    expect(tableDropHandler(view, { left, top: top + 5 }, slice, { tableType: 'table', move: false })).toBe(
      true,
    );
    // The block of two by two starts at `w`, the last cell, so one column and one row are added.
    // `y` gets an empty cell to its right and `z` one below. As `move` is false, the first table
    // stays and this is still number 1.
    expect(cells(1)).toBe('x y  / z a* b* /  c* d*');
  });

  it('lets words go where they are dropped outside', () => {
    open(p('text'), table([['a']]));
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at('a'), at('a') + 1)));
    const words = new Slice(Fragment.from(view.state.schema.text('a')), 0, 0);
    const { left, top } = view.coordsAtPos(3);
    const answer = tableDropHandler(view, { left, top: top + 5 }, words, { move: true });
    // Here the answer carries a transaction instead of `true`.
    expect(answer).toEqual({ tr: expect.anything() });
  });

  it('leaves the drag of a table to others that hold none of its cells', () => {
    open(p('text'), table([['a']]));
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
    // The undefined type overrides the `table` that `drop` sets. The paragraph is 6 long, so the
    // target is the table behind it, and the drop is still declined.
    expect(drop({ tableType: undefined }, 6)).toBe(false);
  });
});
