/*
 * Puts the size grid into a submenu box and runs the given command with the rows and columns
 * chosen, then closes the submenu.
 */
import { pageCommands } from '../../../base/editor/pageCommands';
import { closeSubmenu } from '../runToolbarItem';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { TableSizeGrid } from './TableSizeGrid';

/** Inserts a table of the size that is pointed at. */
export function TableSubmenu({ container, command }: SubmenuProps & { command: string }) {
  const insert = (rows: number, columns: number) => {
    // Run directly, since the size is known only from the cell clicked.
    pageCommands().execCommand(command, { rows, columns });
    closeSubmenu();
  };
  return (
    <SubmenuBox container={container}>
      <TableSizeGrid action={insert} />
    </SubmenuBox>
  );
}
