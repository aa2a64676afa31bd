/*
 * Creates a table from the given options, inserts it as a block at the editor's selection and puts
 * the caret in the first cell.
 */
import { SingleCommand } from '../../../base/plugins/SingleCommand';
import { createTable, type TableOptions } from '../model/createTable';
import { cellsForNode } from '../model/findTables';
import { insertBlock, isBlockAllowed } from '../normalizing/insertBlock';

export class InsertTable extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertTable', 'inserttable');
  }

  override execCommandInternal(_: string, options: (TableOptions & { dark?: boolean }) | null = {}): boolean {
    const editor = this.editor!;
    // The default parameter only replaces undefined. A null passes through it and becomes an empty
    // object here.
    const table = createTable(options ?? {});
    insertBlock(editor, table);
    const [first] = cellsForNode(table);
    editor.selectStart(first);
    return true;
  }

  override queryCommandEnabled(): boolean {
    return isBlockAllowed(this.editor!);
  }
}
