/*
 * Reads and writes plain and smart tables with their rows and cells. Column widths run through all
 * of it: columnWidths works them out from the markup, readTable keeps them as cols on the table,
 * and cellWidths lays the same list over the grid to give each cell its share. On the way out,
 * attributes that stand for declarations are put back into the style text, in one form for storage
 * and another for the view. Smart tables build on the plain functions and add their column heads.
 */
import type { DOMOutputSpec, Node } from 'prosemirror-model';
import { textColorOn } from '../../tables/cellPalette';
import { readTypeInfo } from '../../tables/cellTypeInfo';
import { readHeadInfos } from '../../tables/headInfos';
import { tableKinds } from '../../tables/tableKinds';
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import type { AttrSpec, Attrs, KordoNodeSpec, MarkupRule } from '../specTypes';
import { aiAttributes, declared, each, local, markup, wholeNumber } from './attributes';
import { duringParse } from './duringParse';
import { inlineStyle, withDeclarations } from './styleText';

type Table = Record<string, AttrSpec>;

const declaredObject: AttrSpec = { vqml: true, vqStyleAttr: true, type: 'object' };
const line = '1px solid #d9d9d9';

/**
 * The table has the left and top lines and the cells have the right and bottom ones, so that
 * neighbours don't both draw the line between them.
 */
const frame: Table = {
  style: markup,
  fitwindow: { ...declaredObject, default: false },
  ...each(markup, 'summary', 'width', 'cellspacing', 'cellpadding', 'align'),
  cols: { default: [], type: 'object' },
  backgroundColor: local,
  ...each(declared, 'borderColor', 'borderWidth'),
  borderLeft: { default: line },
  borderTop: { default: line },
  borderCollapse: { default: 'collapse' },
  color: local,
  selected: { default: false },
};

/** Whoever prints a shared note does so alone. */
const printMode: AttrSpec = { default: false, yPrivate: true };

const plainAttrs: Table = { ...frame, printMode, ...aiAttributes };
const smartAttrs: Table = {
  ...frame,
  textAlign: local,
  verticalAlign: local,
  headInfos: { ...declaredObject, dataAttr: true, default: [], read: readHeadInfos, hasOwnFields: true },
  showCount: { ...declaredObject, dataAttr: true, default: false },
  type: { ...declared, dataAttr: true, default: 'smarttable' },
  printMode,
};

/**
 * Decimals are cut off, so "120.5px" gives 120. Text without a leading number gives null, and so
 * does zero: a width of 0 counts as none.
 */
const pixels = (text: string | null | undefined) => Number.parseInt(text ?? '', 10) || null;

/** The columns of a table itself: its cells may hold tables with columns of their own. */
function ownColumns(table: Element): Element[] | undefined {
  const group = Array.from(table.children).find(({ localName }) => localName === 'colgroup');
  // A col with a span of 3 stands for three columns and is listed three times. Without a colgroup
  // the result is undefined, which sends columnWidths to the cells of the first row; an empty
  // colgroup gives an empty list instead.
  const columns = group && Array.from(group.querySelectorAll('col'));
  // Spreadsheets name columns of one width together.
  return columns?.flatMap(column => Array<Element>(Math.min(column.span, mostColumnsSpanned)).fill(column));
}

/** What a percentage is of, where nothing else is known: the text's usual width. */
const usualWidth = 760;

const declaredWidth = (element: Element) =>
  (element as HTMLElement).style.width || element.getAttribute('width') || '';

/** In whole pixels, which is what columns have here. */
function widthIn(whole: number, element: Element): number | null {
  const width = declaredWidth(element);
  // "50%" of 760 gives 380. A share that rounds to 0 is null, as with pixels.
  return width.endsWith('%') ? Math.round((Number.parseFloat(width) * whole) / 100) || null : pixels(width);
}

/**
 * The widths of a table's columns: as its `colgroup` gives them, else as the cells of its first row do. Those
 * without one share what is left of the table's own width.
 */
