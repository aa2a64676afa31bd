import { afterEach, beforeEach, expect, it } from 'vitest';
import { platform } from '../../base/config/platform';
import { pluginsOf } from '../../base/editor/EditorFeature';
import { kordoL10n } from '../../base/l10n/localizer';
import type { CellTypeInfo } from '../../base/tables/cellTypeInfo';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { block, p, schema } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { type Client, closeAll, openShared, started, synchronize } from '../../collab/testing/testClients';
import { optionsIn } from '../cells/cellValues';
import { setColumnType } from '../cells/setColumnType';
import {
  columnSettings,
  deleteColumns,
  getColumnCellOffsets,
  insertColumn,
  insertRow,
  setColumnTypeInfo,
} from '../shared/tableStructure';
import { tablesFeature } from '../tablesFeature';

beforeEach(() => {
  platform.init('web');
  kordoL10n.setLocale('en');
  standingNote();
});
afterEach(closeAll);

async function pair(): Promise<[Client, Client]> {
  const table = createSmartTable(schema, { rows: 3, columns: 3 });
  const clients = [[table, p('end')], []].map(blocks => openShared(blocks, pluginsOf(tablesFeature)));
  for (const { view } of clients) view.setProps({ nodeViews: tablesFeature.nodeViews });
  await started();
  synchronize(...clients);
  await started();
  synchronize(...clients);
  return clients as [Client, Client];
}

const widths = ({ view }: Client) => view.state.doc.firstChild!.content.content.map(row => row.childCount);

/** The cells of each page answer what they are shown, again and again. */
async function settle(...clients: Client[]): Promise<void> {
  for (let round = 0; round < 6; round++) {
    synchronize(...clients);
    await started();
    await started();
  }
}

it.each(['text', 'degree'])(
  'a table of %s cells grows by one column when a row and a column are added at once',
  async type => {
    const [a, b] = await pair();
    const { tr } = a.view.state;
    for (const column of [0, 1, 2]) setColumnTypeInfo(tr, 0, column, { type, data: {} } as never);
    a.view.dispatch(tr);
    await settle(a, b);
    a.view.dispatch(insertColumn(a.view.state.tr, 0, 1));
    b.view.dispatch(insertRow(b.view.state.tr, 0, 1));
    await settle(a, b);
    expect([widths(a), widths(b)]).toEqual([
      [4, 4, 4, 4],
      [4, 4, 4, 4],
    ]);
  },
);

it('a row keeps its cells under their columns when others come and go at the same time', async () => {
  const [a, b] = await pair();
  const { tr } = a.view.state;
  deleteColumns(tr, 0, 2, 3);
  a.view.dispatch(insertColumn(tr, 0, 0));
  b.view.dispatch(insertRow(b.view.state.tr, 0, 1));
  let second = 0;
  b.view.state.doc.firstChild!.forEach((_row, offset, index) => {
    if (index === 1) second = offset + 1;
  });
  b.view.dispatch(b.view.state.tr.insertText('x', second + 3));
  await settle(a, b);
  const texts = ({ view }: Client) =>
    view.state.doc.firstChild!.child(1).content.content.map(cell => cell.textContent);
  for (const client of [a, b]) {
    expect(widths(client)).toEqual([3, 3, 3, 3]);
    expect(texts(client)).toEqual(['', 'x', '']);
  }
});

it('keeps the options that two add to a column at once, and their cells', async () => {
  const [a, b] = await pair();
  const typed = (title: string): CellTypeInfo => ({
    type: 'singleSelect',
    data: { options: [{ title, color: '', backgroundColor: '' }] },
  });
  for (const [i, { view }] of [a, b].entries()) {
    const title = 'AB'[i];
    const { tr } = view.state;
    setColumnTypeInfo(tr, 0, 0, typed(title));
    const offset = getColumnCellOffsets(tr.doc.firstChild!, 0)[i];
    view.dispatch(tr.insert(offset + 3, block('capsuletext', { title })));
  }
  await settle(a, b);
  const titles = ({ view }: Client) =>
    columnSettings(view.state.doc.firstChild!, 0).data.options!.map(({ title }) => title);
  expect([a, b].map(client => titles(client).sort())).toEqual([
    ['A', 'B'],
    ['A', 'B'],
  ]);
  // Another setting, chosen while only one option was shown, takes none away.
  setColumnType(a.view, 0, 0, { ...typed('A'), type: 'multipleSelect' }, typed('A'));
  expect(titles(a).sort()).toEqual(['A', 'B']);
  expect(optionsIn(a.view.state.doc).map(({ title }) => title)).toEqual(['A', 'B']);
});
