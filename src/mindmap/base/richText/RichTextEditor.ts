import type { BaseEditor } from 'slate';
import type { HistoryEditor } from 'slate-history';
import type { ReactEditor } from 'slate-react';

/** The paragraph styles that a block may carry, as CSS texts. */
export interface BlockStyles {
  align?: string;
  lineHeight?: string;
  letterSpacing?: string;
  textDecoration?: string;
  opacity?: string;
}

export interface RichTextBlock extends BlockStyles {
  type?: string;
  fontSize?: string;
  children: (RichTextBlock | RichTextLeaf)[];
}

export interface Marks {
  bold?: boolean;
  color?: string;
  fontSize?: string;
  italic?: boolean;
  strikethrough?: boolean;
  underline?: boolean;
  link?: string;
}

export interface RichTextLeaf extends Marks {
  text: string;
}

/** A text as notes keep it: its markup, and the bare words. */
export interface RichTextValue {
  html: string;
  plain: string;
}

export interface Serializer {
  /** The whole document, or any node that has children. */
  serializing(value?: { children: unknown[] }): RichTextValue;
  deserializing(element: Element): RichTextBlock[];
}

export type RichTextEditor = BaseEditor & ReactEditor & HistoryEditor & Serializer;

declare module 'slate' {
  interface CustomTypes {
    Editor: RichTextEditor;
    Element: RichTextBlock;
    Text: RichTextLeaf;
  }
}
