/*
 * Works out pixel widths for table columns and hands them to setColWidth, then calls layout once
 * so that the frame follows. One column can be fitted to its content, which is measured in a
 * scratch table shared by all calls. Several can be evened out, or the whole table scaled, and
 * there getColumnsMinWidth limits how far each may shrink. The neediest columns are served first,
 * because what they take beyond their part has to come from those after them.
 */
import { isEmpty } from '../../base/dom/emptiness';
import { isVqtable } from '../../base/dom/nodeKinds';
import { noteRect } from '../../base/dom/zoom';
import { CELL_MIN_WIDTH } from '../../base/structure/tableDefs';
import { getNoteWidth } from '../../base/styles/noteWidth';
import { layout, setColWidth } from '../adornments/adornments';
import { colWidths, tableFor, tdFor } from './findTables';
import { infoForCell, infosOf, matrix } from './matrix';

/**
 * Built on first use and kept; it is in the document only while cells are measured, and emptied
 * afterwards.
 */
let measuring: HTMLTableElement | undefined;

/** How narrow each column may get, or only the given one. */
export function getColumnsMinWidth(frame: Element, column?: number): (number | null)[] {
  const table = tableFor(frame);
  if (!table) return [];
  const widths: (number | null)[] = colWidths(table).map((_, at) =>
    column === undefined || column === at ? CELL_MIN_WIDTH : null,
  );
  const grid = matrix(table);
  for (const element of table.querySelectorAll<HTMLElement>('ul, ol, object, .vq-media-file')) {
    const cell = tdFor(element);
    const at = infoForCell(cell, grid)?.startColIndex;
    if (!cell || at === undefined || (column !== undefined && column !== at)) continue;
    // A list 20 px into its cell asks for 20 + 76 = 96 px, an object at the same place for 32,
    // while a media file counts with its own width wherever it stands.
    const offset = noteRect(element).left - noteRect(cell).left;
    let need = offset + 76;
    if (element.matches('.vq-media-file')) need = element.offsetWidth;
    else if (element.matches('object')) need = offset + 12;
    widths[at] = Math.max(widths[at] ?? 0, Math.ceil(need));
  }
  return widths;
}

/** What the cells that begin in the column need, at most the note's width. Null: nothing. */
function getColumnContentWidth(frame: Element, column: number): number | null {
  const table = tableFor(frame);
  if (!table) return null;
  if (!measuring) {
    measuring = document.createElement('table');
    measuring.className = 'vq-measure-table';
    measuring.insertRow().insertCell();
  }
  const [cell] = measuring.rows[0].cells;
  const infos = infosOf(matrix(table)!).filter(info => info.startColIndex === column);
  const filled = infos.filter(({ node }) => ![...node.childNodes].every(child => isEmpty(child)));
  if (!filled.length) return null;
  let width: number = CELL_MIN_WIDTH;
  // Detached elements have an offsetWidth of 0, so the scratch table has to be in the document
  // before the loop reads it.
  frame.parentElement?.append(measuring);
  for (const { node } of filled) {
    cell.replaceChildren(...[...node.childNodes].map(child => child.cloneNode(true)));
    cell.setAttribute('style', node.getAttribute('style') ?? '');
    width = Math.max(width, cell.offsetWidth);
  }
  measuring.remove();
  cell.replaceChildren();
  return Math.min(width, getNoteWidth());
}

function fitColumn(frame: Element | null, column: number, onlyWider: boolean): boolean {
  const table = tableFor(frame);
  if (!frame || !isVqtable(frame) || !table) return false;
  const width = getColumnContentWidth(frame, column);
  const now = colWidths(table)[column];
  if (width === null || width === now || (onlyWider && width < now)) return false;
  setColWidth(table, column, width);
  layout(frame);
  return true;
}

export const fitColumnContent = (frame: Element | null, column: number): boolean =>
  fitColumn(frame, column, false);
export const fitColumnIfNeeded = (frame: Element | null, column: number): boolean =>
  fitColumn(frame, column, true);

/** Those that need most room choose first. */
const byNeed = (needs: (number | null)[], columns: number[]) =>
  [...columns].sort((a, b) => (needs[b] ?? 0) - (needs[a] ?? 0));

export function equalizeColumns(frame: Element, columns: number[]): void {
  const table = tableFor(frame);
  if (!table || columns.length < 2) return;
  const needs = getColumnsMinWidth(frame);
  const widths = colWidths(table);
  const total = columns.reduce((sum, column) => sum + widths[column], 0);
  let share = total / columns.length;
  let given = 0;
  // Three columns of 100 px with needs of 160, 50 and 50: the first gets 160, and share drops from
  // 100 to (300 - 160) / 2 = 70 for the others, so the total stays 300.
  for (const [at, column] of byNeed(needs, columns).entries()) {
    const need = needs[column] ?? CELL_MIN_WIDTH;
    setColWidth(table, column, Math.max(need, share));
    if (need <= share) continue;
    given += need;
    share = Math.max((total - given) / (columns.length - at - 1 || 1), 0);
  }
  layout(frame);
}

/** Scales the table to the note's width. */
export function fitNote(frame: HTMLElement): boolean {
  const table = tableFor(frame);
  // Without a width in the frame's own style there is nothing to scale from, and the table stays
  // as it is.
  const width = Number.parseInt(frame.style.width, 10);
  if (!table || !width) return false;
  const needs = getColumnsMinWidth(frame);
  const widths = colWidths(table);
  const scale = getNoteWidth() / width;
  let deduction = 0;
  // With three columns of 200 px and a scale of 0.5, a need of 140 is 40 above the scaled 100, so
  // each of the two columns left gives up 20 and gets 80: together 300 again.
  for (const [at, column] of byNeed(needs, [...widths.keys()]).entries()) {
    const need = needs[column] ?? CELL_MIN_WIDTH;
    let next = widths[column] * scale - deduction;
    if (next < need) {
      deduction += (need - next) / (widths.length - at - 1 || 1);
      next = need;
    }
    setColWidth(table, column, Math.floor(next));
  }
  layout(frame);
  return true;
}
