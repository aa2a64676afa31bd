/*
 * Moves a table's column widths out of its cells into one fresh `col` for each grid column. The
 * widths come from the old list unless the layout is to be measured, else from the cells, else
 * from an even share of the table's width; failing these, the columns stay free. `parseWidth`
 * brings each source to a `Width`, and the chosen source ends as one text or null per column. The
 * table's own width is read on the way, so it must still be in place when `normalizeColgroup`
 * runs.
 */
import { pixelsIn } from '../../../common/text/pixelsIn';
import { CELL_MIN_WIDTH, CELL_WIDTH } from '../../base/structure/tableDefs';
import { getNoteWidth } from '../../base/styles/noteWidth';
import { cellsForNode, colsOf } from '../model/findTables';
import { infosOf, matrix } from '../model/matrix';

type Unit = 'px' | '%' | undefined;

interface Width {
  /** Pixels, or a fraction of 1. */
  value: number;
  unit: Unit;
}

/**
 * A bare number counts as pixels and a percentage becomes a fraction: "80" gives 80 in px, "50%"
 * gives 0.5 in %. What does not match, such as "auto" or "*", gives 0 without a unit, which
 * callers read as nothing said.
 */
function parseWidth(text: string | null | undefined): Width {
  const found = /^\s*([\d.]+)\s*(px|%|pt|in|cm|mm)?\s*$/i.exec(text ?? '');
  if (!found) return { value: 0, unit: undefined };
  const value = Number.parseFloat(found[1]) || 0;
  const unit = found[2]?.toLowerCase() ?? 'px';
  return unit === '%' ? { value: value / 100, unit: '%' } : { value: value * pixelsIn[unit], unit: 'px' };
}

const inPixels = ({ value, unit }: Width): number => {
  if (unit === '%') return value * (getNoteWidth() - 1);
  return unit === 'px' ? value : getNoteWidth();
};

/** One text for each column of the old list, or null where a column keeps its content's width. */
type Widths = (string | null)[];

function fromOldCols(cols: HTMLTableColElement[], count: number, table: Width, toPixel: boolean): Widths {
  const texts = cols.flatMap(col =>
    Array<string>(col.span).fill(col.getAttribute('width') || col.style.width),
  );
  // A list that does not match the grid's column count is dropped as a whole, since its widths
  // could not be told apart by column.
  if (texts.length !== count) return Array(count).fill(toPixel ? `${CELL_WIDTH}px` : null);
  const tableWidth = inPixels(table);
  let unit: Unit = toPixel ? 'px' : table.unit;
  const isStar = texts.map(text => text.trim() === '*');
  const values = texts.map((text, at) => {
    const width = parseWidth(text);
    if (!toPixel && (isStar[at] || width.unit)) unit = width.unit === '%' ? '%' : 'px';
    if (isStar[at]) return 0;
    if (width.unit === '%') return toPixel ? width.value * tableWidth : width.value;
    return width.value || (toPixel || width.unit ? CELL_WIDTH : 0);
  });
  if (!unit) return Array(count).fill(`${CELL_WIDTH}px`);
  // Stars share what the other columns leave. In a 600px table read to pixels, "50%" and "*" give
  // 300 and 0, so the star gets the remaining 300. Without stars the share is no usable number,
  // but then no column reads it.
  const rest = (unit === '%' ? 1 : tableWidth) - values.reduce((sum, value) => sum + value, 0);
  const stars = isStar.filter(Boolean).length;
  const share = Math.max(unit === '%' ? rest / stars : Math.round(rest / stars), 0);
  return values.map((value, at) => {
    const width = isStar[at] ? share : value;
    if (unit === '%') return `${Math.round(width * 100)}%`;
    return `${Math.round(toPixel ? Math.max(width || CELL_WIDTH, CELL_MIN_WIDTH) : width || CELL_WIDTH)}px`;
  });
}

interface Sample {
  width: number;
  columns: number[];
}

