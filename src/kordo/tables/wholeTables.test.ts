import { history, redo, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { platform } from '../base/config/platform';
import { createSmartTable } from '../base/tables/createSmartTable';
import { openNote, p, schema } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { generateNoteDoc } from '../base/vqml/generateNoteDoc';
import { getVQML } from '../base/vqml/vqmlWriter';
import { replaceText, textFragment, writeSoon } from './cells/behaviors/cellWrites';
import { createTable } from './commands/insertTableCommand';
import { pasteIntoCells } from './shared/cellGrid';
import { tablesFeature } from './tablesFeature';

vi.setConfig({ testTimeout: 120_000 });

let view: EditorView;
beforeEach(() => {
  platform.init('web');
  standingNote();
});
afterEach(() => view.destroy());

/** The same numbers for the same seed. */
function numbers(seed: number) {
  let state = seed * 2654435761;
  return (below: number) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 374761393) >>> 0;
    return state % below;
  };
}

const tableIn = (doc: Node) => doc.content.content.find(({ type }) => type.spec.tableRole === 'table');

function expectWhole(): void {
  const { doc } = view.state;
  doc.check();
  const table = tableIn(doc);
  if (!table) return;
  const map = TableMap.get(table);
  expect(map.problems).toBeNull();
  expect(table.attrs.cols).toHaveLength(map.width);
  if (table.type.name === 'smarttable') expect(table.attrs.headInfos).toHaveLength(map.width);
}

const words = (doc: Node) =>
  doc.textBetween(0, doc.content.size, ' ').split(/\s+/).filter(Boolean).sort().join(' ');

const shapeOf = (doc: Node) => {
  const cells: unknown[] = [];
  doc.descendants(({ type, attrs, textContent }) => {
    if (type.name === 'td') cells.push([attrs.colspan, attrs.rowspan, attrs.typeInfo.type, textContent]);
  });
  return cells;
};

const run = (name: string, value?: unknown) =>
  tablesFeature.commands?.[name as 'mergecells']?.execCommand?.({
    name,
    value,
    state: view.state,
    dispatch: view.dispatch,
    view,
  });

it.each([
  ['table', 'inserttablecol inserttablerow deletetablecol deletetablerow mergecells'],
  [
    'smarttable',
    'insertsmarttablecol insertsmarttablerow deletesmarttablecol deletesmarttablerow mergesmarttablecells',
  ],
])('a %s stays whole, and is saved as it is, whatever is done to it', (kind, commands) => {
  const [insertColumn, insertRow, deleteColumn, deleteRow, merge] = commands.split(' ');
  for (let seed = 1; seed <= 25; seed++) {
    const pick = numbers(seed);
    const create = kind === 'table' ? createTable : createSmartTable;
    const table = create(schema, { rows: 2 + pick(3), columns: 2 + pick(3) });
    view = openNote([tablesFeature], [table, p('after')], [history({ newGroupDelay: 0 })]);
    let word = 0;
    const cells = () => {
      const found: number[] = [];
      view.state.doc.descendants((node, pos) => {
        if (node.type.name === 'td') found.push(pos);
      });
      return found;
    };
    const done: string[] = [];
    for (let step = 0; step < 14 && tableIn(view.state.doc); step++) {
      const all = cells();
      const [from, to] = [all[pick(all.length)], all[pick(all.length)]];
      const select = () =>
        view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, from, to)));
      const before = words(view.state.doc);
      const action = pick(8);
      done.push(`${action}:${from}-${to}`);
      if (action < 5) select();
      if (action === 0) run(insertColumn, pick(2) ? 'before' : 'after');
      else if (action === 1) run(insertRow, pick(2) ? 'before' : 'after');
      else if (action === 2) run(merge, pick(3) > 0);
      else if (action === 3 && pick(2)) run(pick(2) ? deleteColumn : deleteRow);
      else if (action === 4) {
        const slice = view.state.selection.content();
        const target = cells()[pick(all.length)];
        view.dispatch(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(target + 2))));
        pasteIntoCells(view, slice);
      } else if (action === 5) undo(view.state, view.dispatch);
      else if (action === 6) redo(view.state, view.dispatch);
      else view.dispatch(view.state.tr.insertText(`w${++word} `, from + 2));
      try {
        expectWhole();
        if (action < 3) expect(words(view.state.doc)).toBe(before);
      } catch (error) {
        throw new Error(`seed ${seed} after ${done.join(' ')}: ${(error as Error).message}`);
      }
    }
    const { doc } = view.state;
    expect(shapeOf(generateNoteDoc(getVQML(doc, schema), schema))).toEqual(shapeOf(doc));
    view.destroy();
  }
});

it('writes into all cells that answer at once, however their texts grow', async () => {
  const table = createSmartTable(schema, { rows: 3, columns: 2 });
  view = openNote([tablesFeature], [table, p('after')]);
  const { map } = TableMap.get(view.state.doc.firstChild!);
  for (const [number, offset] of map.entries())
    writeSoon(view, {
      kind: 'undoable',
      getPos: () => 1 + offset,
      apply: (tr, pos, cell) => replaceText(tr, pos, cell, textFragment(view.state, 'x'.repeat(number))),
    });
  await new Promise(resolve => setTimeout(resolve));
  expect(shapeOf(view.state.doc).map(cell => (cell as string[])[3])).toEqual(
    map.map((_, number) => 'x'.repeat(number)),
  );
});
