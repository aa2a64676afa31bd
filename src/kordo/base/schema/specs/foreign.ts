/*
 * Keeps blocks that the editor can't represent. Foreign content holds a piece of markup as text,
 * which is cleaned when it is read and again each time it is rendered, and one rendering serves
 * storage, clipboard and screen. A fallback block holds the record of an unknown node and passes
 * it through storage, showing only a notice in the editor.
 */
import { parseInert } from '../../../../common/dom/inertDocument';
import { ResourceManager } from '../../resources/ResourceManager';
import { attrsFromMarkup, attrsToMarkup } from '../../vqml/attrCodec';
import { cleaning } from '../../vqml/cleaning.carried';
import { markupStructureSchema } from '../../vqml/htmlStructureSchema';
import { VqmlParser } from '../../vqml/vqmlParser';
import { VqmlSerializer } from '../../vqml/vqmlSerializer';
import type { Attrs, KordoNodeSpec } from '../specTypes';
import { declaredWithData, local } from './attributes';

const attrs: KordoNodeSpec['attrs'] = {
  vqml: local,
  simplifyOnPaste: { default: true, dataAttr: true },
  resources: { ...local, also: ['object'] },
};

/** The records of the note's resources that the markup refers to, by their hash. */
function referredResources(markup: string): Attrs {
  // A resource counts as referred to if its hash stands in a hash or src attribute or in an
  // address. The blank before the attribute names keeps longer names that end the same way, such
  // as data-hash, from matching.
  const found: Attrs = {};
  for (const [hash, record] of ResourceManager.getResourceMap()) {
    if ([` hash="${hash}"`, `?hash=${hash}`, ` src="${hash}"`].some(text => markup.includes(text)))
      found[hash] = record;
  }
  return found;
}

function readForeign(element: HTMLElement): Attrs {
  // An empty vqml attribute counts as none, and the element's content is used. Cleaning comes
  // first, so resources named only in removed markup aren't collected.
  const vqml = cleaning().cleanBoxedMarkup(element.getAttribute('vqml') || element.innerHTML);
  const simplify = attrsFromMarkup(element, attrs!, false).simplifyOnPaste;
  // Only the text 'true' turns this on; an element that doesn't say so gives false, whatever the
  // default in the spec.
  return { vqml, simplifyOnPaste: simplify === 'true', resources: referredResources(vqml) };
}

/** The markup itself, as regular elements without anything that runs. */
function renderForeign(vqml: string | null): DocumentFragment | string {
  if (!vqml) return '';
  const markup = parseInert(cleaning().cleanBoxedMarkup(vqml));
  // Parsing into the structure schema and serializing again means that the result is built from
  // that schema's specs and not copied from the input. Full whitespace keeps blanks and line
  // breaks as they are.
  const structure = VqmlParser.fromSchema(markupStructureSchema).parse(markup, {
    preserveWhitespace: 'full',
  });
  return VqmlSerializer.fromSchema(markupStructureSchema).serializeFragment(structure.content);
}

/** A block of markup for which the editor has no form: shown and stored as it came. */
export const foreigncontent: KordoNodeSpec = {
  role: 'foreign',
  atom: true,
  group: 'section',
  marks: '',
  selectable: true,
  selectionStyling: true,
  selectOnDelete: true,
  preventDropIfRemoved: true,
  attrs,
  parseVQML: [{ tag: 'foreign-content', getAttrs: readForeign }],
  parseClipboard: [
    { tag: 'foreign-content, div[data-foreigncontent]', priority: 52, getAttrs: readForeign },
    { tag: '*', priority: 52, context: 'foreigncontent/', skip: true },
  ],
  toVQML: node => renderForeign(node.attrs.vqml),
  toClipboard(node) {
    const content = renderForeign(node.attrs.vqml);
    // Empty markup renders as an empty string, and there is nothing to wrap.
    if (typeof content === 'string') return content;
    const block = content.ownerDocument.createElement('div');
    block.setAttribute('data-foreigncontent', 'true');
    block.setAttribute('data-simplify-on-paste', 'false');
    block.append(content);
    return block;
  },
  toDOM(node) {
    const block = document.createElement('div');
    const content = renderForeign(node.attrs.vqml);
    // Append takes a string as well as a fragment, so empty markup needs no case of its own here.
    block.append(content);
    return block;
  },
};

const fallbackAttrs: KordoNodeSpec['attrs'] = { originalyfrag: declaredWithData };

/** A block of the shared document whose type this version doesn't know. */
export const fallback: KordoNodeSpec = {
  role: 'foreign',
  atom: true,
  group: 'section',
  selectable: true,
  selectionStyling: true,
  selectOnDelete: true,
  attrs: fallbackAttrs,
  parseVQML: [
    { tag: 'vq-fallback', getAttrs: element => attrsFromMarkup(element, fallbackAttrs!, false) },
    // What a save wrote comes back whole, so that the block outlives this version.
    {
      tag: 'div',
      priority: 51,
      // The comparison with true matters: without a style the chain gives undefined, which
      // ProseMirror takes as a match, and the rule would claim any plain div. False declines it.
      getAttrs: element =>
        element.getAttribute('style')?.includes('-vq-originalyfrag') === true &&
        attrsFromMarkup(element, fallbackAttrs!, false),
    },
  ],
  parseClipboard: [{ tag: 'span', getAttrs: () => false }],
  toVQML: node => ['div', attrsToMarkup(node.attrs, fallbackAttrs!)],
  // The clipboard gets an empty span without the record, so an unknown block isn't carried along
  // by copying.
  toClipboard: () => ['span'],
  toDOM: () => ['div', { class: 'fallback' }, '当前版本不支持该节点，更新后即可使用'],
};
