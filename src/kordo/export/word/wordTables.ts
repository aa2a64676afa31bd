/*
 * Writes the opening parts of Word tables, and whole rows for the heads and statistics of smart
 * tables. For an ordinary table the order matters: expandRowSpans puts in the placeholders,
 * wordTableStart then measures all cells and stores their paperWidth, and wordCellStart reads it.
 * The tree itself carries these results from step to step. The start functions leave their
 * elements open for the caller to fill and close.
 */
import { usualRoom } from '../../../common/word/pageRoom';
import {
  type Property,
  properties,
  property,
  shading,
  textColor,
  textSize,
} from '../../../common/word/properties';
import { wordRun, wordText } from '../../../common/word/runs';
import { continueSpans, tableHead, widestColumn } from '../../../common/word/tables';
import { xml } from '../../../common/word/xml';
import { type HeadStyle, readHeadInfos } from '../../base/tables/headInfos';
import type { ExportNode } from './exportNode';
import { alignment } from './wordParagraphProperties';

const cellsOf = (row: ExportNode) => row.content ?? [];

/** Below a cell that spans rows stands a placeholder in each of them. */
export function expandRowSpans(table: ExportNode): ExportNode {
  const rows = table.content ?? [];
  const cells = continueSpans(rows.map(cellsOf), {
    // The copy is shallow: it shares attrs and content with the original cell, and parent links in
    // that content aren't changed to point to it.
    start: cell => ({ ...cell, mergeStart: true }),
    // The placeholder repeats the colspan, so that it covers the same columns as the cell above.
    // Its empty paragraph is needed because Word expects one in every cell.
    continued: colspan => ({
      type: 'td',
      attrs: { colspan },
      merge: true,
      content: [{ type: 'p', attrs: {} }],
    }),
  });
  // The rows are changed in place, so the table returned is the one that was passed in.
  for (const [index, row] of rows.entries()) row.content = cells[index];
  return table;
}

/**
 * A missing or zero colspan counts as one column: a cell with 2 and one without make 3.
 */
const columnsIn = (row: ExportNode) =>
  cellsOf(row).reduce((count, { attrs }) => count + (attrs?.colspan || 1), 0);

/** A cell's own wish, which its row may have no room for. */
function wantedWidth({ attrs = {} }: ExportNode): number {
  // A colspan of 2 with widths 100 and 150 wants 20 × 250 = 5000 twentieths of a point, or
  // widestColumn if that is less. A single cell uses just its first width, and one without any
  // gets 3800.
  const { colspan = 1, colwidth } = attrs;
  const widths: number[] = colwidth?.length ? (colspan > 1 ? colwidth : colwidth.slice(0, 1)) : [];
  const width = widths.reduce((sum, own) => sum + (own || 0), 0);
  return width ? Math.min(20 * width, widestColumn) : 3800;
}

/** What stands before the rows. The cells learn how wide they are on paper. */
export function wordTableStart({ attrs, content = [] }: ExportNode): string {
  const { cols = [] } = attrs ?? {};
  const rowWidth = (row: ExportNode) => cellsOf(row).reduce((sum, cell) => sum + wantedWidth(cell), 0);
  // The row that wants the most sets one scale for the whole table. If it wants twice the room, a
  // cell of 3800 becomes 1900; a table that fits isn't stretched. The 1 keeps the division valid
  // when there are no rows.
  const scale = Math.min(1, usualRoom.width / Math.max(...content.map(rowWidth), 1));
  for (const cell of content.flatMap(cellsOf)) cell.paperWidth = Math.round(wantedWidth(cell) * scale);
  // Rows may reach further than cols: with two cols and a row of colspans 1 and 3 the grid has
  // four columns, the last two with width 0.
  const count = Math.max(cols.length, ...content.map(columnsIn));
  return `<w:tbl>${tableHead(Array.from({ length: count }, (_, index) => cols[index]?.width || 0))}`;
}

/**
 * A vMerge with "restart" begins a merged block, and one without a value continues it. A cell that
 * wordTableStart hasn't measured gets width 0.
 */
export function wordCellStart({ attrs = {}, merge, mergeStart, paperWidth = 0 }: ExportNode): string {
  const { colspan = 1, verticalAlign, backgroundColor } = attrs;
  const list = [
    mergeStart && property('vMerge', { val: 'restart' }),
    merge && property('vMerge'),
    colspan > 1 && property('gridSpan', { val: colspan }),
    verticalAlign && property('vAlign', { val: verticalPlaces[verticalAlign] ?? 'top' }),
    property('tcW', { w: paperWidth, type: 'dxa' }),
    shading(backgroundColor),
  ];
  return `<w:tc>${properties('tcPr', list)}`;
}

/**
 * Word says center where the page says middle. A name not listed here ends up as top in
 * wordCellStart.
 */
const verticalPlaces: { readonly [align: string]: string } = {
  top: 'top',
  middle: 'center',
  center: 'center',
  bottom: 'bottom',
};

/** The column heads of a smart table, each with the style that its text has there. */
export function wordSmartTableHeaderRow({ attrs }: ExportNode): string {
  const cells = readHeadInfos(attrs?.headInfos).map(({ text, style, cellStyle }) =>
    xml(
      'w:tc',
      {},
      properties('tcPr', [shading(cellStyle.background)]),
      xml(
        'w:p',
        {},
        properties('pPr', [property('jc', { val: 'center' }), alignment(cellStyle.textAlign)]),
        wordRun(headStyle(style), wordText(text)),
      ),
    ),
  );
  // Without heads there is no row at all, since a row needs at least one cell.
  return cells.length ? xml('w:tr', {}, ...cells) : '';
}

function headStyle(style: HeadStyle): (Property | null)[] {
  const font = style.fontFamily;
  const decoration = String(style.textDecoration ?? '');
  // Sizes may carry a unit: "14px" is read as 14. Weights of normal and 100 to 500 stay plain,
  // while 600 or bold gives bold. One decoration value can hold both lines, so each is looked for
  // separately.
  return [
    textColor(style.color),
    ...(style.fontSize ? textSize(Number.parseFloat(String(style.fontSize))) : []),
    font ? property('rFonts', { ascii: font, eastAsia: font, cs: font }) : null,
    style.fontStyle && style.fontStyle !== 'normal' ? property('i') : null,
    style.fontWeight && !/^(?:normal|[1-5]00)$/.test(String(style.fontWeight)) ? property('b') : null,
    shading(style.background),
    decoration.includes('underline') ? property('u', { val: 'single' }) : null,
    decoration.includes('line-through') ? property('strike') : null,
  ];
}

/** The statistics under a smart table, as the page shows them. */
export function wordStatisticsRow({ attrs, index = 0 }: ExportNode): string {
  if (!attrs?.showCount) return '';
  // The values exist only on the page, so index has to be this table's place among the smart
  // tables there. If none is found, the list stays empty and no row is written.
  const table = document.querySelectorAll('vq-smarttable')[index];
  const containers = table?.querySelectorAll('div[class*="calculateContainerInner"]') ?? [];
  // The last container is the one that counts, and each of its child nodes becomes a cell.
  const values = [...(containers[containers.length - 1]?.childNodes ?? [])].map(child =>
    // As it shows there, with its line breaks.
    // biome-ignore lint/performance/useDomNodeTextContent: see above.
    child instanceof HTMLElement ? child.innerText : (child.textContent ?? ''),
  );
  const cells = values.map(text => xml('w:tc', {}, xml('w:p', {}, wordRun([], wordText(text)))));
  return cells.length ? xml('w:tr', {}, ...cells) : '';
}
