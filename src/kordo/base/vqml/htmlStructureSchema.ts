import {
  type Attrs,
  type Mark,
  type MarkSpec,
  type Node,
  type NodeSpec,
  Schema,
  type TagParseRule,
} from 'prosemirror-model';
import { parseInert } from '../../../common/dom/inertDocument';
import { isSafeAttribute } from '../../../common/trust/attributes';
import { cleaning } from './cleaning.carried';
import { readElementAttributes, writeElementAttributes } from './elementAttributes';

/** Flags of the structure schema's node types. */
export interface StructureSpec extends NodeSpec {
  /** The element runs in a line unless its style says otherwise. */
  defaultsToInline?: boolean;
}

const words = (text: string) => text.split(' ');

const blockElements = words(
  'address article aside blockquote caption center col colgroup dd details dir div dl dt fieldset figcaption ' +
    'figure footer form h1 h2 h3 h4 h5 h6 header hgroup hr li main menu nav ol optgroup option p pre section ' +
    'summary table tbody td tfoot th thead tr ul xmp vq-fallback',
);
const inlineElements = words(
  'a audio b bdi br button code data em embed font i image img input label legend mark meter picture progress rp ' +
    'rt ruby s select source span strike strong sub sup textarea time track u video wbr vq-crypt vq-media vq-text vq-todo',
);
const leaves = new Set(words('br col embed hr image img input source track wbr vq-media vq-todo'));
const isolating = new Set(['td', 'th']);

/** Phrase elements are marks, here and in the editor's schema. */
const phraseElements: Record<string, string> = {
  abbr: '',
  acronym: '',
  area: 'shape coords href nohref alt target',
  bdo: '',
  big: '',
  cite: '',
  del: 'cite datetime',
  dfn: '',
  ins: 'cite datetime',
  kbd: '',
  map: 'name',
  q: 'cite',
  samp: '',
  small: '',
  tt: '',
  var: '',
};

/** Attributes with a meaning for the normaliser; each element's others are kept together in `other`. */
const ownAttributes: Record<string, string[]> = { a: ['href'], ol: ['start'], 'vq-todo': ['checked'] };

function readAttributes(element: HTMLElement): Attrs {
  const own = ownAttributes[element.localName];
  const attrs: Record<string, unknown> = {};
  const other: Record<string, string> = {};
  for (const { name, value } of element.attributes) {
    if (!isSafeAttribute(element.localName, name, value)) continue;
    if (name === 'style' || own?.includes(name)) attrs[name] = value || null;
    else other[name] = value;
  }
  attrs.other = Object.keys(other).length ? other : null;
  return attrs;
}

function writeAttributes({ other, ...own }: Attrs): Attrs {
  return { ...writeElementAttributes(own), ...(other as Attrs) };
}

/** `vq-media` has the type name `vqmedia`. */
const typeName = (tag: string) => tag.replace('-', '');

function elementSpec(tag: string, inline: boolean): StructureSpec {
  const leaf = leaves.has(tag);
  const attrs: NodeSpec['attrs'] = { style: { default: null }, other: { default: null } };
  for (const name of ownAttributes[tag] ?? []) attrs[name] = { default: null };
  return {
    inline: true,
    group: 'element',
    content: leaf ? undefined : '(element | text)*',
    marks: '_',
    attrs,
    defaultsToInline: inline,
    isolating: isolating.has(tag),
    parseDOM: [{ tag, getAttrs: readAttributes }],
    toDOM: ({ attrs }) => (leaf ? [tag, writeAttributes(attrs)] : [tag, writeAttributes(attrs), 0]),
  };
}

function phraseSpec(tag: string, own: string): MarkSpec {
  const names = [...words('style title lang dir'), ...(own ? words(own) : [])];
  return {
    attrs: Object.fromEntries(names.map(name => [name, { default: null }])),
    parseDOM: [
      {
        tag,
        getAttrs: element => {
          const attrs = readElementAttributes(element, names);
          for (const name in attrs)
            if (attrs[name] && !isSafeAttribute(element.localName, name, attrs[name])) attrs[name] = null;
          return attrs;
        },
      },
    ],
    toDOM: (mark: Mark) => [tag, writeElementAttributes(mark.attrs), 0],
  };
}

/** A drawing or formula is one piece: its elements belong to another namespace. */
const drawingSpec = (tag: string): StructureSpec => ({
  inline: true,
  group: 'element',
  atom: true,
  defaultsToInline: true,
  attrs: { markup: { default: '' } },
  parseDOM: [{ tag, getAttrs: element => ({ markup: cleaning().cleanBoxedMarkup(element.outerHTML) }) }],
  toDOM: node => parseInert(node.attrs.markup).firstElementChild ?? ['span'],
});

/** Markup set aside whole, because the editor has no form for it. */
const foreigncontent: StructureSpec = {
  inline: true,
  group: 'element',
  atom: true,
  attrs: { vqml: { default: null } },
  parseDOM: [
    {
      tag: 'foreign-content',
      getAttrs: element => ({
        vqml: cleaning().cleanBoxedMarkup(element.getAttribute('vqml') || element.innerHTML),
      }),
    } satisfies TagParseRule,
  ],
  toDOM: (node: Node) => ['foreign-content', writeElementAttributes(node.attrs)],
};

/**
 * Mirrors markup element by element: any element may hold any other, so that markup of every shape can be
 * read, made regular, and then read again by the editor's own schema. For the framework all its types are
 * inline, since it mixes no others.
 */
export const markupStructureSchema = new Schema({
  nodes: {
    doc: { content: '(element | text)*' },
    text: { defaultsToInline: true },
    ...Object.fromEntries(blockElements.map(tag => [typeName(tag), elementSpec(tag, false)])),
    ...Object.fromEntries(inlineElements.map(tag => [typeName(tag), elementSpec(tag, true)])),
    svg: drawingSpec('svg'),
    math: drawingSpec('math'),
    foreigncontent,
  },
  marks: Object.fromEntries(Object.entries(phraseElements).map(([tag, own]) => [tag, phraseSpec(tag, own)])),
});
