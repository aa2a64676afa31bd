import { parseColour } from '../../../common/colour/parseColour';
import { changeTagName } from '../../base/dom/changeNodes';
import { isEmpty, isSeeminglyEmpty } from '../../base/dom/emptiness';
import {
  getTagName,
  isBlockObject,
  isBr,
  isCodeBlock,
  isDiv,
  isTable,
  isWhitespaceNode,
} from '../../base/dom/nodeKinds';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { CELL_HTML } from '../../base/structure/tableDefs';
import { attachAdornments, clearAdornments } from '../adornments/adornments';
import { setAlignment } from '../model/alignment';
import { createEmptyTd, insertTd, normalizeCellBorder, setRowSpan } from '../model/cells';
import { cellsForNode, colsOf, vqTablefor } from '../model/findTables';
import { infosOf, matrix } from '../model/matrix';
import { isCompatible, isSmartTable } from './isCompatible';
import { normalizeColgroup } from './normalizeColgroup';

/** Where old markup says in attributes how a cell's content stands, and of a heading cell says nothing. */
function takeOldAlignment(cell: HTMLElement): void {
  const said = (name: string) =>
    (cell.getAttribute(name) ?? cell.parentElement?.getAttribute(name))?.toLowerCase() ?? '';
  const [across, down] = [said('align') || (getTagName(cell) === 'th' ? 'center' : ''), said('valign')];
  if (/^(?:left|center|right|justify)$/.test(across)) cell.style.textAlign ||= across;
  if (/^(?:top|middle|bottom)$/.test(down)) cell.style.verticalAlign ||= down;
}

function normalizeRow(row: HTMLTableRowElement): void {
  for (const child of [...row.childNodes]) {
    const tag = getTagName(child);
    if (tag !== 'td' && tag !== 'th') {
      child.remove();
      continue;
    }
    takeOldAlignment(child as HTMLElement);
    const cell = tag === 'th' ? changeTagName(child as HTMLElement, 'td') : (child as HTMLElement);
    const [only] = cell.children;
    if ([...cell.childNodes].every(each => isEmpty(each)) && !cell.querySelector('br'))
      cell.innerHTML = CELL_HTML;
    else if (cell.childNodes.length === 1 && isDiv(only) && !only.firstChild)
      only.append(document.createElement('br'));
  }
}

/** An edited table has no place for a caption: it becomes the line above. */
function liftCaptions(table: HTMLTableElement): void {
  for (const caption of table.querySelectorAll<HTMLElement>(':scope > caption'))
    if (!isSeeminglyEmpty(caption)) table.before(changeTagName(caption, 'div'));
}

/** A title cell that says to span a hundred columns means all that there are: those in which some cell begins. */
function cutSpans(table: HTMLTableElement): void {
  const grid = matrix(table)!;
  const cols = colsOf(table).reduce((sum, col) => sum + col.span, 0);
  if (cols === Math.max(...grid.map(row => row.length))) return;
  const infos = infosOf(grid);
  const begins = [...new Set(infos.map(({ startColIndex }) => startColIndex))];
  for (const { node, startColIndex, endColIndex } of infos) {
    const covered = begins.filter(column => column >= startColIndex && column <= endColIndex).length;
    if (covered < node.colSpan) node.colSpan = covered;
  }
}

/** A cell ends with its part of the table, whatever it says: a row that is added later stands below it. */
function cutRowSpans(row: HTMLTableRowElement): void {
  const { rows } = row.parentElement as HTMLTableSectionElement;
  for (const cell of row.cells) {
    if (cell.rowSpan === 1) continue;
    const left = rows.length - row.sectionRowIndex;
    setRowSpan(cell, Math.min(cell.rowSpan || left, left));
  }
}

/** All rows in one body, in the order in which they are seen: no merged cell reaches from one body into the next. */
function joinSections(table: HTMLTableElement): HTMLTableSectionElement {
  const body = table.tBodies[0] ?? table.createTBody();
  const rows = [...table.rows];
  for (const row of rows) cutRowSpans(row);
  // Without the ground of its head, a head's light text would stand on white.
  for (const { style, parentElement: section } of rows)
    for (const name of section === body ? [] : ['background-color', 'color'])
      if (!style.getPropertyValue(name)) style.setProperty(name, section!.style.getPropertyValue(name));
  body.replaceChildren(...rows);
  return body;
}

