import { afterEach, beforeEach, expect, it } from 'vitest';
import { platform } from '../../base/config/platform';
import { pluginsOf } from '../../base/editor/EditorFeature';
import { kordoL10n } from '../../base/l10n/localizer';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { p, schema } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { type Client, closeAll, openShared, started, synchronize } from '../../collab/testing/testClients';
import { deleteColumns, insertColumn, insertRow, setColumnTypeInfo } from '../shared/tableStructure';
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

it('a table loses one column when a row is added while the column is deleted', async () => {
  const [a, b] = await pair();
  const { tr } = a.view.state;
  deleteColumns(tr, 0, 1, 2);
  a.view.dispatch(tr);
  b.view.dispatch(insertRow(b.view.state.tr, 0, 1));
  await settle(a, b);
  expect(widths(a)).toEqual(widths(b));
  expect(Math.max(...widths(a))).toBeLessThan(4);
});
