/*
 * Applies each change to the table at position 0, once for a plain table and once for a smart one,
 * and compares the starting document's JSON from before and after. Undo needs that document
 * intact, so a change that wrote into a shared node or array, instead of building new ones, fails
 * here.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, type Transaction } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { applyColumnWidths, clearCellWidths, setTableColumns } from '../../base/tables/columnWidths';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { p, schema } from '../../base/testing/noteView';
import { createTable } from '../commands/insertTableCommand';
import { deleteColumns, deleteRows, insertColumn, insertRow, setColumnTypeInfo } from './tableStructure';

/**
 * Each change edits the transaction it is given; what it returns is ignored.
 */
const changes: Record<string, (tr: Transaction) => unknown> = {
  'other widths': tr => applyColumnWidths(tr, tr.doc.resolve(0), [{ col: 1, width: 222 }]),
  'no widths of cells': tr => clearCellWidths(tr, tr.doc.resolve(0)),
  'other columns': tr => setTableColumns(tr, 0, [{ width: 50 }, { width: 60 }, { width: 70 }]),
  'a new column': tr => insertColumn(tr, 0, 1),
  'a new row': tr => insertRow(tr, 0, 1),
  'a column less': tr => deleteColumns(tr, 0, 0, 1),
  'a row less': tr => deleteRows(tr, 0, 0, 1),
  'another type': tr => setColumnTypeInfo(tr, 0, 1, { type: 'number', data: {} }),
};

test.each(Object.entries(changes))(
  'a table that gets %s leaves the one before as it was, for undo',
  (_, change) => {
    for (const create of [createTable, createSmartTable]) {
      const made = EditorState.create({
        doc: schema.node('doc', null, [create(schema, { rows: 3, columns: 3 }), p()]),
      }).tr;
      // The widths 100, 101 and 102 give the change that clears cell widths something to clear.
      const widths = [0, 1, 2].map(col => ({ col, width: 100 + col }));
      const doc: Node = applyColumnWidths(made, made.doc.resolve(0), widths).doc;
      const before = JSON.stringify(doc);
      const { tr } = EditorState.create({ doc });
      change(tr);
      // A change that did nothing would pass the next check, so it has to show an effect first.
      expect(JSON.stringify(tr.doc)).not.toBe(before);
      expect(JSON.stringify(doc)).toBe(before);
    }
  },
);
