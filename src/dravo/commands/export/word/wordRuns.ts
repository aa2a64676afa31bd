/*
 * Turns a piece of text and its marks into the XML of one Word run. Each mark gives a list of
 * properties, which may be empty, and the lists are joined in the order of the marks, after the
 * link style if there is one.
 */
import {
  type Property,
  property,
  shading,
  textColor,
  textSize,
  wordColor,
} from '../../../../common/word/properties';
import { linkStyle, textFont, wordRun, wordText } from '../../../../common/word/runs';
import type { Mark } from './ExportNode';

function propertyOf({ type, attrs = {} }: Mark): (Property | null)[] {
  if (type === 'forecolor') {
    // On paper nobody would see it.
    const isWhite = wordColor(attrs.color)?.toLowerCase() === 'ffffff';
    // With no colour given, the text takes the one it inherits.
    return isWhite ? [] : [textColor(attrs.color)];
  }
  if (type === 'highlight') return [shading(attrs.bgColor)];
  if (type === 'underline') return [property('u', { val: 'single' })];
  if (type === 'italic') return [property('i')];
  if (type === 'strikethrough') return [property('strike')];
  if (type === 'bold') return [property('b')];
  // 10² is not 102.
  if (type === 'superscript' || type === 'subscript') return [property('vertAlign', { val: type })];
  if (type === 'fontsize') return textSize(attrs.value);
  // Kinds without a property of their own, such as link, add nothing here.
  return type === 'fontname' ? [textFont(attrs.fontname)] : [];
}

/** A piece of text that looks the same throughout; `after` follows the text. */
export function textRun(text = '', marks: Mark[] = [], { isLink = false, after = '' } = {}): string {
  return wordRun([isLink ? linkStyle : null, ...marks.flatMap(propertyOf)], wordText(text), after);
}
