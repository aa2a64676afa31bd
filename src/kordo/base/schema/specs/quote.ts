/*
 * A quote is kept as a plain div, and a flag among its attributes tells it from other divs. Both
 * directions of markup share one attribute table, and the three parse rules end in readQuote. The
 * two written forms add the same fixed look to the node's own style, while the view gets a bare
 * vq-blockquote element.
 */
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import type { Attrs, KordoNodeSpec } from '../specTypes';
import { aiAttributes, declaredWithData, local, markup } from './attributes';
import { box } from './box';
import { inlineStyle, withDeclarations } from './styleText';

const attrs: KordoNodeSpec['attrs'] = {
  style: markup,
  blockquote: { ...declaredWithData, default: true },
  textAlign: local,
  ...aiAttributes,
};

/** The bar on the left, for readers that don't know quotes. */
const look = [
  'box-sizing: border-box;',
  'padding-left: 19px;',
  'padding-top: 6px;',
  'padding-bottom: 6px;',
  'border-left: 3px solid #b4c0cc;',
  'background-position: initial initial;',
  'background-repeat: initial initial;',
  'margin-top: 6px',
].join(' ');

/**
 * The flag comes last in the object, so it holds whatever the markup said, also for a blockquote
 * tag that carries none.
 */
const readQuote = (element: HTMLElement): Attrs => ({
  ...attrsFromMarkup(element, attrs!, false),
  ...inlineStyle(element, 'textAlign'),
  blockquote: true,
});

export const blockquote: KordoNodeSpec = {
  ...box,
  runningText: true,
  attrs,
  parseVQML: [
    {
      tag: 'div',
      // False makes the parser try the next rule, so other divs stay free for other nodes.
      getAttrs: element => !!attrsFromMarkup(element, attrs!, false).blockquote && readQuote(element),
    },
  ],
  parseClipboard: [
    {
      tag: 'div',
      preserveWhitespace: 'full',
      getAttrs: element =>
        (element.dataset.blockquote === 'true' ||
          element.getAttribute('style')?.includes('-vq-blockquote') === true) &&
        readQuote(element),
    },
    { tag: 'blockquote', preserveWhitespace: 'full', priority: 51, getAttrs: readQuote },
  ],
  toVQML(node) {
    const { style = '', ...own } = attrsToMarkup(node.attrs, attrs!);
    return ['div', { ...own, style: style + look }, 0];
  },
  toClipboard(node) {
    const { textAlign, ...shown } = attrsToDom(node.attrs, node.type.spec.attrs!);
    // The marker is what the div rule of the clipboard looks for, so a copied quote is read as one
    // again.
    const style = withDeclarations((node.attrs.style ?? '') + look, { '--vq-blockquote': 'true' });
    return ['div', { ...shown, style }, 0];
  },
  toDOM: () => ['vq-blockquote', { spellcheck: 'false' }, 0],
};