/** Cells over several columns count for what the narrower ones leave open. */
function fromSamples(samples: Sample[], count: number, unit: Unit, table: Width, toPixel: boolean): Widths {
  // Narrow cells settle their columns first: with 100 over column 0 and 300 over columns 0 and 1,
  // column 1 gets 300 - 100 = 200. When a pass settles nothing, `shares` lets a cell divide its
  // rest evenly over its open columns.
  const widths: (number | undefined)[] = Array(count).fill(undefined);
  let left = [...samples].sort((a, b) => b.columns.length - a.columns.length);
  for (let shares = false; widths.includes(undefined) && left.length; ) {
    const before = left.length;
    for (const sample of [...left].reverse()) {
      if (sample.columns.length > 1) {
        for (const column of sample.columns) sample.width -= widths[column] ?? 0;
        // Settled columns leave the list once they are subtracted, or a later pass would subtract
        // them again.
        sample.columns = sample.columns.filter(column => widths[column] === undefined);
      }
      if (sample.columns.length > 1 && !shares) continue;
      for (const column of sample.columns)
        widths[column] ??= Math.max(sample.width, 0) / sample.columns.length;
      left = left.filter(other => other !== sample);
    }
    if (left.length === before) {
      if (shares) break;
      shares = true;
    }
  }
  return widths.map(width => {
    if (unit === '%') return `${Math.round(width ? width * inPixels(table) : CELL_WIDTH)}px`;
    const pixels = width || CELL_WIDTH;
    return `${Math.round(toPixel && unit === 'px' ? Math.max(pixels, CELL_MIN_WIDTH) : pixels)}px`;
  });
}

/** The widths that the cells give, as long as all give them in one unit; the cells then lose them. */
function takeSamples(table: HTMLTableElement, hasCols: boolean, byLayout: boolean) {
  const samples: Sample[] = [];
  const cells = cellsForNode(table);
  // Unless the layout is measured, an old list leaves the unit open and nothing is collected;
  // without such a list, the first cell sets the unit for the rest.
  let unit: Unit = byLayout ? 'px' : hasCols ? undefined : parseWidth(cells[0]?.style.width).unit;
  const infos = infosOf(matrix(table) ?? []);
  for (const { node, startColIndex, endColIndex } of infos) {
    const width: Width = byLayout ? { value: node.offsetWidth, unit } : parseWidth(node.style.width);
    if (unit && width.unit && width.unit !== unit) {
      // One cell in another unit discards what was collected, and without a unit the later cells
      // are skipped too.
      unit = undefined;
      samples.length = 0;
    }
    if (!unit || !width.value) continue;
    const columns = Array.from({ length: endColIndex - startColIndex + 1 }, (_, at) => startColIndex + at);
    samples.push({ width: width.value, columns });
  }
  // This is a loop of its own because taking widths away while measuring could change the
  // `offsetWidth` of cells still to come.
  for (const cell of cells) {
    for (const name of ['width', 'min-width', 'max-width']) cell.style.removeProperty(name);
    if (!cell.getAttribute('style')) cell.removeAttribute('style');
  }
  return { samples, unit };
}

function evenWidths(count: number, table: Width): Widths {
  const whole = table.unit ? inPixels(table) / count : CELL_WIDTH;
  return Array(count).fill(`${Math.round(Math.max(whole, CELL_MIN_WIDTH))}px`);
}

/** Gives the table a list of columns, one for each column of its grid. */
export function normalizeColgroup(
  table: HTMLTableElement,
  normalizeToPixel = false,
  layoutCalculation = false,
): void {
  if (layoutCalculation && !normalizeToPixel)
    throw new Error('Invalid combination of normalizeToPixel=false and layoutCalculation=true.');
  const old = table.querySelector<HTMLElement>(':scope > colgroup');
  // The first row stands for the whole grid, so the rows must have been brought to one length
  // before.
  const count = matrix(table)?.[0]?.length ?? 0;
  const styled = parseWidth(table.style.width);
  const width = styled.unit ? styled : parseWidth(table.getAttribute('width'));
  const { samples, unit } = takeSamples(table, old !== null, layoutCalculation);
  let widths: Widths = Array(count).fill(null);
  if (old && !layoutCalculation) widths = fromOldCols(colsOf(table), count, width, normalizeToPixel);
  else if (samples.length) widths = fromSamples(samples, count, unit, width, normalizeToPixel);
  else if (normalizeToPixel || width.unit === 'px') widths = evenWidths(count, width);
  const colgroup = document.createElement('colgroup');
  for (const text of widths) {
    const col = document.createElement('col');
    if (text) col.setAttribute('style', `width: ${text};`);
    colgroup.append(col);
  }
  // The new list is not in the table yet, so this removes the old ones alone; `colsOf` has already
  // read them.
  for (const list of table.querySelectorAll(':scope > colgroup')) list.remove();
  const [body] = table.tBodies;
  if (body) body.before(colgroup);
  else table.prepend(colgroup);
}
