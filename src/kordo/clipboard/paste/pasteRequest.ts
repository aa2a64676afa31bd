import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { withoutMindMapMarks } from '../../../common/text/mindMapMarks';
import type { ResourceRecord } from '../../base/resources/ResourceManager';
import { renderedText } from '../clipboardText';
import { looksLikeNote } from '../ownMarkup';
import type { PasteOptions } from '../pasteOptions';

interface ClipboardValue {
  type?: string;
  value?: string;
}

/** What the host sends with the command `paste`: HTML, one value, or all that its clipboard offers. */
export type PasteRequest =
  | string
  | {
      value?: string;
      type?: string;
      values?: ClipboardValue[];
      resources?: ResourceRecord[];
      /** Marks of audio resources, by hash. */
      mark?: Record<string, unknown[]>;
      matchStyle?: boolean;
      retainStyle?: boolean;
    };

/** The whole content is one image or file: a piece of this editor's clipboard without its marker. */
const singleElement = /^<(?:img|embed)\b[^<>]*\/?>$/;

const wrapper = '<div style="--vq-clipboard:true;--vq-pm-slice:1 1 [];">';

const wrapped = (html: string) => (singleElement.test(html.trim()) ? `${wrapper}${html.trim()}</div>` : html);

/** Whether the marker came from a copy in this editor, and not with that wrapper. */
export const wasCopiedHere = (html: string): boolean => looksLikeNote(html.replace(wrapper, ''));

/** The older editor copies tasks as a picture that names them: here they are a check list. */
function listTasks(picture: string, data: string): string {
  try {
    const tasks: ({ checked?: boolean; title?: string } | null)[] = JSON.parse(decodeURIComponent(data));
    const items = tasks.map(task => {
      const box = `<span data-vq-todo="true">${task?.checked ? '[x]' : '[]'}</span>`;
      return `<li>${box}${escapeMarkup(task?.title || '')}</li>`;
    });
    return `<ul>${items.join('')}</ul>`;
  } catch {
    return picture;
  }
}

/** What other pages of ours mark on the clipboard, as a note has it. */
function readMarks(value: string, type: string): string {
  const read = withoutMindMapMarks(value, type);
  return type === 'text/html'
    ? read.replace(/<img\b[^<>]*\sdata-tasks-clipboard="([^"]*)"[^<>]*>/g, listTasks)
    : read;
}

type Values = NonNullable<PasteOptions['values']>;

export function normalizePasteRequest(
  request: PasteRequest | null | undefined,
): Required<
  Pick<
    PasteOptions,
    | 'values'
    | 'matchStyle'
    | 'retainStyle'
    | 'select'
    | 'vqclipboard'
    | 'pasteValue'
    | 'type'
    | 'tableType'
    | 'resources'
  >
> {
  const values: Values = [];
  let pasteValue = '';
  let type = '';
  let resources: ResourceRecord[] = [];
  const record = request && typeof request === 'object' ? request : {};
  const offered = Array.isArray(record.values) ? record.values : [];

  if (typeof request === 'string') {
    if (request) {
      pasteValue = readMarks(request, 'text/html');
      values.push({ type: 'text/html', value: pasteValue });
      type = 'text/html';
    }
  } else if (offered.some(entry => entry?.value && /^text\/(?:html|plain)$/.test(entry.type ?? ''))) {
    for (const entry of offered.slice().reverse()) {
      if (!entry?.type || typeof entry.value !== 'string' || !entry.value) continue;
      const read = readMarks(entry.value, entry.type);
      const value = entry.type === 'text/html' ? wrapped(read) : read;
      values.push({ type: entry.type, value });
      if (entry.type !== 'text/html') continue;
      pasteValue = value;
      type = 'text/html';
    }
    if (!type) pasteValue = values.find(entry => entry.type === 'text/plain')?.value ?? '';
    if (Array.isArray(record.resources)) resources = record.resources;
    const marks = record.mark ?? {};
    resources = resources.map(resource =>
      marks[resource.hash] ? { ...resource, marks: marks[resource.hash] } : resource,
    );
  } else if (typeof record.value === 'string' && record.value) {
    type = record.type === 'plain' ? 'text/plain' : 'text/html';
    const read = readMarks(record.value, type);
    pasteValue = type === 'text/html' ? wrapped(read) : read;
    values.push({ type, value: pasteValue });
    if (record.type === 'html') values.push({ type: 'text/plain', value: renderedText(pasteValue) });
    if (Array.isArray(record.resources)) resources = record.resources;
  }

  return {
    values,
    matchStyle: !!record.matchStyle,
    retainStyle: !!record.retainStyle,
    select: false,
    vqclipboard: looksLikeNote(pasteValue),
    pasteValue,
    type,
    tableType: '',
    resources,
  };
}
