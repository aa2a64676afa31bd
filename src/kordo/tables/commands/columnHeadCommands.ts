/*
 * Changes the text and look of column heads, which a smart table keeps together in its `headInfos`
 * attribute. For the host's dialog, `columnTitleRequest` hands out the present look and remembers
 * the column in `asked`; the command that comes back with the same place is led to that column by
 * `headAt`, and `changed` works out the new head. The two cell header commands need no such
 * request: they take the table around the selection and colour one head or all. Either way the
 * whole list is written back through `readHeadInfos`.
 */
import type { Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { CommandModule, CommandModules } from '../../base/commands/commandModule';
import { noteLives } from '../../base/editor/noteLives';
import { type HeadInfo, headInfosOf, readHeadInfos } from '../../base/tables/headInfos';
import { findSmartTable, type TableInfo } from '../../base/tables/tableFinders';
import { KeptColumn } from '../shared/KeptColumn';

type Part = 'style' | 'cellStyle';

interface StyleRow {
  part: Part;
  key: string;
  /** Switched on and off in a field that others share. */
  word?: string;
  /** The field of the request that holds the new value. */
  field?: string;
}

/**
 * The keys have to be lower case, as the command lowers its name before it looks here. A row has
 * either `word` or `field`, and `changed` relies on that.
 */
const rows: { readonly [command: string]: StyleRow } = {
  columnheaderbackgroundcolor: { part: 'cellStyle', key: 'background', field: 'color' },
  columnheadertextalign: { part: 'cellStyle', key: 'textAlign', field: 'align' },
  columnheaderunderline: { part: 'style', key: 'textDecoration', word: 'underline' },
  columnheaderstrikethrough: { part: 'style', key: 'textDecoration', word: 'line-through' },
  columnheaderitalic: { part: 'style', key: 'fontStyle', word: 'italic' },
  columnheaderbold: { part: 'style', key: 'fontWeight', word: '800' },
  columnheaderfontsize: { part: 'style', key: 'fontSize', field: 'fontSize' },
  columnheaderforecolor: { part: 'style', key: 'color', field: 'color' },
  columnheaderhighlight: { part: 'style', key: 'backgroundColor', field: 'color' },
};

interface HeadRequest {
  /** Inside the smart table. */
  pos?: number;
  column?: number;
  [field: string]: unknown;
}

function changed(head: HeadInfo, name: string, request: HeadRequest): HeadInfo {
  if (name === 'columnheadername') return { ...head, text: String(request.name ?? '') };
  const { part, key, word, field } = rows[name];
  const now = String(head[part][key] ?? '');
  let next: unknown;
  // Only this word comes or goes: 'underline' with 'line-through' becomes 'underline
  // line-through', and the next call leaves 'underline' again. An empty value gets a leading
  // space, as in ' 800', which `isBold` can still parse.
  if (word) next = now.includes(word) ? now.replace(word, '').trim() : `${now} ${word}`;
  // Asked for a second time it is switched off.
  else next = head[part][key] === request[field!] ? '' : request[field!];
  return { ...head, [part]: { ...head[part], [key]: next } };
}

interface AskedHead {
  pos: number;
  column: number;
  kept: KeptColumn;
}

/** The head that the host was asked to edit last, in a note. */
const asked = new WeakMap<object, AskedHead>();

/** The host answers with the place that it was told, however late: the column may have another by then. */
function headAt({ doc }: EditorState, { pos, column }: HeadRequest): (TableInfo & { column: number }) | null {
  if (typeof column !== 'number' || typeof pos !== 'number') return null;
  const last = asked.get(noteLives.current);
  // Only the very place that was handed out leads to the kept column. Its answer is final, so a
  // column that can't be found isn't replaced by whichever stands there now.
  if (last?.pos === pos && last.column === column) return last.kept.find(doc);
  // `resolve` throws outside the document, so the range is checked first.
  const table = pos > 0 && pos <= doc.content.size ? findSmartTable(doc.resolve(pos)) : null;
  return table && { ...table, column };
}

const columnHeadCommand: CommandModule<HeadRequest> = {
  execCommand({ name, value: request, state, dispatch }) {
    const found = name && request ? headAt(state, request) : null;
    const heads = found && headInfosOf(found.node);
    // A column without a head is refused before anything is changed.
    if (!heads?.[found!.column]) return false;
    heads[found!.column] = changed(heads[found!.column], name!.toLowerCase(), request!);
    dispatch?.(state.tr.setNodeAttribute(found!.pos, 'headInfos', readHeadInfos(heads)));
    return true;
  },
};

interface HeadStyleRequest {
  color?: string;
  info?: { index?: number; applyAll?: boolean };
}

/** Colours one head, or all. */
const headStyleCommand = (part: Part, key: string): CommandModule<HeadStyleRequest> => ({
  execCommand({ value: { color, info = {} } = {}, state, dispatch }) {
    const table = findSmartTable(state.selection.$from);
    if (!table) return false;
    const heads = headInfosOf(table.node);
    // Without `applyAll` and without an index no head matches, and the list is written back as it
    // was.
    const chosen = info.applyAll ? heads : heads.filter((_head, index) => index === info.index);
    for (const head of chosen) head[part] = { ...head[part], [key]: color };
    dispatch?.(state.tr.setNodeAttribute(table.pos, 'headInfos', readHeadInfos(heads)));
    return true;
  },
});

export const columnHeadCommands: CommandModules = {
  ...Object.fromEntries([...Object.keys(rows), 'columnheadername'].map(name => [name, columnHeadCommand])),
  smarttablecellheaderbackground: headStyleCommand('cellStyle', 'background'),
  smarttablecellheadercolor: headStyleCommand('style', 'color'),
};

/**
 * A weight that doesn't parse gives NaN, and NaN >= 600 is false, so a missing one isn't bold.
 */
const isBold = (weight: unknown): boolean => Number.parseInt(String(weight), 10) >= 600;

/** What the host has to know of a head to let the user edit it. */
export function columnTitleRequest(table: Node, pos: number, column: number) {
  // The column must have a head, or taking it apart throws.
  const { text, style, cellStyle } = headInfosOf(table)[column];
  const has = (value: unknown, word: string) => typeof value === 'string' && value.includes(word);
  // One past the table's start lies inside it, where `findSmartTable` can look outwards from. The
  // same number has to go into the answer below, because `headAt` compares the two.
  asked.set(noteLives.current, { pos: pos + 1, column, kept: new KeptColumn(table, column) });
  return {
    pos: pos + 1,
    column,
    currentName: text,
    bold: isBold(style.fontWeight),
    italic: has(style.fontStyle, 'italic'),
    underline: has(style.textDecoration, 'underline'),
    strike: has(style.textDecoration, 'line-through'),
    fontsize: style.fontSize || 14,
    forecolor: style.color,
    highlight: style.backgroundColor,
    textalign: cellStyle.textAlign || 'center',
    backgroundcolor: cellStyle.background,
  };
}
