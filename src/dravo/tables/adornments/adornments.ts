/*
 * Wraps a plain table in a vq-table frame that holds its editing handles, keeps them in line with
 * the table's size and scroll position, and takes the frame off again. A new frame is marked
 * data-lazy and its vq-adornments element is empty; generateAdornments fills it on demand, and
 * until then the handle and scroll updates return early. After a change, layout runs the updates
 * in order: widths, handles, sideways offset. What the functions share, apart from the logger, is
 * kept in the DOM itself, as attributes, classes and inline styles.
 */
import { unflattenElement } from '../../base/dom/changeNodes';
import { isSeeminglyEmpty } from '../../base/dom/emptiness';
import { isVqtable } from '../../base/dom/nodeKinds';
import { getClient, isPhoneClient } from '../../base/editor/env';
import { EditorLogger } from '../../base/log/editorLog';
import { Axis, type AxisValue, CELL_PADDING } from '../../base/structure/tableDefs';
import { cellsForNode, colsOf, colWidths, tableFor, vqTablefor } from '../model/findTables';
import { infosOf, matrix } from '../model/matrix';
import { isCompatible } from '../normalizing/isCompatible';
import { normalizeColgroup } from '../normalizing/normalizeColgroup';
import { layoutMenuButton } from './menuButton';

const log = new EditorLogger('dravo.util.table');

/** Half of an insertion mark stands over the next row or column. */
const markSize = 18;

function div(className: string, ...children: Element[]): HTMLElement {
  const element = document.createElement('div');
  element.className = className;
  element.append(...children);
  return element;
}

const isLazy = (frame: Element) => frame.hasAttribute('data-lazy');

/** Frames the table, so that it can be edited. Its handles come when they are needed. */
export function attachAdornments(
  table: HTMLTableElement,
  options: { loose?: boolean; foreignSource?: boolean } = {},
): HTMLElement {
  // The result is the table itself when it cannot be framed or already has a frame, so callers
  // must not count on getting a frame back.
  if (!isCompatible(table, options) || vqTablefor(table)) return table;
  // The frame is as wide as all columns together: each needs its pixels.
  normalizeColgroup(table, true);
  // The empty div holds the table's place in the document while the table is moved into the frame;
  // the finished frame then takes the div's place.
  const place = div('');
  table.replaceWith(place);
  const frame = document.createElement('vq-table');
  frame.setAttribute('data-lazy', '1');
  const adornments = document.createElement('vq-adornments');
  adornments.setAttribute('contenteditable', 'false');
  frame.append(div('container', table), adornments);
  // The side margins move to the frame and are cleared on the table, or they would count twice.
  // clearAdornments hands them back.
  for (const side of ['marginLeft', 'marginRight'] as const) {
    frame.style[side] = table.style[side];
    table.style[side] = '';
  }
  // The table must already be inside the frame here, because updateWidth looks it up from there.
  // The frame is still lazy, so just the frame and the table get a width.
  updateWidth(frame);
  place.replaceWith(frame);
  if (isPhoneClient(getClient())) frame.classList.add('mobile-table');
  return frame;
}

const insertion = () => div('insertion', div('insertion-shape'));

/**
 * The single insertion at the end lies outside the insertions list. It stands for boundary 0,
 * while the marks in the list stand for the boundaries after each row or column.
 */
const handlesOf = (name: string) =>
  div(
    name,
    div('handles-container', div('handles')),
    div('insertions-container', div('insertions')),
    insertion(),
  );

export function generateAdornments(frame: Element): void {
  if (!isLazy(frame)) return;
  // The mark goes before anything is added, so a second call returns at once and the handles are
  // not added twice.
  frame.removeAttribute('data-lazy');
  const adornments = frame.querySelector('vq-adornments');
  if (!adornments) {
    log.warning('Expected adornments not found for table');
    return;
  }
  adornments.append(
    handlesOf('columns'),
    handlesOf('rows'),
    div('content-container', div('content', div('xline'), div('yline')), div('lscroll'), div('rscroll')),
    div('scrollbar', div('scrollbar-thumb')),
    div('vq-table-btn'),
  );
}

