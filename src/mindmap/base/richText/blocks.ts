/*
 * Two tables tie block types to elements and style fields to CSS properties, and both directions
 * of conversion read them. Parsing goes through blockTypeOf and handleNodeStyle, writing through
 * createNodeStyle, and getNodeStyle gives React its style object from a field list of its own.
 */
import type { CSSProperties } from 'react';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import type { BlockStyles, RichTextBlock } from './RichTextEditor';

/** Block type to element name. */
export const blockTags: { readonly [type: string]: string } = {
  'bulleted-list': 'ul',
  'block-quote': 'blockquote',
  'list-item': 'li',
  'numbered-list': 'ol',
  paragraph: 'p',
  h1: 'h1',
  h2: 'h2',
  h3: 'h3',
};

/**
 * DOM tag names may come in capitals: "UL" gives 'bulleted-list', while "DIV" gives undefined.
 */
export const blockTypeOf = (tagName: string): string | undefined =>
  Object.keys(blockTags).find(type => blockTags[type] === tagName.toLowerCase());

const containers = ['bulleted-list', 'numbered-list', 'block-quote'];
export const isContainer = (type: string | undefined): boolean => containers.includes(type ?? '');

/** Block field to CSS property. */
export const PARAGRAPH_STYLES_ALIASE = {
  align: 'text-align',
  lineHeight: 'line-height',
  letterSpacing: 'letter-spacing',
  textDecoration: 'text-decoration',
  opacity: 'opacity',
} as const;
export const PARAGRAPH_STYLES = Object.keys(PARAGRAPH_STYLES_ALIASE) as (keyof BlockStyles)[];

/**
 * Only a missing value gets the fallback, so an opacity of 0 stays 0.
 */
export function getNodeStyle(block: RichTextBlock): CSSProperties {
  return {
    textAlign: (block.align ?? 'initial') as CSSProperties['textAlign'],
    lineHeight: block.lineHeight ?? 'normal',
    letterSpacing: block.letterSpacing ?? 'normal',
    textDecoration: block.textDecoration ?? 'none',
    opacity: block.opacity ?? 1,
  };
}

/** Defaults for a caller's texts: a font size, and paragraph styles by block type. */
export type CustomStyles = { fontSize?: string } & { [type: string]: BlockStyles | string | undefined };

export function handleNodeStyle(type: string, element: HTMLElement, customStyles: CustomStyles): BlockStyles {
  const defaults = customStyles[type];
  const styles: BlockStyles = {};
  for (const field of PARAGRAPH_STYLES) {
    const own = element.style.getPropertyValue(PARAGRAPH_STYLES_ALIASE[field]);
    // The element's inline style wins over the caller's default. With "text-align: center" and
    // defaults of align 'left' and lineHeight '2', the result is align 'center' and lineHeight
    // '2'. The type check is there because the key fontSize holds a plain string.
    const value = own || (typeof defaults === 'object' ? defaults[field] : undefined);
    if (value) styles[field] = value;
  }
  return styles;
}

/** The style that every stored paragraph, heading and list item carries. */
export function createNodeStyle(block: RichTextBlock): string {
  const written = Object.entries(block).flatMap(([field, value]) =>
    Object.hasOwn(PARAGRAPH_STYLES_ALIASE, field) && value !== undefined
      ? [`${PARAGRAPH_STYLES_ALIASE[field as keyof BlockStyles]}: ${escapeMarkup(String(value))};`]
      : [],
  );
  // The margin stands first and alone on an unstyled block, the exact form that displayMarkup's
  // pattern for plain markup accepts. An align of 'center' gives "margin: 0;text-align: center;".
  return `margin: 0;${written.join('')}`;
}
