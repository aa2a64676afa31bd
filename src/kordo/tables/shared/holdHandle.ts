import type { EditorView } from 'prosemirror-view';

/** What the tables keep on the editing view for others. */
export interface TableFlags {
  /** Which handle is held: a drag that starts now is one of whole columns, rows or the table. */
  tableHandlePressed?: 'column' | 'row' | 'table' | null;
  /** A selected cell is held, which may become a drag. */
  isCellHeld?: boolean;
  /** A click right after a column was resized is no click on a cell. */
  endDragSmartTableColumn?: boolean;
  /** The attachment cell that the next inserted resource belongs to. */
  waitInsertResourceCellId?: string;
}

export const flagsOf = (view: EditorView): TableFlags => view as unknown as TableFlags;

/** Says which handle is held, until the button is released or a drag has ended. */
export function holdHandle(view: EditorView, handle: TableFlags['tableHandlePressed']): void {
  const flags = flagsOf(view);
  flags.tableHandlePressed = handle;
  if (!handle) return;
  const release = () => {
    window.removeEventListener('mouseup', release, true);
    window.removeEventListener('dragend', release, true);
    // The browser tells of the selection that the press has moved only now.
    setTimeout(() => {
      flags.tableHandlePressed = null;
    });
  };
  window.addEventListener('mouseup', release, true);
  window.addEventListener('dragend', release, true);
}
