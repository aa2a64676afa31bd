/*
 * Counts words, characters, paragraphs and lines in the note's rendered text, anew at every query.
 */
import { type TextCounts, wordLetter } from '../../../common/text/countedWords';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { renderedText } from './renderedText';

/** A Chinese character is a word. */
const word = new RegExp(`[\u4e00-\u9fa5]|(?:(?![\u4e00-\u9fa5])${wordLetter})+`, 'gu');

/**
 * For "a b", an empty line and "c" this gives 3 words, 3 and 4 characters, 2 paragraphs and 3
 * lines. Empty text still has one line.
 */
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