function columnWidths(table: Element): (number | null)[] | undefined {
  // The table's own percentage is of the usual width, and those of its columns are of the table:
  // in a table of "50%", which is 380, a column of "25%" gets 95.
  const tableWidth = widthIn(usualWidth, table);
  const widthOf = (column: Element) => widthIn(tableWidth ?? usualWidth, column);
  const cells = Array.from((table as HTMLTableElement).rows[0]?.cells ?? []);
  const columns = ownColumns(table);
  const widths =
    columns?.map(widthOf) ??
    cells.flatMap(cell => {
      // The width of a cell over several columns does not tell how they divide it, so each of them
      // counts as unknown.
      const { colspan } = spansOf(cell, null);
      return colspan === 1 ? widthOf(cell) : Array<null>(colspan).fill(null);
    });
  // In a table of 600 with the widths 200, null and null, 400 are left and each unknown column
  // gets 200. A table of unknown width starts from 0, so nothing positive is left to share.
  const left = widths.reduce<number>((rest, width) => rest - (width ?? 0), tableWidth ?? 0);
  const share = Math.floor(left / widths.filter(width => !width).length);
  // When no width is missing, the share was divided by zero and is not finite. A share below the
  // least width is dropped too, and the gaps stay null.
  const isShared = Number.isFinite(share) && share >= tableKinds.table.leastWidth;
  const all = isShared ? widths.map(width => width ?? share) : widths;
  // A colgroup counts even without any width, because it still tells how many columns there are.
  // Widths guessed from cells need at least one that is known.
  return columns || all.some(width => width) ? all : undefined;
}

/** Attributes that live only in the view are no markup's business. */
function readTable(element: HTMLElement, table: Table): Attrs {
  const { selected, printMode, cols: _cols, ...read } = attrsFromMarkup(element, table, false);
  const styled = element.style.width;
  // The width in the style wins over the attribute. An attribute of "600" becomes "600px", a
  // percentage is kept as it is, and text without a number is dropped, so that the sum of the
  // columns can stand in for it.
  if (styled) read.width = styled;
  else if (read.width && !String(read.width).includes('%')) {
    const width = Number.parseInt(read.width, 10);
    if (Number.isNaN(width)) delete read.width;
    else read.width = `${width}px`;
  }
  const widths = columnWidths(element);
  if (widths) {
    const cols = widths.map(width => ({ width }));
    read.cols = cols;
    // Columns of 200, null and 100 make a table of "300px", but only where the markup gave no
    // width.
    const sum = cols.reduce((total, { width }) => total + (width ?? 0), 0);
    if (!read.width && sum) read.width = `${sum}px`;
  }
  return read;
}

/**
 * A column without a width still gets an empty col, so that the number of columns survives being
 * written and read.
 */
const columns = (node: Node): DOMOutputSpec => [
  'colgroup',
  ...(node.attrs.cols ?? []).map(({ width }: { width: number | null }) =>
    width ? ['col', { style: `width: ${width}px;` }] : ['col'],
  ),
];

function storedTable(node: Node, table: Table): Record<string, string | undefined> {
  const { attrs } = node;
  const written = attrsToMarkup(attrs, table);
  // Each declaration replaces the one of the same name in the style, and one without a value is
  // removed. A plain table has no textAlign or verticalAlign, so its style loses those two.
  const style = withDeclarations(written.style, {
    'background-color': attrs.backgroundColor,
    'border-left': attrs.borderLeft,
    'border-top': attrs.borderTop,
    'border-collapse': attrs.borderCollapse,
    color: attrs.color,
    width: attrs.width,
    'text-align': attrs.textAlign,
    'vertical-align': attrs.verticalAlign,
  });
  return { ...written, style };
}

/** The attributes of the element that shows a table. */
function shownTable(node: Node): Record<string, string | undefined> {
  const { attrs } = node;
  // The widths are shown by the colgroup and the selection is the view's own affair, so neither
  // becomes an attribute of the element.
  const { cols, selected, ...shown } = attrsToDom(attrs, node.type.spec.attrs!);
  const style = withDeclarations(shown.style, {
    'background-color': attrs.backgroundColor,
    'border-color': null,
    'border-width': attrs.borderWidth,
    color: attrs.color,
    width: attrs.width,
    'text-align': attrs.textAlign,
    'vertical-align': attrs.verticalAlign,
  });
  return { ...shown, style };
}

const tableSpec: KordoNodeSpec = {
  role: 'table',
  content: 'tr+',
  tableRole: 'table',
  group: 'section',
  isolating: true,
  selectionStyling: true,
  selectOnDelete: true,
  preventDropIfRemoved: true,
  isLinkable: true,
};

const shownPlain = (node: Node): DOMOutputSpec => ['table', shownTable(node), columns(node), ['tbody', 0]];
const readPlain: MarkupRule[] = [{ tag: 'table', getAttrs: element => readTable(element, plainAttrs) }];

/** Stored tables keep their colours; those of other pages stay behind. */
const storedColors = (element: HTMLElement) => inlineStyle(element, 'backgroundColor', 'color');

