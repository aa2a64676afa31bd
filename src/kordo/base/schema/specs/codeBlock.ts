import { Fragment, type Schema } from 'prosemirror-model';
import { defaultCodeBlockMeta } from '../../blocks/codeBlockMeta';
import { base64ToBytes, bytesToBase64 } from '../../text/base64';
import { attrsFromMarkup, attrsToMarkup } from '../../vqml/attrCodec';
import { getStyleProperty } from '../../vqml/styles';
import type { Attrs, KordoNodeSpec } from '../specTypes';
import { aiAttributes, declaredWithData, local, markup } from './attributes';
import { inlineStyle, withDeclarations } from './styleText';

const attrs: KordoNodeSpec['attrs'] = {
  style: markup,
  codeblock: { ...declaredWithData, default: true },
  blockId: declaredWithData,
  textAlign: local,
  meta: { ...declaredWithData, default: defaultCodeBlockMeta(), type: 'object', hasOwnFields: true },
  codeblockLanguage: declaredWithData,
  printMode: { default: false, type: 'boolean', yPrivate: true },
  opened: { default: 1, type: 'number', yPrivate: true },
  code: { default: null, yPrivate: true },
  ...aiAttributes,
};

/** A box of monospaced text, for readers that don't know code blocks. */
const look = [
  'box-sizing: border-box;',
  'padding: 8px;',
  'font-family: Monaco, Menlo, Consolas, "Courier New", monospace;',
  'font-size: 12px; color: rgb(51, 51, 51);',
  'border-top-left-radius: 4px;',
  'border-top-right-radius: 4px;',
  'border-bottom-right-radius: 4px;',
  'border-bottom-left-radius: 4px;',
  'background-color: rgb(251, 250, 248);',
  'border: 1px solid rgba(0, 0, 0, 0.14902);',
  'background-position: initial initial;',
  'background-repeat: initial initial;',
  'margin-top: 6px;',
].join(' ');

const readCodeBlock = (element: HTMLElement): Attrs => {
  const read = attrsFromMarkup(element, attrs!, false);
  // Text that is no record would leave the block without settings.
  if (typeof read.meta !== 'object') delete read.meta;
  return { ...read, ...inlineStyle(element, 'textAlign'), codeblock: true, code: null };
};

/** A copy gets an identifier of its own. */
const readCopy = (element: HTMLElement): Attrs => ({ ...readCodeBlock(element), blockId: null });

const isCodeBlock = (element: HTMLElement) => !!attrsFromMarkup(element, attrs!, false).codeblock;

const encodeLines = (text: string) =>
  bytesToBase64(new TextEncoder().encode(JSON.stringify(text.split('\n'))))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '');

/** The code as it stands, encoded, beside the element's text. */
function encodedCode(element: HTMLElement): string | null {
  const code = getStyleProperty(element.getAttribute('style'), '--vq-code');
  try {
    return code && JSON.parse(new TextDecoder().decode(base64ToBytes(code))).join('\n');
  } catch {
    return null;
  }
}

/**
 * What comes back of code that is stored as text. XML has no control characters, and other clients write a
 * no-break space for the first of two blanks.
 */
const asStored = (code: string) =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: see above
  code.replace(/[\0-\x08\x0b\x0c\x0e-\x1f]/g, '').replaceAll('\u00a0 ', '  ');

function storedCode(element: HTMLElement): string {
  const text = asStored(element.textContent ?? '');
  const exact = encodedCode(element);
  // A client that doesn't know of it may have changed the text since.
  return exact && asStored(exact) === text ? exact : text;
}

/** Copied code has no-break spaces in it, so that other programs keep its indents. */
const copiedCode = (element: HTMLElement) =>
  encodedCode(element) ?? (element.textContent ?? '').replaceAll('\u00a0', ' ');

const contentBy = (read: typeof storedCode) => (element: HTMLElement, schema: Schema) => {
  const code = read(element);
  return code ? Fragment.from(schema.text(code)) : Fragment.empty;
};

export const codeblock: KordoNodeSpec = {
  role: 'code',
  hasBlockId: true,
  content: 'inline*',
  group: 'section',
  code: true,
  defining: true,
  isolating: true,
  unsplittable: true,
  attrs,
  parseVQML: [
    {
      tag: 'div',
      preserveWhitespace: 'full',
      getAttrs: element => isCodeBlock(element) && readCodeBlock(element),
      getContent: contentBy(storedCode),
    },
  ],
  parseClipboard: [
    {
      tag: 'div',
      preserveWhitespace: 'full',
      getAttrs: element => isCodeBlock(element) && readCopy(element),
      getContent: contentBy(copiedCode),
    },
    { tag: 'pre', preserveWhitespace: 'full', priority: 51, getAttrs: readCopy },
  ],
  toVQML(node) {
    const { style = '', ...own } = attrsToMarkup(node.attrs, attrs!);
    const code = node.textContent;
    const exact = asStored(code) === code ? '' : `--vq-code:${encodeLines(code)};`;
    // Running text has a rule for two blanks; code is written as it is.
    return [
      'div',
      { ...own, style: style + exact + look },
      node.children.every(child => child.isText) ? code : 0,
    ];
  },
  toClipboard(node) {
    const { style, ...own } = attrsToMarkup({ ...node.attrs, blockId: null }, attrs!);
    const code = node.textContent;
    // Other programs see neither breaks nor indents in plain text.
    const lines = code.replaceAll('\t', '    ').replaceAll(' ', '\u00a0').split('\n');
    return [
      'div',
      { ...own, style: withDeclarations(style, { '--vq-code': encodeLines(code) }) },
      ...lines.flatMap((line, index) => (index ? [['br'], line] : [line])),
    ];
  },
  toDOM: () => ['vq-codeblock', { spellcheck: 'false' }, 0],
};
