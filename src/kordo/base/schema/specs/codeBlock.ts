import { Fragment } from 'prosemirror-model';
import { bytesToBase64 } from '../../utils/textCodecUtils';
import { attrsFromMarkup, attrsToMarkup } from '../../vqml/attrCodec';
import { defaultCodeBlockMeta } from '../codeBlockMeta';
import type { Attrs, KordoNodeSpec } from '../specTypes';
import { aiAttributes, declaredWithData, local, markup } from './attributes';
import { inlineStyle, withDeclarations } from './styleText';

const attrs: KordoNodeSpec['attrs'] = {
  style: markup,
  codeblock: { ...declaredWithData, default: true },
  blockId: declaredWithData,
  textAlign: local,
  meta: { ...declaredWithData, default: defaultCodeBlockMeta(), type: 'object' },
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
  return { ...read, ...inlineStyle(element, 'textAlign'), codeblock: true };
};

/** A copy gets an identifier of its own. */
const readCopy = (element: HTMLElement): Attrs => ({ ...readCodeBlock(element), blockId: null });

const isCodeBlock = (element: HTMLElement) => !!attrsFromMarkup(element, attrs!, false).codeblock;

const encodeLines = (text: string) =>
  bytesToBase64(new TextEncoder().encode(JSON.stringify(text.split('\n'))))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '');

export const codeblock: KordoNodeSpec = {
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
      // Stored text has a no-break space for the first of two blanks; in code that would be another character.
      getContent(element, schema) {
        const text = (element.textContent ?? '').replaceAll('\u00a0 ', '  ');
        return text ? Fragment.from(schema.text(text)) : Fragment.empty;
      },
    },
  ],
  parseClipboard: [
    {
      tag: 'div',
      preserveWhitespace: 'full',
      getAttrs: element => isCodeBlock(element) && readCopy(element),
    },
    { tag: 'pre', preserveWhitespace: 'full', priority: 51, getAttrs: readCopy },
  ],
  toVQML(node) {
    const { style = '', ...own } = attrsToMarkup(node.attrs, attrs!);
    return ['div', { ...own, style: style + look }, 0];
  },
  toClipboard(node) {
    const { style, ...own } = attrsToMarkup({ ...node.attrs, blockId: null }, attrs!);
    return [
      'div',
      { ...own, style: withDeclarations(style, { '--vq-code': encodeLines(node.textContent) }) },
      0,
    ];
  },
  toDOM: () => ['vq-codeblock', { spellcheck: 'false' }, 0],
};
