/*
 * Writes a table with its optional head, row by row and cell by cell. Cell content comes from the
 * writer that is passed in as `CellRules`, which recurses into the blocks of the cell. Off
 * Windows, a degree or progress cell that holds a lone number is drawn as icons or a bar instead.
 * Text that does not fit the cell's type is kept and marked with a class.
 */
import type { Node } from 'prosemirror-model';
import { getLogger } from '../../../common/log/loggers';
import { type HeadInfo, readHeadInfos } from '../../base/tables/headInfos';
import { escapeAttribute, escapeText, kebabCase } from './blockNoteText';

const log = getLogger('blockNote');

/** What a table needs of the rules around it. */
export interface CellRules {
  isWindows: boolean;
  runsToMarkup(cell: Node, pos: number): string;
}

const patterns: { readonly [cellType: string]: RegExp } = {
  percent: /^\d+\.?\d*%?$/,
  currency: /^[¥$€]?\d+\.?\d*$/,
  number: /^-?\d+(\.\d+)?$/,
};

/**
 * Empty text and types without a pattern pass. For `percent`, `12.5%` fits and `12,5%` does not; a
 * minus sign fits `number` alone.
 */
function isValid(type: string, text: string): boolean {
  const pattern = Object.hasOwn(patterns, type) ? patterns[type] : undefined;
  return !pattern || !text || pattern.test(text);
}

function degreeIcons(
  { maxDegree = 5, icons = '' }: { maxDegree?: unknown; icons?: unknown },
  value: number,
): string {
  const icon = (index: number) =>
    `<span class="degreeIcon ${escapeAttribute(icons)} ${index < value ? 'active' : 'inactive'}"></span>`;
  // At most 100 icons are made, however large the number in the note is. A maximum that is 0 or
  // not a number gives none.
  const all = Array.from({ length: Math.min(Number(maxDegree) || 0, 100) }, (_, index) => icon(index));
  return `<div class="degreeIconContainer">${all.join('')}</div>`;
}

function progressBar({ max = 100 }: { max?: unknown }, value: number): string {
  // 30 with a maximum of 60 gives 50 percent. A maximum of 0 or one that is not a number counts as
  // 100, which avoids dividing by zero.
  const percent = (100 * value) / (Number(max) || 100);
  const parts = [
    '<div class="rc-slider-rail"></div>',
    `<div class="rc-slider-track" style="left: 0%; right: auto; width: ${percent}%;"></div>`,
    '<div class="rc-slider-step"></div>',
    '<div class="rc-slider-mark"></div>',
  ];
  const bar = `<div class="progressBar"><div class="rc-slider">${parts.join('')}</div></div>`;
  return `<div class="progressBarContainer">${bar}<div class="progressBarValue">${value}</div></div>`;
}

/** Merged cells may hold more than the value that icons or a bar show, which then stands there as text. */
const isLevel = ({ childCount, firstChild, textContent }: Node) =>
  childCount === 1 &&
  firstChild!.isTextblock &&
  firstChild!.content.size === textContent.length &&
  !Number.isNaN(Number(textContent));

function smartTableCellToMarkup(cell: Node, pos: number, rules: CellRules): string {
  const { typeInfo, colspan, colwidth, backgroundColor, textAlign } = cell.attrs;
  const { type = '', data = {} } = typeInfo ?? {};
  const text = cell.textContent;
  let content = rules.runsToMarkup(cell, pos);
  // An empty paragraph passes `isLevel` too, as `Number('')` is 0, and is drawn with the value 0.
  const isDrawn = !rules.isWindows && isLevel(cell);
  // The default above covers only undefined, so a null `data` still has to be replaced here.
  if (isDrawn && type === 'degree') content = degreeIcons(data ?? {}, Number(text));
  if (isDrawn && type === 'progressBar') content = progressBar(data ?? {}, Number(text));
  const width = colwidth?.[0] ? `${colwidth[0]}px` : 'auto';
  const background = escapeAttribute(backgroundColor || 'auto');
  const style = `width: ${width}; background-color: ${background}; text-align: ${escapeAttribute(textAlign || 'auto')};`;
  const span = colspan ? ` colspan="${colspan}"` : '';
  const rowspan = cell.attrs.rowspan > 1 ? ` rowspan="${cell.attrs.rowspan}"` : '';
  return `<td${span}${rowspan} class="${isValid(type, text) ? '' : 'invalid'}" style="${style}"><div>${content}</div></td>`;
}

function headToMarkup({ text, style, cellStyle }: HeadInfo): string {
  // A `fontSize` of 12 becomes `font-size: 12pt`; other values are written with the unit that they
  // bring, if they have one.
  const declarations = Object.entries(style).map(
    ([name, value]) => `${kebabCase(name)}: ${value}${name === 'fontSize' ? 'pt' : ''}`,
  );
  const background = escapeAttribute(cellStyle.background || 'auto');
  return `<th style="background: ${background};"><span style="${escapeAttribute(declarations.join(';'))}">${escapeText(text)}</span></th>`;
}

/** A plain or smart table; `pos` is where it starts. */
export function tableToMarkup(table: Node, pos: number, rules: CellRules): string {
  const { cols = [], width } = table.attrs;
  const headInfos = readHeadInfos(table.attrs.headInfos);
  // A mismatch is only logged: the table is written all the same, with the heads that could be
  // read.
  if (table.type.name === 'smarttable' && headInfos.length !== cols.length)
    log.error('TableCompiler: 表头数量信息不完整!', headInfos.length, cols.length);
  const head = headInfos.length ? `<tr>${headInfos.map(headToMarkup).join('')}</tr>` : '';
  const rows: string[] = [];
  table.forEach((row, rowOffset) => {
    const cells: string[] = [];
    row.forEach((cell, offset) => {
      // One step goes into the table and one into the row: with the table at 0, the first cell is
      // at 2. The position must be exact, as code blocks inside a cell look up their lines by it.
      cells.push(smartTableCellToMarkup(cell, pos + 1 + rowOffset + 1 + offset, rules));
    });
    rows.push(`<tr>${cells.join('')}</tr>`);
  });
  const body = `<thead>${head}</thead><tbody>${rows.join('')}</tbody>`;
  return `<div class="vqcp-kordo-table-container"><table style="width: ${escapeAttribute(width || 'auto')};">${body}</table></div>`;
}
