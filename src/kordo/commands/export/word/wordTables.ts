/*
 * Writes the WordprocessingML of tables in pieces. The functions for the start of a table and of a
 * cell return tags that are still open, which the caller closes after the content. Row spans have
 * to be expanded before these run, because Word wants a cell in every row of a vertical merge, and
 * because the column count is taken from the rows' cells. The header and statistics rows of smart
 * tables come as whole rows, or as an empty string when there is nothing to show.
 */
import {
  type Property,
  properties,
  property,
  shading,
  textColor,
  textSize,
} from '../../../../common/word/properties';
import { xml } from '../../../../common/word/xml';
import type { ExportNode } from './exportNode';
import { alignment } from './wordParagraphProperties';
import { wordRun, wordText } from './wordRuns';

/** Columns are no wider than that. */
const mostWidth = 8000;

const cellsOf = (row: ExportNode) => row.content ?? [];

/** Below a cell that spans rows stands a placeholder in each of them. */
export function expandRowSpans(table: ExportNode): ExportNode {
  // Changes the rows' own cell arrays and returns the same table. The cells keep their `rowspan`,
  // so a second run would insert the placeholders again.
  const rows = table.content ?? [];
  // Rows go from top to bottom and cells from left to right, so that placeholders already inserted
  // count when the column of a later cell is worked out.
  rows.forEach((row, index) => {
    for (let at = 0; at < cellsOf(row).length; at++) {
      const cell = cellsOf(row)[at];
      const { rowspan = 1, colspan } = cell.attrs ?? {};
      if (rowspan <= 1) continue;
      cellsOf(row)[at] = { ...cell, mergeStart: true };
      // `slice` stops at the last row, so a span that reaches beyond the table does no harm: in a
      // table of three rows, a `rowspan` of 5 in the second gives one placeholder.
      for (const below of rows.slice(index + 1, index + rowspan)) {
        if (!cellsOf(below).length) continue;
        const placeholder = {
          type: 'td',
          attrs: { colspan },
          merge: true,
          content: [{ type: 'p', attrs: {} }],
        };
        // Matches by column, not by cell index. If a cell two columns wide stands before the
        // spanning one, that one is in column 2; in a row of single cells below, the placeholder
        // goes behind the second.
        cellsOf(below).splice(columnPlace(below, columnOf(row, at)), 0, placeholder);
      }
    }
  });
  return table;
}

/**
 * A missing or zero `colspan` counts as one column.
 */
const spanOf = ({ attrs }: ExportNode): number => attrs?.colspan || 1;

/** The column in which a cell of a row stands. */
const columnOf = (row: ExportNode, at: number) =>
  cellsOf(row)
    .slice(0, at)
    .reduce((column, cell) => column + spanOf(cell), 0);

/** Before which of a row's cells that column is. */
function columnPlace(row: ExportNode, column: number): number {
  let passed = 0;
  let place = 0;
  for (const cell of cellsOf(row)) {
    // When the row ends before the column is reached, the loop runs out and the place is behind
    // its last cell.
    if (passed >= column) break;
    passed += spanOf(cell);
    place++;
  }
  return place;
}

export function wordTableStart({ attrs, content }: ExportNode): string {
  const { cols = [] } = attrs ?? {};
  // The widest row counts too, as `cols` may be missing or too short. Two `cols` and a row with
  // spans 2 and 1 give three grid columns, the third with width 0.
  const count = Math.max(cols.length, ...(content ?? []).map(row => columnOf(row, cellsOf(row).length)));
  // Fifteen twentieths of a point make one CSS pixel: 100 pixels become 1500, while 600 would be
  // 9000 and are cut to 8000.
  const columns = Array.from({ length: count }, (_, index) =>
    xml('w:gridCol', { 'w:w': Math.min(Math.round(15 * (cols[index]?.width || 0)), mostWidth) }),
  );
  const look = xml(
    'w:tblPr',
    {},
    xml('w:tblStyle', { 'w:val': 'ad' }),
    xml('w:tblW', { 'w:w': 0, 'w:type': 'auto' }),
  );
  return `<w:tbl>${look}${xml('w:tblGrid', {}, ...columns)}`;
}

