import { useEffect, useState } from 'react';
import type { HeadInfo } from '../../base/tables/headInfos';
import type { TableMeasures } from '../shared/frame/TableFrame';
import { KeptColumn } from '../shared/KeptColumn';
import { ColumnHeads } from './ColumnHeads';
import type { SmartTableControls } from './controls/SmartTableControls';
import type { SmartTableNodeView } from './SmartTableNodeView';
import { StatisticsLine } from './StatisticsLine';

/** A head as it would be saved, while it is being edited. */
export interface HeadEdit {
  column: KeptColumn;
  head: HeadInfo;
  /** As it stood when the edit began. */
  before: HeadInfo;
}

interface Props {
  table: SmartTableNodeView;
  scrollLeft: number;
  /** Absent until they are wanted and their script has come. */
  controls?: { Controls: typeof SmartTableControls; measures: TableMeasures };
}

/** All that stands around the cells of a smart table. Heads and statistics are part of the note, and always there. */
export function SmartTableAdornments({ table, scrollLeft, controls }: Props) {
  const [edit, setEdit] = useState<HeadEdit | null>(null);
  const [draggedHeight, setDraggedHeight] = useState<number | null>(null);
  const height = draggedHeight ?? table.headHeight;
  const startEdit = (column: number) => {
    table.handleCellHeadDoubleClick(column);
    const head = table.headInfos[column];
    setEdit({ column: new KeptColumn(table.node, column), head, before: head });
  };
  const isGone = !!edit && edit.column.in(table.node) < 0;
  useEffect(() => {
    if (isGone) setEdit(null);
  }, [isGone]);
  return (
    <>
      <ColumnHeads table={table} scrollLeft={scrollLeft} height={height} edit={edit} onEdit={startEdit} />
      {controls && (
        <controls.Controls
          {...controls.measures}
          table={table}
          height={height}
          setHeight={setDraggedHeight}
          edit={edit}
          setEdit={setEdit}
        />
      )}
      {table.node.attrs.showCount && <StatisticsLine table={table} scrollLeft={scrollLeft} />}
    </>
  );
}
