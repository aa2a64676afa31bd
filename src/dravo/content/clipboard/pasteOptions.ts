import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { linesOf } from '../../../common/text/linesOf';
import { withoutMindMapMarks } from '../../../common/text/mindMapMarks';
import type { EditorContext, ResourceDict } from '../../base/editor/EditorContext';
import { format } from '../../base/editor/format';

interface PasteValue {
  type: string;
  value: string;
}

interface PasteRecord {
  type?: string;
  value?: string;
  values?: PasteValue[];
  resources?: ResourceDict[];
  matchStyle?: boolean;
  mode?: string;
  fromDrag?: boolean;
}

/** HTML, or what the host read from the clipboard. */
export type PasteOptions = string | PasteRecord;

export interface NormalizedPasteOptions {
  values: PasteValue[];
  /** The content takes the looks of the place that it comes to. */
  matchStyle: boolean;
  unstyled: boolean;
  fromDrag: boolean;
  pasteValue: string;
  resources: ResourceDict[];
}

export const MIME = { TEXT_HTML: 'text/html', TEXT_PLAIN: 'text/plain' } as const;

/** The newer editor writes it with two hyphens, and what it has cut through behind it. */
const marker = / ?-?-vq-clipboard:\s*true;(?:--vq-pm-slice:[^"]*?\];)?/;
const noteLink = /^\s*<a href="corvanta:\/\/\/view\/[^"]*"[^>]*>[^<]*<\/a>$/;
const noteLinkColour = /style="color:#69aa35;?"/;

/** A link to a note that the host has put on the clipboard counts as our own. */
const markNoteLink = (html: string) =>
  noteLink.test(html) ? html.replace(noteLinkColour, 'style="-vq-clipboard:true;"') : html;

/** Spreadsheets put rows on the clipboard without their table, and a parser would run their cells together. */
const withTable = (html: string) =>
  /^(?:\s|<!--[^>]*-->)*<(?:col|colgroup|thead|tbody|tr|td|th)[\s>]/i.test(html)
    ? `<table>${html}</table>`
    : html;

/** Plain text as HTML: a block for each line, and blanks that stay. */
export const getContent = (text: string): string =>
  linesOf(text)
    .map(line => {
      const kept = escapeMarkup(line)
        .replaceAll('\t', '\u00a0'.repeat(4))
        .replace(/ {2,}/g, blanks => '\u00a0'.repeat(blanks.length));
      return `<div>${kept || '<br>'}</div>`;
    })
    .join('');

function valuesOf(options: PasteOptions): PasteValue[] {
  if (typeof options === 'string') return options ? [{ type: MIME.TEXT_HTML, value: options }] : [];
  const usable = (Array.isArray(options?.values) ? options.values : []).filter(
    ({ type, value }) => value && (type === MIME.TEXT_HTML || type === MIME.TEXT_PLAIN),
  );
  if (usable.length || !options?.value) return usable;
  return [{ type: options.type === 'plain' ? MIME.TEXT_PLAIN : MIME.TEXT_HTML, value: options.value }];
}

export const getValueType = ({ values }: NormalizedPasteOptions, wanted: string): string =>
  (wanted === MIME.TEXT_PLAIN ? [...values].reverse() : values).find(({ type }) => type === wanted)?.value ??
  '';

/** Says what to paste, and tells the context where it comes from. */
export function normalizeOptions(options: PasteOptions, context: EditorContext): NormalizedPasteOptions {
  const values = valuesOf(options).map(({ type, value }) => ({
    type,
    value: withoutMindMapMarks(value, type),
  }));
  const { matchStyle, mode, fromDrag = false, resources } = Object(options) as PasteRecord;
  const html = values.find(({ type }) => type === MIME.TEXT_HTML);
  const plain = values.filter(({ type }) => type === MIME.TEXT_PLAIN).at(-1);
  const chosen = html ? withTable(markNoteLink(html.value)) : getContent(plain?.value ?? '');
  if (values.length) {
    context.format = format.CLIPBOARD;
    context.copyPaste.externalContent = !html || !marker.test(chosen);
  }
  const dicts = Array.isArray(resources) ? resources : [];
  for (const dict of dicts) context.resources[dict.id ?? dict.reference ?? dict.hash ?? ''] = dict;
  return {
    values,
    matchStyle: !fromDrag && (Boolean(matchStyle) || mode === 'plain'),
    unstyled: false,
    fromDrag,
    resources: dicts,
    pasteValue: values.length
      ? `<div>${html ? chosen.replace(new RegExp(marker, 'g'), '') : chosen}</div>`
      : '',
  };
}

/** What to paste, with the pictures that the host shows for its files as those files. */
export function amendPasteMediaHtml({ pasteValue, resources }: NormalizedPasteOptions): string {
  const files = resources.filter(({ hash, mime }) => hash && !String(mime).includes('image'));
  if (!files.length) return pasteValue;
  const content = parseInert(pasteValue);
  for (const image of content.querySelectorAll('img:not([data-hash])')) {
    const file = files.find(({ hash }) => hash && image.getAttribute('src')?.includes(hash));
    if (!file) continue;
    const embed = content.ownerDocument.createElement('embed');
    embed.setAttribute('src', file.url ?? '');
    embed.setAttribute('type', 'corvanta/x-attachment');
    embed.id = `vq-media:${file.mime}:${file.hash}`;
    image.replaceWith(embed);
  }
  return content.innerHTML;
}