/** Content that the browser has put into the frame beside the table, as paragraphs. */
function straysOf(frame: HTMLElement, table: HTMLTableElement): Node[] {
  // The child that holds the table is opened by one level, so nodes beside the table within the
  // container are found as well as those beside the container.
  const around = [...frame.childNodes].flatMap(child =>
    child.contains(table) ? [...child.childNodes] : [child],
  );
  const holder = frame.ownerDocument.createElement('div');
  // Appending moves the nodes out of the frame. If they amount to nothing visible, they are
  // dropped along with the holder.
  holder.append(...around.filter(node => !node.contains(table) && node.nodeName !== 'VQ-ADORNMENTS'));
  if (isSeeminglyEmpty(holder)) return [];
  unflattenElement(holder);
  return [...holder.childNodes];
}

/** The plain table, in the frame's place; with the layout that other readers of the note need. */
export function clearAdornments(element: Element, writesLayout = false): Element {
  const table = isVqtable(element) ? tableFor(element) : null;
  if (!table) return element;
  const frame = element as HTMLElement;
  table.style.marginLeft = frame.style.marginLeft;
  table.style.marginRight = frame.style.marginRight;
  // The widths are read first, before the table's own styles change and it leaves the frame.
  const widths = writesLayout ? colWidths(table) : [];
  if (writesLayout) {
    table.style.borderCollapse = 'collapse';
    table.style.width = '';
    table.style.minWidth = '100%';
  }
  table.querySelector('cursor-proxy')?.remove();
  const strays = straysOf(frame, table);
  frame.replaceWith(table, ...strays);
  for (const { node, startColIndex, endColIndex } of infosOf(matrix(table)!)) {
    const { style } = node;
    // A missing width or style becomes 1px or solid; a missing colour is filtered out below, which
    // leaves "1px solid".
    const border = [style.borderWidth || '1px', style.borderStyle || 'solid', style.borderColor];
    if (writesLayout) {
      // A merged cell gets the sum of its columns, the end index included: with widths 100, 80 and
      // 120, a cell over columns 0 to 1 gets 180px. A sum of 0 leaves the cell's width as it was.
      const width = widths.slice(startColIndex, endColIndex + 1).reduce((sum, each) => sum + each, 0);
      if (width) style.width = `${width}px`;
      style.padding ||= `${CELL_PADDING}px`;
    }
    style.border = border.filter(Boolean).join(' ');
  }
  for (const cell of cellsForNode(table)) {
    cell.classList.remove('selected');
    if (!cell.className) cell.removeAttribute('class');
  }
  return table;
}

/** Writes the width, or else the sum of the columns, where it counts. */
export function updateWidth(frame: Element, given?: number): number | null {
  const table = isVqtable(frame) ? tableFor(frame) : null;
  // Without a given width the columns are summed, which is done just for a table with a colgroup
  // of its own; otherwise nothing is written and the result is null.
  if (!table || (given === undefined && !table.querySelector(':scope > colgroup'))) return null;
  const width = given ?? colWidths(table).reduce((sum, each) => sum + each, 0);
  const followers = isLazy(frame)
    ? []
    : frame.querySelectorAll('.columns .handles, .columns .insertions, .content');
  for (const element of [frame, table, ...followers] as HTMLElement[]) element.style.width = `${width}px`;
  return width;
}

function resizeHandles(frame: Element, part: 'rows' | 'columns', sizes: number[]): void {
  const [handles, marks] = ['handles', 'insertions'].map(name => frame.querySelector(`.${part} .${name}`));
  if (!handles || !marks) return;
  const [size, margin] =
    part === 'rows' ? (['height', 'marginTop'] as const) : (['width', 'marginLeft'] as const);
  // Handles and marks are matched to sizes by position: present ones are reused, missing ones
  // appended, and the loop at the end removes the surplus. A row 40 pixels high gives its mark a
  // margin of 22, which is 40 less markSize.
  for (const [at, pixels] of sizes.entries()) {
    const handle = (handles.children[at] ?? handles.appendChild(div('handle'))) as HTMLElement;
    const mark = (marks.children[at] ?? marks.appendChild(insertion())) as HTMLElement;
    handle.style[size] = `${pixels}px`;
    mark.style[margin] = `${pixels - markSize}px`;
  }
  for (const list of [handles, marks])
    while (list.children.length > sizes.length) list.lastElementChild!.remove();
}

