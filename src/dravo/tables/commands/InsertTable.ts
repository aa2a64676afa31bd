/*
 * An editor command that creates a table from the given options, inserts it as a block, and then
 * selects its first cell and makes it active.
 */
import { convertDomToDarkMode } from '../../base/colours/darkmode';
import { allParagraphs, emptyParagraph } from '../../base/paragraphs/paragraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { setActive } from '../adornments/activeTable';
import { createTable, type TableOptions } from '../model/createTable';
import { cellsForNode } from '../model/findTables';
import { insertBlock, isBlockAllowed } from '../normalizing/insertBlock';

export class InsertTable extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertTable', 'inserttable');
  }

  override execCommandInternal(_: string, options: (TableOptions & { dark?: boolean }) | null = {}): boolean {
    const editor = this.editor!;
    const table = createTable(options ?? {});
    // Colours are converted in dark mode unless the options say that the table is dark already.
    if (isDarkmodeEnabled() && !options?.dark) convertDomToDarkMode(table);
    const cells = cellsForNode(table);
    // The cells are collected before insertion, and the callback fills their paragraphs with the
    // formatting that insertBlock passes in.
    insertBlock(editor, table, formatting => {
      for (const line of cells.flatMap(allParagraphs)) emptyParagraph(line, formatting);
    });
    const [first] = cells;
    editor.selection.selectStart(first);
    // This comes after the insertion because setActive looks up the table's frame, and it throws
    // if the cell lies outside the active table.
    setActive(table, first);
    return true;
  }

  override queryCommandEnabled(): boolean {
    return isBlockAllowed(this.editor!);
  }
}