/** The older editor says by its side margins where a table stands. */
function storedPlace({ style: { marginLeft, marginRight } }: HTMLElement): Attrs {
  // Two automatic margins centre the table, and one on the left alone pushes it to the right.
  // Otherwise nothing is returned, and an align that was read before stays.
  return marginLeft === 'auto' ? { align: marginRight === 'auto' ? 'center' : 'right' } : {};
}

export const table: KordoNodeSpec = {
  ...tableSpec,
  attrs: plainAttrs,
  parseVQML: [
    {
      tag: 'table',
      // Later entries win: colours come from the style, null where it has none, and the place
      // overrides the align attribute. The clipboard rule leaves both steps out.
      getAttrs: element => ({
        ...readTable(element, plainAttrs),
        ...storedColors(element),
        ...storedPlace(element),
      }),
    },
  ],
  parseClipboard: readPlain,
  toVQML: node => ['table', storedTable(node, plainAttrs), columns(node), ['tbody', 0]],
  toClipboard: shownPlain,
  toDOM: shownPlain,
};

/** Its declarations as in a note, besides what every shown table has. */
function shownSmart(node: Node): DOMOutputSpec {
  const { style, ...shown } = shownTable(node);
  // The style just built goes in as the node's own, so the declared attributes are added to that
  // one and not to the stored text.
  const declarations = attrsToMarkup({ ...node.attrs, style }, smartAttrs).style;
  return [
    'table',
    { ...shown, style: withDeclarations(declarations, { '--vq-clipboard': 'true' }) },
    columns(node),
    ['tbody', 0],
  ];
}

/**
 * False leaves the table to the next rule. The plain table's rule accepts any table and neither
 * sets a priority, so the smart one has to come first in the schema. As type defaults to
 * smarttable, the check depends on reading only what the markup says.
 */
function readSmart(element: HTMLElement): Attrs | false {
  if (attrsFromMarkup(element, smartAttrs, false).type !== 'smarttable') return false;
  const { textAlign, verticalAlign } = inlineStyle(element, 'textAlign', 'verticalAlign');
  const read = readTable(element, smartAttrs);
  // Text that is no JSON is kept: it may be all that is left of the titles.
  if ('headInfos' in read && typeof read.headInfos !== 'string')
    read.headInfos = readHeadInfos(read.headInfos);
  // The two alignments are added only when the style has them, so no null is put over what was
  // read.
  return {
    ...read,
    ...(textAlign && { textAlign }),
    ...(verticalAlign && { verticalAlign }),
  };
}

export const smarttable: KordoNodeSpec = {
  ...tableSpec,
  attrs: smartAttrs,
  parseVQML: [
    {
      tag: 'table',
      getAttrs(element) {
        const read = readSmart(element);
        return read && { ...read, ...storedColors(element) };
      },
    },
  ],
  parseClipboard: [{ tag: 'table', getAttrs: readSmart }],
  // ProseMirror wants the content hole to be the only child of its parent, so the head row needs a
  // thead of its own, apart from the tbody that takes the rows.
  toVQML: node => [
    'table',
    storedTable(node, smartAttrs),
    columns(node),
    [
      'thead',
      // The column heads, for readers that don't know smart tables. Reading leaves this row out.
      [
        'tr',
        { style: '--vq-compatible:true' },
        ...readHeadInfos(node.attrs.headInfos).map(({ text }) => ['td', text]),
      ],
    ],
    ['tbody', 0],
  ],
  toClipboard: shownSmart,
  toDOM: shownSmart,
};

const rowAttrs: Table = {
  style: markup,
  ...each(local, 'backgroundColor', 'textAlign', 'verticalAlign', 'borderWidth', 'color'),
};

/** The row's own declarations stay where no attribute says otherwise. */
const rowStyle = ({ attrs }: Node, style: string | undefined) =>
  withDeclarations(style, {
    ...(attrs.backgroundColor && { 'background-color': attrs.backgroundColor }),
    ...(attrs.borderWidth && { 'border-width': attrs.borderWidth }),
    ...(attrs.color && { color: attrs.color }),
    ...(attrs.textAlign && { 'text-align': attrs.textAlign }),
    ...(attrs.verticalAlign && { 'vertical-align': attrs.verticalAlign }),
  });

/** A row keeps its own declarations as they are. */
const readRow: MarkupRule[] = [{ tag: 'tr', getAttrs: element => attrsFromMarkup(element, rowAttrs) }];