/** One body with rows of the same length. */
export function normalizeStructure(table: HTMLTableElement): void {
  liftCaptions(table);
  const body = joinSections(table);
  if (!body.firstChild) {
    body.insertRow().append(createEmptyTd());
    return;
  }
  for (const child of [...table.childNodes])
    if (child !== body && getTagName(child) !== 'colgroup') child.remove();
  for (const row of table.rows) normalizeRow(row);
  cutSpans(table);
  let grid = matrix(table)!;
  const longest = () => Math.max(0, ...grid.map(row => row.length));
  if (longest() === 0) {
    table.rows[0].append(createEmptyTd());
    grid = matrix(table)!;
  }
  const length = longest();
  for (let row = 0; row < table.rows.length; row++)
    for (let column = 0; column < length; column++)
      if (!grid[row]?.[column]?.info) insertTd(createEmptyTd(), row, column, table, grid);
}

const oldAttributes = ['border', 'align', 'valign', 'bordercolor', 'cellspacing', 'cellpadding'];

function clear(element: HTMLElement, properties: string): void {
  for (const name of properties.split(' ')) element.style.removeProperty(name);
  if (!element.getAttribute('style')) element.removeAttribute('style');
}

/** Leaves colours, borders and where the table stands. */
function normalizeStyles(table: HTMLTableElement): void {
  const sides = (['marginLeft', 'marginRight'] as const).filter(side => table.style[side] === 'auto');
  const align = table.getAttribute('align')?.toLowerCase();
  for (const name of oldAttributes) table.removeAttribute(name);
  clear(table, 'border-collapse border width min-width max-width padding margin');
  for (const side of sides) table.style[side] = 'auto';
  // So says the newer editor where a table stands.
  if (!sides.length && (align === 'center' || align === 'right')) setAlignment(table, align);
  for (const row of table.rows)
    if (row.hasAttribute('style')) clear(row, 'border margin padding height min-height max-height');
  for (const cell of cellsForNode(table)) {
    const { backgroundColor } = cell.style;
    normalizeCellBorder(cell);
    clear(cell, 'background padding margin width min-width max-width min-height max-height');
    if (parseColour(backgroundColor)) cell.style.backgroundColor = backgroundColor;
    if (cell.getAttribute('colspan') === '1') cell.removeAttribute('colspan');
    setRowSpan(cell, cell.rowSpan);
    for (const name of ['width', 'align', 'valign']) cell.removeAttribute(name);
  }
}

function normalizeOne(found: HTMLTableElement, foreignSource?: boolean): void {
  if (isSmartTable(found)) return;
  const frame = vqTablefor(found);
  const table = (frame ? clearAdornments(frame) : found) as HTMLTableElement;
  const compatible = isCompatible(table, { foreignSource });
  normalizeStructure(table);
  // Columns without widths follow their content, and go on doing so in a table that is only shown.
  const cols = colsOf(table);
  const areFree = cols.length > 0 && cols.every(col => !col.style.width && !col.hasAttribute('width'));
  if (compatible || !areFree) normalizeColgroup(table, compatible);
  if (compatible) normalizeStyles(table);
  if (frame) attachAdornments(table);
}

/** Brings tables from outside into the editor's form. */
export function normalize(root: ParentNode & Node, options: { foreignSource?: boolean } = {}): void {
  const tables = isTable(root) ? [root] : [...root.querySelectorAll('table')];
  for (const table of tables) normalizeOne(table as HTMLTableElement, options.foreignSource);
}

/** What stands beside the node, white space aside. */
function neighbour(node: Node, side: 'previousSibling' | 'nextSibling'): ChildNode | null {
  let at = node[side];
  while (at && (isWhitespaceNode(at) || at.nodeType === Node.COMMENT_NODE)) at = at[side];
  return at;
}

const needsParagraph = (beside: Node | null): boolean => {
  if (!beside || isCodeBlock(beside) || isBlockObject(beside)) return true;
  return !isBr(beside) && !beside.firstChild && isEmpty(beside);
};

/** The caret must find a line before and after a table. The lines that are there stay, empty ones too. */
export function normalizeDOMPlacement(element: Element): void {
  const after = neighbour(element, 'nextSibling');
  if (isBr(after)) after.remove();
  if (needsParagraph(neighbour(element, 'previousSibling'))) element.before(createParagraph());
  if (needsParagraph(neighbour(element, 'nextSibling'))) element.after(createParagraph());
}
