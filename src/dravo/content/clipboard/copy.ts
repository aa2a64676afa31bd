import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { isA } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import { closest } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { setStyle } from '../../base/styles/styleText';

export interface CopyOptions {
  html?: boolean;
  plain?: boolean;
  resources?: boolean;
  /** Marks the HTML as this editor's own. */
  addMarker?: boolean;
}

export interface ClipboardPayload {
  plain: string;
  html: string;
  resources: object[];
}

const formatting =
  'span, font, b, strong, i, em, u, ins, s, strike, del, sub, sup, a, h1, h2, h3, h4, h5, h6';
const listParts = 'li, ul, ol';

/** The selected content with what gives it its form: its list, its link, and the formatting around it. */
function selectedContent(range: Range, editor: Editor): HTMLElement {
  const copied = document.createElement('div');
  copied.append(range.cloneContents());
  let around = closest(range.commonAncestorContainer, '*');
  while (around && around !== editor.field) {
    const startsWithItem = Boolean(copied.querySelector(':scope > li'));
    const isNeeded = around.matches(listParts) ? startsWithItem : around.matches(formatting);
    if (isNeeded && !(isA(around) && copied.querySelector('a'))) {
      const wrapper = around.cloneNode(false) as HTMLElement;
      wrapper.append(...copied.childNodes);
      copied.append(wrapper);
    }
    around = around.parentElement;
  }
  return copied;
}

/** What a selection is outside the editor. The context's format says for whom. */
export function copy(editor: Editor, options: CopyOptions, range = editor.getRange()): ClipboardPayload {
  const payload: ClipboardPayload = { plain: '', html: '', resources: [] };
  if (!range || range.collapsed) return payload;
  const content = selectedContent(range, editor);
  if (options.plain) payload.plain = plainText(content);
  if (options.resources)
    payload.resources = [...content.querySelectorAll<HTMLElement>('.vq-media')].map(({ dataset }) => ({
      hash: dataset.hash,
      mime: dataset.type,
      url: dataset.url,
      reference: dataset.reference,
      filename: dataset.filename,
      filesize: dataset.filesize,
    }));
  if (options.html) {
    const exported = parseInert(editor.exportContents(content));
    const first = exported.firstElementChild;
    if (options.addMarker !== false) {
      if (first) setStyle(first, '-vq-clipboard', 'true');
      else exported.innerHTML = `<span style="-vq-clipboard: true;">${exported.innerHTML}</span>`;
    }
    payload.html = exported.innerHTML;
  }
  return payload;
}

/** What is selected in a text box of the page. */
export function copyOutside(editor: Editor): ClipboardPayload {
  const box = editor.getFormField();
  const text =
    box?.value.slice(box.selectionStart ?? 0, box.selectionEnd ?? 0) ?? String(document.getSelection());
  return { plain: text, html: escapeMarkup(text), resources: [] };
}
