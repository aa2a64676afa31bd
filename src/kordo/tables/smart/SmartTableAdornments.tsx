import { type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import type { MenuEntry } from '../../../common/ui/menu/menuTypes';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { createMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import {
  type CountType,
  defaultHeadBackground,
  defaultHeadHeight,
  type HeadInfo,
  newHeadInfo,
} from '../../base/tables/headInfos';
import { columnLetters } from '../../base/utils/textCodecUtils';
import { AwarenessCursor } from '../../base/widgets/awareness/AwarenessCursor';
import { SmartTableTypeIcon } from '../../base/widgets/chrome/SmartTableTypeIcon';
import { smartTableIcons } from '../../base/widgets/chrome/smartTableIcons';
import { columnTitleRequest } from '../commands/columnHeadCommands';
import {
  ContentLayer,
  type GuideLine,
  Insertion,
  RowBar,
  type SharedAdornmentProps,
  TableButton,
  useGuideLine,
} from '../plain/TableAdornments';
import { sumUntil } from '../shared/controls/pixelRects';
import { ScrollAdornments } from '../shared/controls/ScrollAdornments';
import { classes, join } from '../shared/controls/tableClasses';
import type { ColumnStatistics } from './columnStatistics';
import { HeadOperatePanel } from './desktop/HeadOperatePanel';
import { longestTitle } from './desktop/headStyles';
import { showStatisticsSheet } from './phone/smartTableMenus';
import type { SmartTableNodeView } from './SmartTableNodeView';

const fitIcon = defineIcon('table-fit', '<path d="M4 5v14M20 5v14M7 12h10M10 9l-3 3 3 3M14 9l3 3-3 3"/>');

interface Props extends SharedAdornmentProps {
  table: SmartTableNodeView;
  headInfos: readonly HeadInfo[];
  showCount: boolean;
  fitwindow: boolean;
  colCalculate: readonly ColumnStatistics[];
  headHeight: number;
}

interface HeadEdit {
  column: number;
  head: HeadInfo;
  applyAll: boolean;
  isOverflow: boolean;
}

/** Opens a head for editing, keeps what is changed, and saves it at the end. */
function useHeadEditor(table: SmartTableNodeView, headInfos: readonly HeadInfo[]) {
  const [edit, setEdit] = useState<HeadEdit | null>(null);
  const stored = edit && headInfos[edit.column];
  // A command or a collaborator may colour the head meanwhile.
  useEffect(() => {
    if (!stored) return;
    const { color } = stored.style ?? {};
    const { background } = stored.cellStyle ?? {};
    if (color || background)
      setEdit(
        before =>
          before && {
            ...before,
            head: {
              ...before.head,
              style: { ...before.head.style, ...(color && { color }) },
              cellStyle: { ...before.head.cellStyle, ...(background && { background }) },
            },
          },
      );
  }, [stored]);
  return {
    edit,
    setEdit,
    start(column: number) {
      table.handleCellHeadDoubleClick(column);
      const head = structuredClone(headInfos[column] ?? newHeadInfo(column));
      setEdit({ column, head, applyAll: false, isOverflow: false });
      HostNotifier.send('getRecentlyUsedFonts');
    },
    finish() {
      if (edit) table.handleHeadInfosChange(edit.column, edit.applyAll, edit.head);
      setEdit(null);
    },
    title(text: string) {
      const isOverflow = text.length > longestTitle;
      setEdit(
        before =>
          before && { ...before, isOverflow, head: { ...before.head, text: text.slice(0, longestTitle) } },
      );
    },
  };
}

/** The line under the heads by which they are made higher. */
function HeightLine({
  height,
  setHeight,
  save,
}: {
  height: number;
  setHeight: (height: number) => void;
  save: (height: number) => void;
}) {
  const start = (y: number) => {
    let current = height;
    const move = (event: MouseEvent) => {
      const next = height + event.clientY - y;
      if (next <= defaultHeadHeight) return;
      current = next;
      setHeight(next);
    };
    const end = () => {
      document.body.removeEventListener('mousemove', move);
      document.body.removeEventListener('mouseup', end);
      if (current !== height) save(current);
    };
    document.body.addEventListener('mousemove', move);
    document.body.addEventListener('mouseup', end);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the height of heads is a matter of the pointer.
    <div
      className={classes.adjustline}
      style={{ top: height - 3 }}
      onMouseDown={event => start(event.clientY)}
    />
  );
}

function OperateButton({
  label,
  disabled,
  onClick,
  children,
}: {
  label: string;
  disabled?: boolean;
  onClick: (event: React.MouseEvent) => void;
  children: ReactNode;
}) {
  return (
    <button
      type="button"
      tabIndex={-1}
      className={join(classes.tableOperateBtn, disabled && classes.disabled)}
      title={label}
      aria-label={label}
      onClick={onClick}
    >
      {children}
    </button>
  );
}

/** All that stands around the cells of a smart table. */
export function SmartTableAdornments(props: Props) {
  const {
    table,
    options,
    rows,
    scroll,
    editable,
    isMobile,
    printMode,
    headInfos,
    showCount,
    fitwindow,
    colCalculate,
  } = props;
  const { colWidths, totalWidth, selectedCols, activeCols, draggableCols, headCellRect, headRectAwareness } =
    options;
  const [line, show] = useGuideLine(editable);
  const [draggedHeight, setDraggedHeight] = useState<number | null>(null);
  const heads = useRef<HTMLDivElement>(null);
  const editor = useHeadEditor(table, headInfos);
  const { edit } = editor;
  const height = draggedHeight ?? props.headHeight;
  const [storedHeight, setStoredHeight] = useState(props.headHeight);
  if (storedHeight !== props.headHeight) {
    setStoredHeight(props.headHeight);
    setDraggedHeight(null);
  }
  const shift = { marginLeft: -scroll.scrollLeft };
  const hasControls = editable && !printMode;

  const requestTitle = (column: number) => {
    const pos = table.getPos();
    if (editable && pos !== undefined)
      HostNotifier.send('editTableColumnTitle', columnTitleRequest(table.node, pos, column));
  };
  const headItems = (column: number): MenuEntry[] => [
    {
      type: 'item',
      label: 'Rename Table Header',
      action() {
        analyticsHelper('rename_col', 'smart_table');
        editor.start(column);
      },
    },
    {
      type: 'submenu',
      label: 'Cell Header Background',
      items: [
        {
          type: 'colorpicker',
          label: 'Cell Header Background',
          value: headInfos[column]?.cellStyle?.background || defaultHeadBackground,
          tableType: 'smarttable',
          action(colour: string, applyAll?: boolean) {
            analyticsHelper('col_background_color', 'smart_table');
            table.setTableHeadBackground(colour, column, applyAll === true);
          },
        } as MenuEntry,
      ],
    },
  ];

  const chooseStatistic = (column: number, target: Element) => {
    const { countType } = headInfos[column] ?? {};
    const entries = Object.entries(colCalculate[column] ?? { count: 0 }).map(([key, value]) => ({
      label: key,
      replacements: { NUM: String(value) },
      value: key === countType,
      action: () => table.setCountDisplayType(column, key as CountType),
    }));
    if (isMobile) {
      showStatisticsSheet(entries);
      return;
    }
    const { left, bottom } = target.getBoundingClientRect();
    const items = entries.map(({ label, replacements, ...entry }) => ({
      ...entry,
      type: 'item',
      label: kordoL10n.t(label, replacements),
    }));
    dispatchToStore(
      createMenu({
        xPosition: left,
        yPosition: bottom,
        items,
        menuItemClassName: 'count-item-menu',
        menuItemStyle: { width: colWidths[column] },
      }),
    );
  };

  const lastTap = useRef({ column: -1, time: 0 });
  const onHeadClick = (column: number, event: React.MouseEvent) => {
    const { time } = lastTap.current;
    const isSecond = isMobile && lastTap.current.column === column && event.timeStamp - time < 350;
    lastTap.current = { column, time: event.timeStamp };
    if (isSecond) requestTitle(column);
    else table.handleHandleClick('column', false, column, event.shiftKey);
  };

  let edge = 0;
  return (
    <>
      <div ref={heads} className={join(classes.columns, classes.heads)} style={{ height }}>
        {hasControls && <TableButton table={table} />}
        <div className={classes.handlesContainer}>
          <div className={classes.handles} style={shift}>
            {colWidths.map((width, column) => {
              const isEdited = edit?.column === column;
              const head = isEdited ? edit.head : headInfos[column];
              const title = head?.text ?? '';
              return (
                // biome-ignore lint/a11y/useSemanticElements: a button can't be dragged in every browser.
                <div
                  key={String(column)}
                  role="button"
                  tabIndex={-1}
                  data-column={column}
                  className={join(
                    classes.handle,
                    (isEdited || selectedCols.has(column)) && classes.selected,
                    activeCols.has(column) && classes.actived,
                    draggableCols.has(column) && classes.draggable,
                  )}
                  style={{ width, ...head?.cellStyle, height }}
                  draggable={hasControls}
                  aria-label={title}
                  onMouseDown={event => {
                    if (event.button === 0) table.handleHandleClick('column', true, column, event.shiftKey);
                  }}
                  onClick={event => onHeadClick(column, event)}
                  onDoubleClick={() => {
                    if (editable && !isMobile) editor.start(column);
                  }}
                  onContextMenu={event => {
                    event.preventDefault();
                    if (editable && !isMobile)
                      table.handleContextMenu('column', column, event, headItems(column));
                  }}
                  onKeyDown={undefined}
                >
                  <span className={classes.handleNumber}>{columnLetters(column)}</span>
                  <span className={classes.handleText} style={head?.style}>
                    {title}
                  </span>
                  {hasControls && activeCols.has(column) && (
                    <button
                      type="button"
                      tabIndex={-1}
                      className={classes.typeBtn}
                      style={{ left: width - 27, top: (height - 24) / 2 }}
                      title={kordoL10n.t('Tablepopup:data type title')}
                      aria-label={kordoL10n.t('Tablepopup:data type title')}
                      onMouseDown={event => event.stopPropagation()}
                      onDoubleClick={event => event.stopPropagation()}
                      onClick={event => {
                        event.stopPropagation();
                        table.handleTypeBtnClick(column, event.nativeEvent, title);
                      }}
                    >
                      <SmartTableTypeIcon icon={table.typeOfColumn(column).type} width={16} height={16} />
                    </button>
                  )}
                </div>
              );
            })}
          </div>
        </div>
        {headRectAwareness.map(({ user, localAwarenessInfo }, i) => {
          const { left, right } = localAwarenessInfo!.detail.rect;
          const start = sumUntil(colWidths, left);
          return (
            <div
              key={user?.userDeviceID ?? user?.id ?? i}
              className={classes.awarenessContainer}
              style={{
                left: start - scroll.scrollLeft,
                width: sumUntil(colWidths, right) - start,
                top: 0,
                height,
              }}
            >
              <AwarenessCursor user={user} />
            </div>
          );
        })}
        {hasControls && !isMobile && (
          <>
            <div className={classes.insertionsContainer}>
              <div className={classes.insertions} style={shift}>
                <Insertion table={table} kind="column" index={0} at={0} show={show} />
                {colWidths.map((width, column) => {
                  edge += width;
                  return (
                    <Insertion
                      key={String(column)}
                      table={table}
                      kind="column"
                      index={column + 1}
                      at={edge}
                      show={show}
                    />
                  );
                })}
              </div>
            </div>
            <HeightLine height={height} setHeight={setDraggedHeight} save={table.handleHandleMouseUp} />
          </>
        )}
      </div>

      <div className={classes.contentInnerContainer} style={{ top: height }}>
        {hasControls && <RowBar {...props} show={show} editable={editable && !isMobile} />}
        <ContentLayer options={options} rows={rows} scroll={scroll} line={line as GuideLine | null}>
          {hasControls && headCellRect && activeCols.size === 1 && (
            <button
              type="button"
              className={classes.cellBtn}
              style={{
                left: sumUntil(colWidths, headCellRect.right) - 23,
                top: sumUntil(rows, headCellRect.top) + 5,
              }}
              aria-label={kordoL10n.t('Edit cell')}
              aria-haspopup="menu"
              onClick={event => table.handleMenuButtonClick(event.nativeEvent)}
            >
              <Icon icon={commonIcons.chevronDown} size={14} />
            </button>
          )}
        </ContentLayer>
        <ScrollAdornments table={table} scroll={scroll} printMode={printMode} />
      </div>

      {hasControls && !isMobile && (
        <div className={classes.tableOperateContainer}>
          <div className={classes.tableOperateBtns}>
            <OperateButton
              label={kordoL10n.t(showCount ? 'Hide' : 'Show') + kordoL10n.t('Statistics Line')}
              onClick={table.handleStatisticsButtonClick}
            >
              <Icon icon={smartTableIcons.count} size={16} />
            </OperateButton>
            <OperateButton
              label={kordoL10n.t(fitwindow ? 'Set To Note Width' : 'Set To Window Width')}
              onClick={table.handleFitButtonClick}
            >
              <Icon icon={fitIcon} size={16} />
            </OperateButton>
            <OperateButton
              label={kordoL10n.t('More')}
              onClick={({ clientX, clientY }) => table.handleTableMoreButtonClick(clientX, clientY)}
            >
              <Icon icon={commonIcons.more} size={16} />
            </OperateButton>
          </div>
        </div>
      )}

      {showCount && (
        <div className={classes.calculateContainer}>
          <div
            className={join(classes.calculateContainerInner, 'calculateContainerInner')}
            style={{ width: totalWidth, ...shift }}
          >
            {colCalculate.map((statistics, column) => {
              const type = headInfos[column]?.countType ?? 'count';
              const shown = type in statistics ? type : 'count';
              return (
                <button
                  key={String(column)}
                  type="button"
                  tabIndex={-1}
                  className={classes.calculate}
                  style={{ width: colWidths[column] }}
                  disabled={!editable}
                  onClick={event => chooseStatistic(column, event.currentTarget)}
                >
                  {kordoL10n.t(shown, { NUM: statistics[shown] })}
                </button>
              );
            })}
          </div>
        </div>
      )}

      {edit &&
        createPortal(
          <HeadOperatePanel
            anchor={() =>
              heads.current?.querySelector(`[data-column="${edit.column}"]`)?.getBoundingClientRect() ??
              new DOMRect()
            }
            head={edit.head}
            isTextOverflow={edit.isOverflow}
            applyAll={edit.applyAll}
            onTitle={editor.title}
            onStyle={head => editor.setEdit({ ...edit, head })}
            onApplyAll={applyAll => editor.setEdit({ ...edit, applyAll })}
            onClose={editor.finish}
          />,
          document.body,
        )}
    </>
  );
}