export function wordCellStart({ attrs = {}, merge, mergeStart }: ExportNode): string {
  const { colspan = 1, colwidth, verticalAlign, backgroundColor } = attrs;
  // A cell that spans columns adds up all its widths; any other takes the first. Spanning 100 and
  // 150 pixels gives 250, written below as 5000. Without widths, the fixed 3800 is used.
  const widths: number[] = colwidth?.length ? (colspan > 1 ? colwidth : colwidth.slice(0, 1)) : [];
  const width = widths.reduce((sum, own) => sum + (own || 0), 0);
  const list = [
    mergeStart && property('vMerge', { val: 'restart' }),
    merge && property('vMerge'),
    colspan > 1 && property('gridSpan', { val: colspan }),
    verticalAlign && property('vAlign', { val: verticalPlaces[verticalAlign] ?? 'top' }),
    property('tcW', { w: width ? Math.min(Math.round(20 * width), mostWidth) : 3800, type: 'dxa' }),
    shading(backgroundColor),
  ];
  return `<w:tc>${properties('tcPr', list)}`;
}

/**
 * Word's word for the middle is `center`. Values not listed here fall back to `top`.
 */
const verticalPlaces: { readonly [align: string]: string } = {
  top: 'top',
  middle: 'center',
  center: 'center',
  bottom: 'bottom',
};

type HeadStyle = Record<string, string | undefined>;

/** The column heads of a smart table, each with the style that its text has there. */
export function wordSmartTableHeaderRow({ attrs }: ExportNode): string {
  const heads: { text?: string; style?: HeadStyle; cellStyle?: HeadStyle }[] = attrs?.headInfos ?? [];
  const cells = heads.map(({ text, style = {}, cellStyle = {} }) =>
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
  // A row without cells isn't written, since Word needs at least one in a row.
  return cells.length ? xml('w:tr', {}, ...cells) : '';
}

/**
 * Translates CSS values into run properties. A size such as `14px` is read as 14; weights of
 * `normal` and 100 to 500 stay plain, others become bold. One decoration can ask for both
 * underline and strike.
 */
function headStyle(style: HeadStyle): (Property | null)[] {
  const font = style.fontFamily;
  const decoration = String(style.textDecoration ?? '');
  return [
    textColor(style.color),
    ...(style.fontSize ? textSize(Number.parseFloat(style.fontSize)) : []),
    font ? property('rFonts', { ascii: font, eastAsia: font, cs: font }) : null,
    style.fontStyle && style.fontStyle !== 'normal' ? property('i') : null,
    style.fontWeight && !/^(?:normal|[1-5]00)$/.test(style.fontWeight) ? property('b') : null,
    shading(style.background),
    decoration.includes('underline') ? property('u', { val: 'single' }) : null,
    decoration.includes('line-through') ? property('strike') : null,
  ];
}

/** The statistics under a smart table, as the page shows them. */
export function wordStatisticsRow({ attrs, index = 0 }: ExportNode): string {
  if (!attrs?.showCount) return '';
  // `index` counts the smart tables in page order, so it has to be the node's place among them. If
  // there is none, the values stay empty and no row is written.
  const table = document.querySelectorAll('vq-smarttable')[index];
  const containers = table?.querySelectorAll('div[class*="calculateContainerInner"]') ?? [];
  // When several containers match, the last one is taken, and each of its child nodes becomes a
  // cell.
  const values = [...(containers[containers.length - 1]?.childNodes ?? [])].map(child =>
    // As it shows there, with its line breaks.
    // biome-ignore lint/performance/useDomNodeTextContent: see above.
    child instanceof HTMLElement ? child.innerText : (child.textContent ?? ''),
  );
  const cells = values.map(text => xml('w:tc', {}, xml('w:p', {}, wordRun([], wordText(text)))));
  return cells.length ? xml('w:tr', {}, ...cells) : '';
}