const shownRow = (node: Node): DOMOutputSpec => {
  const shown = attrsToDom(node.attrs, rowAttrs);
  return ['tr', { ...shown, style: rowStyle(node, shown.style) }, 0];
};

/**
 * A row may be empty, as it is when cells that span down from above cover all its columns.
 */
export const tr: KordoNodeSpec = {
  role: 'row',
  takesNoComment: true,
  content: '(th | td)*',
  tableRole: 'row',
  selectable: false,
  preventDropIfRemoved: true,
  isLinkable: true,
  attrs: rowAttrs,
  parseVQML: readRow,
  parseClipboard: readRow,
  toVQML(node) {
    const written = attrsToMarkup(node.attrs, rowAttrs);
    return ['tr', { ...written, style: rowStyle(node, written.style) }, 0];
  },
  toClipboard: shownRow,
  toDOM: shownRow,
};

const cellAttrs: Table = {
  ...each(markup, 'style', 'abbr', 'nowrap', 'height'),
  colspan: { ...wholeNumber(1, 1, 1000), vqml: true },
  rowspan: { ...wholeNumber(1, 1, 65_534), vqml: true },
  colwidth: {
    default: null,
    type: 'object',
    // An entry is null for a column of unknown width, which is not the same as null in place of
    // the whole list.
    allows: widths =>
      Array.isArray(widths) && widths.every(width => width === null || typeof width === 'number'),
  },
  ...each(local, 'rowheight', 'backgroundColor', 'textAlign', 'verticalAlign'),
  borderRight: { default: line },
  borderBottom: { default: line },
  color: local,
  typeInfo: { ...declaredObject, dataAttr: true, default: { type: 'text', data: {} }, read: readTypeInfo },
  cellValue: { ...declaredObject, default: '' },
  createTime: { ...declared, useRegExp: true },
  updateTime: { ...declared, useRegExp: true },
  createMember: declared,
  updateMember: declared,
  changeType: { default: false, yPrivate: true },
};

/** No table that people read has more; a grid is laid out for every column that a cell claims. */
const mostColumnsSpanned = 100;

/** Rows that are pasted into a table come without their own. */
const spansOf = (cell: HTMLTableCellElement, table: HTMLTableElement | null) => ({
  colspan: Math.min(cell.colSpan, mostColumnsSpanned),
  rowspan:
    cell.rowSpan > 1
      ? Math.min(cell.rowSpan, (table?.rows ?? cell.parentElement?.parentNode?.children)?.length || 1)
      : 1,
});

/** The widths of the columns under each cell of a table. */
const cellWidths = duringParse((table: HTMLTableElement) => {
  // Maps a cell to the widths of its columns, or to null when one of them is unknown. The map
  // stays empty when nothing is known of the table's columns.
  const found = new Map<Element, number[] | null>();
  const widths = columnWidths(table);
  if (!widths) return found;
  // Each tbody is a grid of its own, since a rowspan does not reach beyond its section. Cells in a
  // thead are left out when there is a tbody.
  for (const section of table.tBodies.length ? Array.from(table.tBodies) : [table]) {
    const taken: boolean[][] = [];
    Array.from((section as HTMLTableSectionElement).rows).forEach((row, y) => {
      let x = 0;
      for (const cell of Array.from(row.cells)) {
        // Skips places that cells from rows above reach into. If the first cell of row 0 has a
        // rowspan of 2, the first cell of row 1 starts at column 1, not 0.
        while (taken[y]?.[x]) x++;
        const { colspan, rowspan } = spansOf(cell, table);
        const right = x + colspan;
        // Marks the cell's whole area, in rows that are still to come as well. spansOf has capped
        // both spans, so a huge number in the markup cannot blow up these loops.
        for (let below = 0; below < rowspan; below++) {
          taken[y + below] ??= [];
          for (let i = x; i < right; i++) taken[y + below][i] = true;
        }
        const own = widths.slice(x, right);
        // The slice is shorter than the colspan when the cell reaches past the known columns: with
        // widths 100 and 200, a cell of colspan 2 at column 1 finds only 200 and gets null.
        found.set(cell, own.length === colspan && own.every(w => w) ? (own as number[]) : null);
        x = right;
      }
    });
  }
  return found;
});