/** Brings the handles and insertion marks in line with the rows, the columns, or both. */
export function updateAdornments(frame: Element, axis?: AxisValue): void {
  const table = isVqtable(frame) ? tableFor(frame) : null;
  if (!table || isLazy(frame)) return;
  // Reading offsetHeight can force the browser to lay out the page, so the rows are not measured
  // when just the columns are to be updated.
  const heights = axis === Axis.VERTICAL ? [] : [...table.rows].map(row => row.offsetHeight);
  if (axis !== Axis.VERTICAL) resizeHandles(frame, 'rows', heights);
  if (axis !== Axis.HORIZONTAL) resizeHandles(frame, 'columns', colWidths(table));
}

const clamp = (value: number) => Math.min(Math.max(value, 0), 1);

/** Moves what belongs to the columns along when the table is scrolled to the side. */
export function translateX(frame: Element): void {
  if (!isVqtable(frame) || isLazy(frame)) return;
  if (!frame.querySelector('vq-adornments')) {
    console.warn('translateX called on vq-table that does not contain adornments');
    return;
  }
  const part = (selector: string) => frame.querySelector<HTMLElement>(selector);
  const container = part('.container');
  const thumb = part('.scrollbar-thumb');
  if (!container || !thumb) return;
  // The menu button is placed by the visible part of its cell, which changes as the table scrolls.
  if (frame.classList.contains('active')) layoutMenuButton();
  const { scrollLeft, scrollWidth, clientWidth } = container;
  // These elements lie outside the scrolling container, so they are shifted against the scroll by
  // hand: a scrollLeft of 40 gives translateX(-40px).
  for (const selector of ['.columns .handles', '.columns .insertions', '.content'])
    part(selector)!.style.transform = `translateX(${-scrollLeft}px)`;
  // Each side fades in over the first 10 pixels hidden there: 5 pixels give an opacity of 0.5, 10
  // or more give 1.
  part('.lscroll')!.style.opacity = String(clamp(scrollLeft / 10));
  part('.rscroll')!.style.opacity = String(clamp((scrollWidth - clientWidth - scrollLeft) / 10));
  // Fractions of a pixel are nothing to scroll for.
  const ratio = scrollWidth - clientWidth > 1 ? clientWidth / scrollWidth : 1;
  thumb.parentElement!.style.display = ratio >= 1 ? '' : 'block';
  if (ratio >= 1) return;
  // With 400 pixels visible of 800 the ratio is 0.5 and the thumb is 200 wide. Scrolled to the
  // end, at 400, it moves by 200 and so ends exactly at 400.
  thumb.style.width = `${clientWidth * ratio}px`;
  thumb.style.transform = `translateX(${scrollLeft * ratio}px)`;
}

/** Shows the line at a boundary of the grid; without an axis, none. */
export function setLine(node: Node, index?: number, axis?: AxisValue): void {
  const frame = vqTablefor(node);
  const table = tableFor(frame);
  if (!frame || !table) return;
  // Both classes go first, so at most one line shows, and a call without axis or index just hides
  // them.
  frame.classList.remove('xline-visible', 'yline-visible');
  if (!axis || index === undefined) return;
  frame.classList.add(`${axis}line-visible`);
  const line = frame.querySelector<HTMLElement>(`.${axis}line`);
  if (!line) return;
  // The index counts boundaries, not rows: 0 lies before the first row, where no row is found and
  // the offset is 0; 2 lies below the second row.
  const row = table.rows[index - 1];
  const above = row ? row.offsetTop + row.offsetHeight : 0;
  const before = colWidths(table)
    .slice(0, index)
    .reduce((sum, width) => sum + width, 0);
  const position = axis === Axis.HORIZONTAL ? above : before;
  // With columns of 100 and 80, boundary 1 puts the vertical line at 93px; boundary 0 puts it at
  // -5px.
  line.style[axis === Axis.HORIZONTAL ? 'top' : 'left'] = `${position - (position ? 7 : 5)}px`;
}

/** After any change of a table's columns, rows or content. */
export function layout(frame: Element | null, generate = false): void {
  if (!isVqtable(frame)) return;
  // Handles have to exist before the steps below, which skip them in a lazy frame. Widths come
  // next, since row heights and the scroll range can depend on them.
  if (generate) generateAdornments(frame);
  updateWidth(frame);
  updateAdornments(frame);
  translateX(frame);
}

/**
 * Changes the col element alone, so the frame and handles keep their old widths until layout or
 * updateWidth runs. A column without a col is ignored.
 */
export const setColWidth = (table: Element, column: number, width: number): void => {
  const col = colsOf(table)[column];
  if (col) col.style.width = `${Math.round(width)}px`;
};
