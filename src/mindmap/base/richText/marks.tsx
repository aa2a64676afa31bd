import type { ReactNode } from 'react';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { addressRuns } from '../../../common/trust/addresses';
import type { Marks } from './RichTextEditor';

export interface MarkType<Key extends keyof Marks = keyof Marks> {
  type: Key;
  /** While editing; colours and sizes are the leaf's own style. */
  render?: (content: ReactNode, value: Marks[Key]) => ReactNode;
  /** What an element of stored markup adds to the marks of its text. */
  toJSON(element: HTMLElement): Partial<Marks>;
  toHTML(inner: string, value: unknown): string;
}

const hasText = (html: string) => html.replace(/<[^>]*>/g, '') !== '';

function tag(type: 'bold' | 'italic' | 'strikethrough' | 'underline', name: string): MarkType {
  const Tag = name as 'strong';
  return {
    type,
    render: content => <Tag>{content}</Tag>,
    toJSON: element => (element.tagName === name.toUpperCase() ? { [type]: true } : {}),
    toHTML: inner => `<${name}>${inner}</${name}>`,
  };
}

function style(type: 'color' | 'fontSize', property: string): MarkType {
  return {
    type,
    toJSON: element => (element.style?.[type] ? { [type]: element.style[type] } : {}),
    toHTML: (inner, value) => `<span style='${property}: ${escapeMarkup(String(value))}'>${inner}</span>`,
  };
}

const link: MarkType = {
  type: 'link',
  // Shown as a link, but a tap on it goes on editing.
  render: content => <span className="rich-text__link">{content}</span>,
  toJSON(element) {
    const address = element.getAttribute('href') ?? '';
    return element.tagName === 'A' && !addressRuns(address) ? { link: address } : {};
  },
  toHTML: (inner, value) =>
    hasText(inner) ? `<a href='${escapeMarkup(String(value))}'>${inner}</a>` : inner,
};

/** In the order in which stored markup is read. */
export const marks: { readonly [Key in keyof Required<Marks>]: MarkType } = {
  bold: tag('bold', 'strong'),
  color: style('color', 'color'),
  fontSize: style('fontSize', 'font-size'),
  italic: tag('italic', 'em'),
  strikethrough: tag('strikethrough', 's'),
  underline: tag('underline', 'u'),
  link,
};

export const isMark = (name: string): name is keyof Marks => Object.hasOwn(marks, name);
