import { SingleCommand } from '../../base/plugins/SingleCommand';
import { renderedText } from './renderedText';

export interface TextCounts {
  words: number;
  charsWithoutSpaces: number;
  charsWithSpaces: number;
  paragraphs: number;
  lines: number;
}

/**
 * A Chinese character is a word. What only says how the sign before it looks is none. Persian words have letters that
 * don't join (U+200C).
 */
const word = /[\u4e00-\u9fa5]|(?:(?![\u4e00-\u9fa5]|\p{VS})[\p{L}\p{M}\p{N}'\u200c])+/gu;

export function countText(text: string): TextCounts {
  const lines = text.split('\n');
  return {
    words: text.match(word)?.length ?? 0,
    charsWithoutSpaces: text.replace(/\s/g, '').length,
    charsWithSpaces: text.length - lines.length + 1,
    paragraphs: text.split(/\n{2,}/).length,
    lines: lines.length,
  };
}

export class Count extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Count', 'count');
  }

  override queryCommandValue(): TextCounts {
    return countText(renderedText(this.editor!.field));
  }
}