function widthsOf(cell: HTMLElement, colspan: number): number[] | null {
  const given = cell.getAttribute('data-colwidth');
  // "100,200" is taken for a colspan of 2, but not for 1, where the list would no longer fit the
  // cell. A list with a null is written as "100,", fails the pattern, and leaves the answer to the
  // table's columns.
  if (given && /^\d+(,\d+)*$/.test(given)) {
    const widths = given.split(',').map(Number);
    if (widths.length === colspan) return widths;
  }
  const table = cell.closest('table');
  return (table && cellWidths(table).get(cell)) ?? null;
}

function readCell(element: HTMLElement): Attrs {
  // The names taken out here are dropped, so lines and text colour of a cell are not carried over
  // from the markup.
  const { changeType, rowheight, colwidth, borderRight, borderBottom, color, ...read } = attrsFromMarkup(
    element,
    cellAttrs,
    false,
  );
  const { colspan, rowspan } = spansOf(element as HTMLTableCellElement, element.closest('table'));
  // The style wins; a height attribute of "40" becomes "40px", and one without a number "0px".
  const height = element.style.height || (read.height ? `${Number.parseInt(read.height, 10) || 0}px` : null);
  // A cell without typeInfo must not get the key, so that the default of the attribute applies.
  if ('typeInfo' in read) read.typeInfo = readTypeInfo(read.typeInfo);
  return {
    ...read,
    ...inlineStyle(element, 'backgroundColor', 'textAlign', 'verticalAlign'),
    colspan,
    rowspan,
    height,
    colwidth: widthsOf(element, colspan),
  };
}

function storedCell({ attrs }: Node): Record<string, string | undefined> {
  const { height, colspan, rowspan, ...written } = attrsToMarkup(attrs, cellAttrs);
  // An empty background or alignment is turned into null, which removes the declaration.
  const style = withDeclarations(written.style, {
    'background-color': attrs.backgroundColor || null,
    'border-right': attrs.borderRight,
    'border-bottom': attrs.borderBottom,
    padding: '10px',
    color: attrs.color,
    'text-align': attrs.textAlign || null,
    'vertical-align': attrs.verticalAlign || null,
  });
  // A span of 1 is what HTML assumes anyway, so it is not written.
  return {
    ...written,
    ...(attrs.colspan !== 1 && { colspan }),
    ...(attrs.rowspan !== 1 && { rowspan }),
    style,
  };
}

/** The height of one text line of a cell, and the space above and below it. */
export const smartTableCellMetrics = { row: 23, gap: 8 };

function shownCell(node: Node): Record<string, string | undefined> {
  const { attrs } = node;
  const { colspan, rowspan, ...shown } = attrsToDom(attrs, node.type.spec.attrs!);
  const { row, gap } = smartTableCellMetrics;
  const rows = attrs.rowspan;
  // Without a colour of its own, the text gets one that goes with the background. A cell over 3
  // rows is given 4 gaps of 8 and 3 lines of 23, which makes 101px: two gaps for each row, less
  // the outermost two.
  const style = withDeclarations(shown.style, {
    'border-color': null,
    'border-width': null,
    'background-color': attrs.backgroundColor,
    color: attrs.color || textColorOn(attrs.backgroundColor) || null,
    'text-align': attrs.textAlign,
    'vertical-align': attrs.verticalAlign,
    ...(rows > 1 && { height: `${(2 * rows - 2) * gap + rows * row}px` }),
  });
  return {
    ...shown,
    ...(attrs.colspan !== 1 && { colspan }),
    ...(rows !== 1 && { rowspan }),
    style,
  };
}

/**
 * Both kinds of cell share attributes, reader and writers; they differ in tag and table role, and
 * only td has a block id.
 */
function cellSpec(tag: 'td' | 'th', tableRole: string): KordoNodeSpec {
  const read: MarkupRule[] = [{ tag, getAttrs: readCell }];
  return {
    content: 'section+',
    strictContent: 'tablecontent+',
    tableRole,
    role: 'cell',
    hasBlockId: tag === 'td',
    takesNoComment: true,
    isolating: true,
    unsplittable: true,
    isLinkable: true,
    preventDropIfRemoved: true,
    attrs: cellAttrs,
    parseVQML: read,
    parseClipboard: read,
    toVQML: node => [tag, storedCell(node), 0],
    // The copy is the stored form with the widths added, because cells can be pasted without the
    // colgroup they came from; widthsOf reads them back.
    toClipboard: node => [tag, { ...storedCell(node), 'data-colwidth': node.attrs.colwidth?.join(',') }, 0],
    toDOM: node => [tag, shownCell(node), 0],
  };
}

export const td = cellSpec('td', 'cell');
export const th = cellSpec('th', 'header_cell');
