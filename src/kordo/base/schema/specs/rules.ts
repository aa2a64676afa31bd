/*
 * Defines two nodes that share the hr tag: a visible rule, and an invisible break between
 * sections. isSectionBreak tells them apart in both directions of reading, so an element is taken
 * by one of them at most. The break has no attributes and writes its marks as fixed text.
 */
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import type { KordoNodeSpec, MarkupRule } from '../specTypes';
import { aiAttributes, each, markup } from './attributes';

const attrs: KordoNodeSpec['attrs'] = {
  ...each(markup, 'style', 'align', 'noshade', 'size', 'width'),
  ...aiAttributes,
};

/** In the style of a rule, it makes a section break of it. */
const breakMarker = '-corvanta-vqcp-section-break';

/**
 * One mark is enough. The marker starts with a hyphen, so that it also completes the attribute
 * name data-corvanta-vqcp-section-break.
 */
const isSectionBreak = (element: HTMLElement) =>
  element.getAttribute('style')?.includes(breakMarker) === true ||
  element.hasAttribute(`data${breakMarker}`) ||
  element.dataset.sectionbreak === 'true';

const readRule: MarkupRule[] = [
  { tag: 'hr', getAttrs: element => !isSectionBreak(element) && attrsFromMarkup(element, attrs!, false) },
];

export const hr: KordoNodeSpec = {
  role: 'rule',
  atom: true,
  group: 'section',
  selectionStyling: true,
  attrs,
  parseVQML: readRule,
  parseClipboard: readRule,
  toVQML: node => ['hr', attrsToMarkup(node.attrs, attrs!)],
  toClipboard: node => ['hr', attrsToDom(node.attrs, node.type.spec.attrs!)],
  toDOM: node => [
    'div',
    {
      ...attrsToDom(node.attrs, node.type.spec.attrs!),
      class: 'kordo-block kordo-hr',
      contenteditable: 'false',
    },
  ],
};

/**
 * Null is a match without attributes, while false refuses the element. Priority 51 puts this
 * before rules with the default of 50.
 */
const readBreak: MarkupRule[] = [
  // Older notes have it as a `div`, which a paragraph would take.
  { tag: 'hr,div', priority: 51, getAttrs: element => isSectionBreak(element) && null },
];

/** Divides a note into parts, and shows nothing. */
export const sectionbreak: KordoNodeSpec = {
  role: 'rule',
  takesNoComment: true,
  group: 'section',
  atom: true,
  selectable: false,
  parseVQML: readBreak,
  parseClipboard: readBreak,
  // The marker in the style is the only thing by which a stored break is known again; without it,
  // it would be read as an hr.
  toVQML: () => ['hr', { style: `display:none;${breakMarker}:true;` }],
  toClipboard: () => ['hr', { 'data-sectionbreak': 'true', style: `display:none;${breakMarker}:true;` }],
  toDOM: () => ['hr', { 'data-sectionbreak': 'true', style: 'display:none;' }],
};
