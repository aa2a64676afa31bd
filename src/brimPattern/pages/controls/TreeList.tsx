/*
 * Draws nested items as rows and keeps in its own state which are open and which one is selected.
 * That state is first gathered from the items; afterwards each tap goes through one handler that
 * may fold, select and report. A recursive renderer turns items and state into lists, and sizes
 * each nested list by the number of rows visible in it.
 */
import { type MouseEvent, type ReactNode, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { isPhone } from '../../gallery/deviceKind';
import { SpriteIcon } from '../../looks/SpriteIcon';
import { classNames } from './classNames';
import classes from './tree.module.css';

export interface TreeItem {
  /**
   * Must be unique in the whole tree, not just among siblings, as open and selected rows are
   * remembered by id alone.
   */
  id: string;
  element: ReactNode;
  children?: TreeItem[];
  initiallyOpen?: boolean;
  initiallySelected?: boolean;
  className?: string;
  selectedClass?: string;
  /** A tap folds or unfolds it. */
  clickable?: boolean;
  /** A tap doesn't select it. */
  disabled?: boolean;
  renderIcon?: () => ReactNode;
  /** At the row's end. */
  operateElement?: ReactNode;
}

interface TreeListProps {
  data: TreeItem[];
  id?: string;
  rowClass?: string;
  rowInnerClass?: string;
  selectOnClick?: boolean;
  /** The device folds: its rows are those of a phone. */
  foldable?: boolean;
  /** Hears null for a row that may not be selected. */
  elementSelectedCb?: (id: string | null) => void;
  disallowedEntries?: string[];
}

/**
 * Goes down only through open items: a child marked open under a closed parent starts folded.
 */
const openAtFirst = (items: TreeItem[] = []): string[] =>
  items.flatMap(({ id, initiallyOpen, children }) => (initiallyOpen ? [id, ...openAtFirst(children)] : []));
/**
 * Parents come before their children, so of several items marked as selected the first from the
 * top wins.
 */
const flatten = (items: TreeItem[] = []): TreeItem[] =>
  items.flatMap(item => [item, ...flatten(item.children)]);

/** Rows that fold and can be selected. How it starts is read from `data` once. */
export function TreeList(props: TreeListProps) {
  const { data, id, rowClass, rowInnerClass, selectOnClick = true, foldable, disallowedEntries = [] } = props;
  const [openIds, setOpenIds] = useState(() => openAtFirst(data));
  const [selectedId, setSelectedId] = useState(() => flatten(data).find(item => item.initiallySelected)?.id);

  const fold = (item: TreeItem, event: MouseEvent) => {
    // The arrow lies inside the row's button. If its click went on to the row, a clickable row
    // would fold twice and end up as before.
    event.stopPropagation();
    setOpenIds(ids => (ids.includes(item.id) ? ids.filter(open => open !== item.id) : [...ids, item.id]));
  };
  // A disabled row reports nothing at all, while a disallowed one reports null and leaves the
  // earlier selection in place.
  const onTap = (item: TreeItem, event: MouseEvent) => {
    if (item.clickable) fold(item, event);
    if (item.disabled || !selectOnClick) return;
    const isAllowed = !disallowedEntries.includes(item.id);
    if (isAllowed) setSelectedId(item.id);
    props.elementSelectedCb?.(isAllowed ? item.id : null);
  };
  // Counts the rows visible below an item. An open item with 3 children, one of them open with 2
  // leaves, gives 3 + 2 = 5; a folded item gives 0, which brings its list to no height.
  const countShown = ({ id: own, children = [] }: TreeItem): number =>
    openIds.includes(own) ? children.reduce((count, child) => count + 1 + countShown(child), 0) : 0;

  const rows = (items: TreeItem[], level: number): ReactNode =>
    items.map(item => {
      const { children = [], selectedClass = classes.selected } = item;
      const isOpen = openIds.includes(item.id);
      // With selection by tap turned off, the mark in the data is read on each render, so the
      // caller can move it.
      const isSelected = item.id === selectedId || (!selectOnClick && item.initiallySelected);
      return (
        <li key={item.id}>
          <button
            type="button"
            className={classNames(classes.row, rowClass, item.className, isSelected && selectedClass)}
            style={level > 0 ? { paddingInlineStart: 33 + 17 * (level - 1) } : undefined}
            aria-current={isSelected}
            aria-expanded={children.length > 0 ? isOpen : undefined}
            onClick={event => onTap(item, event)}
          >
            {item.renderIcon?.()}
            <span className={classNames(classes.content, rowInnerClass)}>{item.element}</span>
            {children.length > 0 && (
              <SpriteIcon
                svg={commonIcons.chevronRight}
                size={16}
                className={classes.arrow}
                onClick={event => fold(item, event)}
              />
            )}
            {item.operateElement}
          </button>
          {children.length > 0 && (
            <ul
              className={classNames(classes.children, !isOpen && classes.folded)}
              style={{ height: `calc(${countShown(item)} * var(--row-height))` }}
            >
              {rows(children, level + 1)}
            </ul>
          )}
        </li>
      );
    });

  return (
    <ul id={id} className={classNames(classes.tree, (isPhone || foldable) && classes.compact)}>
      {rows(data, 0)}
    </ul>
  );
}
