/*
 * Builds the element that takes the note's place on paper. The host's record and labels, which may
 * come as objects or JSON text, are first brought into plain records; createPrintVersion then
 * stacks an info table, a title and the note itself into one container. The note part is a clone
 * of the editor's surface, and files, checkboxes and column widths are changed in that clone, so
 * the caller can later drop the container and show the live note again.
 */
import { parseJson } from '../../../../common/text/parseJson';
import { createElement } from '../../../base/dom/createElement';
import type { Editor } from '../../../base/editor/Editor';
import { EditorLogger } from '../../../base/log/editorLog';
import {
  AUDIO_CLASS,
  CHECKBOX_CLASS,
  CHECKED_CLASS,
  CONTAINER_ID,
  GENERIC_ATTACHMENT_CLASS,
  HEADER_LABEL_CLASS,
  HEADER_TABLE_ID,
  HEADER_TEXT_CLASS,
  HEADER_TITLE_ID,
  PDF_CLASS,
  PRINT_INSERT_CLASS,
} from './printNames';
import './print.css';

const log = new EditorLogger('dravo.commands.PrintPreview');

const labels = {
  notebook: 'Notebook:',
  created: 'Created:',
  updated: 'Updated:',
  deleted: 'Deleted:',
  author: 'Author:',
  location: 'Location:',
  tags: 'Tags:',
  url: 'Source:',
  pdf_file: 'PDF File',
  audio_file: 'Audio File',
  generic_file: 'Generic File',
};

const shownInfo = ['author', 'notebook', 'created', 'tags', 'updated', 'url', 'deleted', 'location'] as const;

export type Labels = typeof labels;
export type NoteInfo = Partial<Record<(typeof shownInfo)[number] | 'title', string | null>> & {
  disable?: boolean;
};

/** What the host hands over, as a record or as JSON text; text that is no JSON counts as nothing. */
export function readRecord<Value extends object>(given: unknown): Partial<Value> {
  try {
    // Object() turns null and undefined into an empty record and hands an object back as it is, so
    // callers can read fields without a check.
    return Object(typeof given === 'string' && given ? parseJson(given) : given);
  } catch {
    return {};
  }
}

/**
 * The host's labels lie over the built-in ones, so it may send just those it wants to change. A
 * key sent as null still replaces the default.
 */
export const readLabels = (given: unknown): Labels => ({ ...labels, ...readRecord<Labels>(given) });

const added = <Name extends keyof HTMLElementTagNameMap>(name: Name, classes = '', text = '') =>
  createElement(name, { class: `${PRINT_INSERT_CLASS} ${classes}`.trim() }, text || null);

function infoTable(info: NoteInfo, texts: Labels): HTMLTableElement {
  const table = added('table');
  table.id = HEADER_TABLE_ID;
  for (const [at, name] of shownInfo.entries()) {
    // Two entries share a row: an even index opens one, an odd index goes into the last. So author
    // (0) and notebook (1) stand side by side, and created (2) begins the second row.
    const row = at % 2 ? table.rows[table.rows.length - 1] : table.insertRow();
    const cell = row.insertCell();
    const value = info[name];
    // The cell is already in the row by now. A missing value leaves it empty, and the entries
    // after it keep their column.
    if (value === null || value === undefined) continue;
    cell.append(
      createElement('span', { class: HEADER_LABEL_CLASS }, texts[name]),
      createElement('span', { class: HEADER_TEXT_CLASS }, ` ${value}`),
    );
  }
  return table;
}

function filePlaceholder(file: Element, texts: Labels): HTMLElement {
  // The spaces between the parts matter: the test for known embeds ends in one, so it matches a
  // whole type attribute and not just the beginning of a longer one.
  const type = `${file.getAttribute('type') ?? ''} ${file.getAttribute('data-type') ?? ''} ${file.id}`;
  if (file.matches('embed') && !/^corvanta\/x-(pdf|attachment) /.test(type))
    log.warning(`Found <embed> with unknown type! ${file}`);
  const kind = /pdf/.test(type) ? 'pdf' : /audio/.test(type) ? 'audio' : 'generic';
  const className = { pdf: PDF_CLASS, audio: AUDIO_CLASS, generic: GENERIC_ATTACHMENT_CLASS }[kind];
  // The kind is also part of the label's key, so a new kind needs a matching "_file" entry in the
  // labels as well as a class.
  return added('div', className, file.getAttribute('data-filename') || texts[`${kind}_file`]);
}

/** The columns keep their proportions, however narrow the paper is. */
function shareWidth(table: Element): void {
  // Only the table's own columns count, not those of a table nested in a cell.
  const columns = [...table.querySelectorAll<HTMLElement>(':scope > colgroup > col')];
  const widths = columns.map(({ style }) => Number.parseFloat(style.width) || 0);
  const whole = widths.reduce((sum, width) => sum + width, 0);
  // Widths of 100px and 300px become 25% and 75%. A column without a readable width counts as 0,
  // and if all do, the styles stay as they are, which also avoids a division by zero.
  if (whole) for (const [at, { style }] of columns.entries()) style.width = `${(100 * widths[at]) / whole}%`;
}

/** The note as paper can show it. */
function printableNote(editor: Editor, texts: Labels): ChildNode[] {
  const copy = editor.surface.cloneNode(true) as HTMLElement;
  editor.plugins.drawIntoCopy(copy);
  for (const child of copy.children) child.classList.add(PRINT_INSERT_CLASS);
  // The list is fixed when the query runs, so replacing elements inside the loop skips none.
  for (const file of copy.querySelectorAll('embed, .vq-media-file'))
    file.replaceWith(filePlaceholder(file, texts));
  for (const todo of copy.querySelectorAll('.vq-todo')) {
    const box = added('div', CHECKBOX_CLASS);
    box.classList.toggle(CHECKED_CLASS, todo.getAttribute('checked') === 'true');
    todo.replaceWith(box);
  }
  for (const table of copy.querySelectorAll('vq-table table')) shareWidth(table);
  return [...copy.childNodes];
}

/** What stands in the note's place while it is printed: what the host tells of the note, then the note. */
export function createPrintVersion(editor: Editor, info: NoteInfo, texts: Labels): HTMLElement {
  const container = added('div');
  container.id = CONTAINER_ID;
  // The flag and the title are no table entries. Left in, a note with only a title would get an
  // empty table.
  const { title, disable: _, ...others } = info;
  if (Object.values(others).some(value => value !== null && value !== undefined))
    container.append(infoTable(info, texts), document.createElement('hr'), added('br'));
  if (title) {
    const heading = added('div', '', title);
    heading.id = HEADER_TITLE_ID;
    container.append(heading, added('br'));
  }
  container.append(...printableNote(editor, texts));
  return container;
}
