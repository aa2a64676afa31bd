import { isEmptyContent } from '../base/dom/emptiness';
import { inlineStyles } from '../base/dom/layoutStyle';
import { isVqtable } from '../base/dom/nodeKinds';
import { plainText } from '../base/dom/plainText';
import { format } from '../base/editor/format';
import { allParagraphs } from '../base/paragraphs/paragraph';
import { BasePlugin, type DomUpdateEvent } from '../base/plugins/BasePlugin';
import { CELL_HTML } from '../base/structure/tableDefs';
import { removeStyle, setStyle } from '../base/styles/styleText';
import { attachAdornments, clearAdornments, layout } from './adornments/adornments';
import { cellsForNode, vqTablefor } from './model/findTables';
import { isSmartTable } from './normalizing/isCompatible';
import { normalize, normalizeDOMPlacement } from './normalizing/normalizeTable';

const tableFormats = inlineStyles.filter(name => name !== 'vertical-align');

/** The table's formatting goes to the paragraphs in its cells, where neither they nor the cell have their own. */
function moveStyleToParagraphs(table: HTMLTableElement): void {
  for (const name of tableFormats) {
    const value = table.style.getPropertyValue(name);
    if (!value) continue;
    const hasOwn = (element: HTMLElement | null): boolean =>
      element !== table &&
      element !== null &&
      (element.style.getPropertyValue(name) !== '' || hasOwn(element.parentElement));
    for (const paragraph of cellsForNode(table).flatMap(allParagraphs))
      if (!hasOwn(paragraph)) paragraph.style.setProperty(name, value);
  }
  table.removeAttribute('style');
}

/** What the newer editor says of a smart table's columns, their titles included; a few cells of one have none. */
function columnHeads(table: HTMLTableElement): { text: string }[] {
  try {
    const heads: { text?: string }[] = JSON.parse(table.style.getPropertyValue('--vq-headInfos'));
    return heads.map(head => ({ ...head, text: String(head.text ?? '') }));
  } catch {
    return [];
  }
}

/** A note shows the titles in a row that the newer editor's clipboard lacks. Without titles, cells are any table's. */
function showColumnTitles(table: HTMLTableElement): void {
  if (!isSmartTable(table) || table.tHead) return;
  const heads = columnHeads(table);
  if (!heads.length) {
    removeStyle(table, '--vq-type');
    return;
  }
  const row = table.createTHead().insertRow();
  row.setAttribute('style', '--vq-compatible:true');
  for (const { text } of heads) row.insertCell().textContent = text;
}

/** Marks a title with the number that its column came with. */
const columnName = 'data-column';

function numberColumns(table: HTMLTableElement): void {
  const titles = [...table.querySelectorAll(':scope > thead > tr[style*="--vq-compatible"] > *')];
  if (titles.length !== columnHeads(table).length) return;
  for (const [column, title] of titles.entries()) title.setAttribute(columnName, String(column));
}

const inOneLine = (text: string) => text.replace(/[\s\u200b]+/g, ' ').trim();

/** The row of titles is for readers like this one: the newer editor goes by what the table itself says. */
function writeColumnHeads(table: HTMLTableElement): void {
  const row = table.querySelector(`[${columnName}]`)?.closest('tr');
  if (!row) return;
  const titles = [...row.cells];
  const heads = columnHeads(table);
  const now = titles.map(title => ({
    ...heads[Number(title.getAttribute(columnName) ?? -1)],
    text: inOneLine(plainText(title)),
  }));
  const isSame =
    titles.length === heads.length &&
    titles.every(
      (title, column) =>
        title.getAttribute(columnName) === String(column) &&
        now[column].text === inOneLine(heads[column].text),
    );
  // What is copied from the middle of the titles on has all columns below them.
  const isWhole = [...table.rows].every(({ cells }) => cells.length <= titles.length);
  if (isWhole && !isSame) setStyle(table, '--vq-headInfos', JSON.stringify(now));
  for (const title of titles) title.removeAttribute(columnName);
}

/** Marks a cell with the letters that it came with. */
const lettersName = 'data-valued';
const lettersOf = (cell: Element) => cell.textContent!.replace(/[\s\u200b]/g, '');

/** Beside its text a cell of a smart table says its date or number as a value, which counts more for the newer editor. */
function dropOldValue(cell: Element): void {
  if (cell.getAttribute(lettersName) !== lettersOf(cell)) removeStyle(cell, '--vq-cellValue');
  cell.removeAttribute(lettersName);
}

/** Tables between their stored form and that in which they are edited. */
export class TableFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.TableFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const cell of content.querySelectorAll('td[style*="--vq-cellValue"]'))
      cell.setAttribute(lettersName, lettersOf(cell));
    const foreignSource = this.editor!.hasForeignSource();
    const isPasted = this.editor!.context.format === format.CLIPBOARD;
    for (const table of content.querySelectorAll('table')) {
      if (isPasted) showColumnTitles(table);
      numberColumns(table);
    }
    if (isPasted || !this.editor!.config.noNormalize) normalize(content, { foreignSource });
    for (const table of content.querySelectorAll('table')) {
      const framed = attachAdornments(table, { foreignSource });
      if (!isPasted) {
        if (!this.editor!.context.realtime.isDrawing) normalizeDOMPlacement(framed);
        continue;
      }
      for (const cell of cellsForNode(framed)) if (isEmptyContent(cell)) cell.innerHTML = CELL_HTML;
      if (table.hasAttribute('style') && !isSmartTable(table)) moveStyleToParagraphs(table);
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const cell of copy.querySelectorAll(`[${lettersName}]`)) dropOldValue(cell);
    for (const table of copy.querySelectorAll('table')) writeColumnHeads(table);
    const writesLayout = this.editor!.context.format !== format.CLIPBOARD;
    for (const frame of copy.querySelectorAll('vq-table')) clearAdornments(frame, writesLayout);
  }

  override handleDomUpdate({ range }: DomUpdateEvent): void {
    const around = vqTablefor(range.startContainer);
    if (around) {
      layout(around);
      return;
    }
    const container = range.commonAncestorContainer;
    if (!(container instanceof Element)) return;
    for (const frame of container.querySelectorAll('vq-table'))
      if (isVqtable(frame) && range.comparePoint(frame, 0) === 0) layout(frame);
  }
}
