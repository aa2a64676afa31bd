import { withoutBreakEnds } from '../../../common/text/withoutBreakEnds';
import { zeroWidthSpace } from '../dom/emptiness';

export interface NormalizeOptions {
  /** Keeps the structure and moves formatting only. */
  partial?: boolean;
  /** Keeps bold, italic, decorations and links. */
  simplifyFormat?: boolean;
  removeFormat?: boolean;
  externalContent?: boolean;
}

/** What markup can't hold. */
export const INVALID_HTML_CHARS =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for.
  /[\x01-\x10][\ufffe\uffff]|[\0-\b\v\x0e-\x1f\x7f-\x9f\ufdd0-\ufdef\ufffe\uffff]/g;

const voidElements =
  /^(?:area|base|br|col|command|embed|hr|img|input|keygen|link|meta|param|source|track|wbr)/i;
const selfClosed = /<([a-z][\w:-]*)((?:"[^"<]*"|'[^'<]*'|[^'"<>])*?)\/>/gi;
const styleComment = /\n\n\/\*\*\/\n<!--[\s\w{:}#;-]+>\n\/\*\*\/\n/g;
const emptyLines = /(?:<div><br ?\/><\/div>){6,}/;
const itemWithEmptyLines = new RegExp(`(<li\\b[^>]*>(?:(?!</li)[^\\n])*?)${emptyLines.source}`, 'g');

/** Outside such an element, blanks at the start of a line and beside each other would collapse. */
const preAsLines = (_: string, attributes: string, content: string) => {
  const lines = content
    // Office programs break the lines of their markup within the tags.
    .replace(/<\/?[a-z][^>]*>/gi, tag => tag.replace(/\s+/g, ' '))
    .replace(/^ +| {2,}/gm, blanks => '&nbsp;'.repeat(blanks.length))
    .replace(/\r?\n/g, '<br>')
    .replaceAll('\t', '&nbsp;'.repeat(4));
  return `<div${attributes}>${lines}</div>`;
};

const withEndTag = (tag: string, name: string, attributes: string) =>
  voidElements.test(name) ? tag : `<${name}${attributes.trimEnd()}></${name}>`;

/** An HTML parser takes what follows a self-closed element for its content. */
export const addEndTags = (markup: string): string => markup.replace(selfClosed, withEndTag);

/** Characters rather than code units: half of a pair would be lost. */
const asReferences = (_: string, text: string) =>
  Array.from(text, character => `&#${character.codePointAt(0)};`).join('');

const removeExcessiveEmptyLinesInHtml = (text: string): string =>
  emptyLines.test(text) ? text.replace(itemWithEmptyLines, '$1<div><br /></div>') : text;

/** Markup text as an HTML parser reads it rightly. */
export function normalizeHtml(markup: string, { simplifyFormat }: NormalizeOptions = {}): string {
  const text = withoutBreakEnds(markup)
    .replaceAll(zeroWidthSpace, '')
    .replace(INVALID_HTML_CHARS, '')
    .replace(/<pre((?:\s[^>]*)?)>([\s\S]*?)<\/pre>/g, preAsLines)
    .replace(/^<div><span>([^\n]*)<\/span>\n<\/div>$/, '<div>$1</div>')
    .replace(styleComment, '')
    .replace(selfClosed, withEndTag)
    .replace(/<!\[CDATA\[([\s\S]*?)\]\]>/g, asReferences);
  const spaced = simplifyFormat ? text.replace(/([^ ])&nbsp;([^ ])/g, '$1 $2') : text;
  return removeExcessiveEmptyLinesInHtml(spaced);
}
