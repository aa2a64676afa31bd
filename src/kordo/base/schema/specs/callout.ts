/*
 * Reads and writes a coloured box of paragraphs as a div that a flag marks as a callout. In a
 * stored note toVQML puts an encoded record with the colour in place of the flag, and the VQML
 * rule unpacks it with storedColor. On the clipboard the colour has a declaration of its own,
 * which is read through the attribute specs.
 */
import { encodeRecord } from '../../text/base64';
import { attrsFromMarkup, attrsToMarkup } from '../../vqml/attrCodec';
import type { Attrs, KordoNodeSpec } from '../specTypes';
import { declaredWithData, markup } from './attributes';
import { box } from './box';
import { withDeclarations } from './styleText';

const attrs: KordoNodeSpec['attrs'] = {
  style: markup,
  callout: { ...declaredWithData, default: true },
  bgColorId: { default: null, vqStyleAttr: true, dataAttr: true },
};

/** The colour travels inside the declaration that marks the block as a callout. */
function storedColor(text: unknown): { bgColorId?: string } {
  // A plain flag carries no colour. Anything else is tried as a record, and text that can't be
  // decoded still leaves a callout, only without colour.
  if (text === true || text === 'true') return {};
  try {
    const { bgColorId } = JSON.parse(atob(String(text)));
    return typeof bgColorId === 'string' ? { bgColorId } : {};
  } catch {
    return {};
  }
}

const readCopy = (element: HTMLElement): Attrs => ({
  ...attrsFromMarkup(element, attrs!, false),
  callout: true,
});

export const callout: KordoNodeSpec = {
  ...box,
  attrs,
  parseVQML: [
    {
      tag: 'div',
      getAttrs(element) {
        // The flag may hold the record at this point, so it is reset to true once the colour is
        // taken out.
        const read = attrsFromMarkup(element, attrs!, false);
        return read.callout ? { ...read, ...storedColor(read.callout), callout: true } : false;
      },
    },
  ],
  parseClipboard: [
    {
      tag: 'div',
      preserveWhitespace: 'full',
      getAttrs: element => (attrsFromMarkup(element, attrs!, false).callout ? readCopy(element) : false),
    },
    { tag: 'callout', preserveWhitespace: 'full', priority: 51, getAttrs: readCopy },
  ],
  toVQML({ attrs: { bgColorId, ...own } }) {
    // With bgColorId 'color123456' the flag becomes the encoded record; with null it stays as it
    // was.
    const mark = bgColorId ? encodeRecord({ bgColorId }) : own.callout;
    return ['div', attrsToMarkup({ ...own, callout: mark }, attrs!), 0];
  },
  toClipboard(node) {
    const own = attrsToMarkup(node.attrs, attrs!);
    const { bgColorId } = node.attrs;
    return [
      'div',
      { ...own, style: withDeclarations(own.style, { '--vq-bgColorId': bgColorId || null }) },
      0,
    ];
  },
  toDOM: () => ['vq-callout', { spellcheck: 'false' }, ['div', { class: 'calloutContent' }, 0]],
};
