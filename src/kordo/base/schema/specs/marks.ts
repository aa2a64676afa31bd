/*
 * Defines the marks that lie over text: comments, links, fonts, colours, weights, lines and phrase
 * elements. A spec pairs rules for stored and pasted markup with three outputs, for the note, the
 * clipboard and the view; uniform fills all of them from one list and one function, and the marks
 * that need differences spell them out. Rules are matched against tags or single style properties,
 * and false from getAttrs means no match. The order in markSpecs decides which rule is tried first
 * and which mark encloses which, so moving an entry changes how markup is read.
 */
import type { DOMOutputSpec, Mark } from 'prosemirror-model';
import { parseColour } from '../../../../common/colour/parseColour';
import { addressRuns } from '../../../../common/trust/addresses';
import { cleanStyle } from '../../../../common/trust/noteStyles';
import { platformFontNames } from '../../config/platformFontNames';
import { randomBase64UrlId } from '../../document/ids';
import { colorToHex, shadeOf } from '../../looks/colourConversion';
import { isInternalLink } from '../../text/linkUrl';
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import { markupStructureSchema } from '../../vqml/htmlStructureSchema';
import { parseLengthWithUnit, styleDeclarationOf } from '../../vqml/styles';
import { showsBold } from '../boldMarks';
import { defaultHighlightColor } from '../editorConstants';
import type { AttrSpec, Attrs, KordoMarkSpec, MarkupRule } from '../specTypes';
import { each, local, markup, orBoolean } from './attributes';
import { inlineStyle, oneValue, withDeclarations } from './styleText';

/** One list of rules and one output for all forms. */
const uniform = (
  rules: MarkupRule[],
  output: (mark: Mark) => DOMOutputSpec,
  settings: KordoMarkSpec = {},
): KordoMarkSpec => ({
  group: 'textformat',
  ...settings,
  parseVQML: rules,
  parseClipboard: rules,
  toVQML: output,
  toClipboard: output,
  toDOM: output,
});

/**
 * The 0 is the place where ProseMirror puts the marked text.
 */
const styled = (property: string, value: unknown): DOMOutputSpec => [
  'span',
  { style: `${property}: ${oneValue(value)};` },
  0,
];

/**
 * Each name must exist in markupStructureSchema.marks. phraseMark reads the spec while the module
 * loads, so an unknown name would stop the loading.
 */
const phraseNames = 'abbr acronym area bdo big cite del dfn ins kbd map q samp small tt var'.split(' ');

/** Phrase elements of stored and pasted markup, with their attributes and colours. */
function phraseMark(name: string): KordoMarkSpec {
  // Borrows attributes, rules and output from the structure schema and wraps them, so the phrase
  // marks follow that schema.
  const { attrs, parseDOM = [], toDOM } = markupStructureSchema.marks[name].spec;
  const rules = parseDOM.map(rule => ({
    ...rule,
    getAttrs(element: HTMLElement): Attrs | false {
      // The borrowed rule may have no getAttrs or return null; both mean a match without
      // attributes, and just its style and colours are then added. A false is passed on as a
      // refusal.
      const read = (rule.getAttrs as ((of: HTMLElement) => Attrs | false | null) | undefined)?.(element);
      if (read === false) return false;
      const style = (read?.style && cleanStyle(read.style, { level: 'text' })) || null;
      return { ...read, style, ...inlineStyle(element, 'backgroundColor', 'color') };
    },
  })) as MarkupRule[];
  // The undefined group in the settings overrides the textformat group that uniform sets, so a
  // node that allows marks by that group does not get these.
  return uniform(
    rules,
    mark => {
      const [tag, written] = toDOM!(mark, true) as [string, Attrs, 0];
      // The colour attributes are taken out of the written ones because they go into the style
      // below; left in, they would also appear as attributes of the element.
      const { color, backgroundColor, 'background-color': _, ...own } = written;
      const { attrs } = mark;
      const style = withDeclarations(own.style && cleanStyle(own.style, { level: 'text' }), {
        'background-color': attrs.backgroundColor,
        color: attrs.color,
      });
      return [tag, { ...own, style }, 0];
    },
    { attrs: { ...attrs, ...each(local, 'backgroundColor', 'color') }, group: undefined },
  );
}

/**
 * The status for an anchor that brings no readable number of its own.
 */
const deletedThread = 2;

/** An anchor of a comment thread. It stays in the live document: a copy or a stored note has none. */
const comment: KordoMarkSpec = {
  group: 'textformat',
  inclusive: false,
  excludes: '',
  attrs: { id: local, status: { default: null, yPrivate: true } },
  ...uniformRules([
    // What is painted over a text is read with it while one composes there: as a colour of the text it would have
    // all of that written anew, and without its comments.
    { tag: '.virtual-selection, .awareness-inline, .shaded', skip: true, priority: 60 },
    {
      tag: 'span',
      // Needs both the class and a non-empty thread-id. A thread-status of "1" gives 1, while a
      // missing or unreadable one parses to NaN and becomes deletedThread.
      getAttrs(element) {
        const id = element.classList.contains('vq-comment-text') && element.getAttribute('thread-id');
        if (!id) return false;
        const status = Number.parseInt(element.getAttribute('thread-status') ?? '', 10);
        return { id, status: Number.isNaN(status) ? deletedThread : status };
      },
    },
    {
      tag: 'tt',
      // Reads the id from between the bars of the title: "comment|abc|x" gives "abc". With
      // "comment|" the id is empty and the rule refuses the element.
      getAttrs(element) {
        const title = element.getAttribute('title') ?? '';
        const id = title.includes('comment|') && title.split('|')[1];
        return id ? { id, status: deletedThread } : false;
      },
    },
  ]),
  // Writes a bare span, so the thread's id and status get neither into the note nor, below, onto
  // the clipboard.
  toVQML: () => ['span', 0],
  toClipboard: () => ['span', 0],
  toDOM: mark => [
    'span',
    {
      class: 'vq-comment-text',
      style: `comment:${mark.attrs.id}`,
      commentId: mark.attrs.id,
      spellcheck: 'false',
    },
    0,
  ],
};

/**
 * Has to be a function declaration: comment above calls it while the module loads, when a const
 * defined here would not be initialised yet.
 */
function uniformRules(rules: MarkupRule[]) {
  return { parseVQML: rules, parseClipboard: rules };
}

const linkAttrs: Record<string, AttrSpec> = {
  ...each(
    markup,
    ...'style title accesskey tabindex charset type name href hreflang rel rev shape coords target mime'.split(
      ' ',
    ),
  ),
  ...each(orBoolean(local), 'connectText', 'connectBox'),
  textContent: { default: '' },
  ...each(local, 'alternateLink', 'parentFolderLink', 'thumbnail'),
  ...each({ ...local, also: ['object'] }, 'imageMeta', 'videoMeta'),
  guid: local,
};

/**
 * The phone test comes first and matches lower-case "tel:" alone; an address that is neither phone
 * nor internal gets an empty class.
 */
const linkClass = (href: string | null) => {
  if (href?.startsWith('tel:')) return 'vq-phone';
  return isInternalLink(href) ? 'vq-internal-link' : '';
};

const link: KordoMarkSpec = {
  inclusive: false,
  attrs: linkAttrs,
  ...uniformRules([
    {
      tag: 'a[href]',
      getAttrs: element => {
        const read = attrsFromMarkup(element, linkAttrs, false);
        // An address that addressRuns reports gets no link mark, and the text inside is read on
        // without one.
        if (addressRuns(read.href)) return false;
        return {
          ...read,
          rev: read.rev || 'vq_rl_none',
          textContent: element.textContent ?? '',
          guid: randomBase64UrlId(),
        };
      },
    },
  ]),
  // Stores the attributes as their table says, with the marked text inside.
  toVQML: mark => ['a', attrsToMarkup(mark.attrs, linkAttrs), 0],
  toClipboard(mark) {
    // The guid stays behind because reading a link draws a fresh one. ProseMirror joins
    // neighbouring texts whose marks are equal, so differing guids keep two adjacent links to the
    // same address apart.
    const { guid, ...shown } = attrsToDom(mark.attrs, linkAttrs);
    return ['a', shown, 0];
  },
  toDOM({ attrs }) {
    // The address is taken out and put back just when addressRuns passes it, so a refused one
    // leaves an anchor without href. The same test in the parse rule does not cover marks that
    // arrive by other ways.
    const { href, ...shown } = attrsToDom(attrs, linkAttrs);
    // A collaborator's link comes without having been read from markup.
    return ['a', { ...shown, ...(!addressRuns(href) && { href }), class: linkClass(attrs.href) }, 0];
  },
};

/**
 * Pixel sizes for the font element's sizes 1 to 7, so size 3 is at index 2.
 */
const fontElementSizes = [10, 13, 16, 18, 24, 32, 48];

/** A size with a sign is counted from the third. */
function fontElementSize(text: string | null): number | undefined {
  // "+1" counts as 3 + 1 = 4 and gives 18 pixels; "-5" comes to -2, is raised to 1 and gives 10. A
  // size without sign is not clamped: "9", or a missing attribute that counts as 0, falls outside
  // the table and gives undefined, which makes the rule refuse.
  const size = Number(text);
  return fontElementSizes[(/^\s*[+-]/.test(text ?? '') ? Math.min(7, Math.max(1, 3 + size)) : size) - 1];
}

const sizeKeywords: Record<string, number> = {
  'xx-small': 9,
  'x-small': 10,
  small: 13,
  medium: 16,
  large: 18,
  'x-large': 24,
  'xx-large': 32,
};

/**
 * Keywords become fixed pixel sizes, "medium" giving 16. Other texts need a number, and one that
 * yields NaN makes no mark.
 */
function sizeOf(text: string): Attrs | false {
  if (text in sizeKeywords) return { value: sizeKeywords[text], unit: 'px' };
  const { value, unit } = parseLengthWithUnit(text);
  return Number.isNaN(value) ? false : { value, unit };
}

const fontsize = uniform(
  [
    {
      tag: 'font',
      consuming: false,
      // This rule does not consume the element, because one font element may carry size, face and
      // colour together. The fontname rule does the same, and forecolor, which does consume it,
      // comes after both in markSpecs; placed earlier it would hide the other two.
      getAttrs(element) {
        const value = fontElementSize(element.getAttribute('size'));
        return value ? { value, unit: 'px' } : false;
      },
    },
    { style: 'font-size', getAttrs: sizeOf },
    { style: 'font', getAttrs: value => sizeOf(styleDeclarationOf(`font:${value}`).fontSize) },
  ],
  ({ attrs: { value, unit } }) => styled('font-size', `${value}${unit}`),
  { attrs: { value: { type: 'number' }, unit: { default: 'px' } } },
);

const code: KordoMarkSpec = {
  group: 'textformat',
  inclusive: true,
  ...uniformRules([
    {
      tag: 'span',
      // The lookahead keeps the declaration of a code block, -vq-codeblock, from counting as
      // inline code. As in the rules below, `&& null` turns a passed test into null, a match
      // without attributes, while a failed one stays false.
      getAttrs: element => /-vq-code(?!block)/.test(element.getAttribute('style') ?? '') && null,
    },
    { tag: 'code', clearMark: ({ type }) => type.name === 'fontname' },
  ]),
  toVQML: () => ['code', { style: '-vq-code: true' }, 0],
  toClipboard: () => ['code', { class: 'vq-code', style: '-vq-code:true' }, 0],
  toDOM: () => ['code', { class: 'vq-code', style: '-vq-code:true' }, 0],
};

/**
 * Drops the double quotes where the browser accepts the name without them: "Fira Code" in quotes
 * becomes Fira Code. A quoted 8bit is no valid family when bare, so it keeps quotes, but single
 * ones. An empty text gives false.
 */
const family = (text: string | null): Attrs | false => {
  const given = text ?? '';
  const bare = given.replaceAll('"', '');
  // A host names its fonts by identifiers: one that begins with a digit is no name without quotes.
  const fontname = CSS.supports('font-family', bare) ? bare : given.replaceAll('"', "'");
  return fontname ? { fontname } : false;
};

const fontNamed = (name: string) => styled('font-family', name);

const fontname: KordoMarkSpec = {
  group: 'textformat',
  attrs: { fontname: {} },
  ...uniformRules([
    { style: 'font-family', getAttrs: family },
    { style: 'font', getAttrs: value => family(styleDeclarationOf(`font:${value}`).fontFamily) },
    { tag: 'kbd,samp,tt', getAttrs: element => family(element.style.fontFamily || 'monospace') },
    { tag: 'font', consuming: false, getAttrs: element => family(element.getAttribute('face')) },
  ]),
  // The mark holds the name as it was read or set. Notes get the stored name and the view a
  // display name, both translated here on output, so the two must not be written back into the
  // mark.
  toVQML: mark => fontNamed(platformFontNames.toStoredFontName(mark.attrs.fontname)),
  toClipboard: mark => fontNamed(mark.attrs.fontname),
  toDOM: mark => fontNamed(platformFontNames.toDisplayFontName(mark.attrs.fontname)),
};

/**
 * Inheriting a colour is the same as having none, so it makes no mark.
 */
const textColor = (color: string | undefined): Attrs | false =>
  color && color !== 'inherit' ? { color } : false;

const forecolor = uniform(
  [
    {
      tag: 'font',
      // The font element allows a colour without its hash sign: "ff0000" becomes "#ff0000", while
      // "red" is left alone.
      getAttrs: element => textColor(element.getAttribute('color')?.replace(/^[\da-f]{6}$/i, '#$&')),
    },
    { style: 'color', getAttrs: textColor },
  ],
  mark => styled('color', mark.attrs.color),
  { attrs: { color: {} } },
);

/**
 * Accepts fully opaque colours alone. A six-digit hex value is kept exactly as written, capitals
 * included; other notations are converted to lower-case hex.
 */
const opaqueGround = (color: string | null): Attrs | false => {
  if (!color || parseColour(color)?.a !== 1) return false;
  return { bgColor: /^#[\da-f]{6}$/i.test(color) ? color : colorToHex(color).toLowerCase() };
};
const markElement: MarkupRule = { tag: 'mark', getAttrs: () => ({ bgColor: defaultHighlightColor }) };

/**
 * Takes uniform for its outputs only, with an empty rule list, and then replaces the rules and the
 * view's output below.
 */
const highlight: KordoMarkSpec = {
  ...uniform([], mark => styled('background-color', mark.attrs.bgColor), { attrs: { bgColor: {} } }),
  // The class is null for a ground that is not light, and ProseMirror leaves out attributes that
  // are null.
  toDOM: ({ attrs: { bgColor } }) => [
    'span',
    { class: shadeOf(bgColor) === 'light' ? 'pale' : null, style: `background-color: ${oneValue(bgColor)};` },
    0,
  ],
  // By its style, whatever the element: other clients highlight a link or a date on its own element.
  parseVQML: [
    {
      style: 'background-color',
      // Stored notes may also have translucent grounds: rgba(255, 0, 0, 0.5) is kept as written.
      // With an alpha of 0, or a colour that cannot be parsed, there is no highlight.
      getAttrs: color => opaqueGround(color) || (!!parseColour(color)?.a && { bgColor: color }),
    },
    markElement,
  ],
  parseClipboard: [
    {
      tag: 'span',
      // Pasted markup is read more narrowly: spans only, and no translucent ground.
      getAttrs: element => opaqueGround(inlineStyle(element, 'backgroundColor').backgroundColor),
    },
    markElement,
  ],
};

const bold = uniform(
  [
    {
      tag: 'b,strong',
      clearMark: ({ type }) => type.name === 'fontweight',
      // An element whose own style says otherwise is not bold: one with font-weight normal is
      // refused. So is one with 600, whose weight the fontweight rules then read from the style.
      getAttrs: ({ style }) => ['', 'bold', '700', '800', '900'].includes(style.fontWeight) && null,
    },
  ],
  () => ['b', 0],
);

/**
 * Covers normal, lighter and 100 to 500, the weights treated as not bold.
 */
const isPlainWeight = (value: string) => /^(?:normal|lighter|[1-5]00)$/.test(value);

const fontweight = uniform(
  [
    {
      style: 'font-weight',
      consuming: false,
      // Takes away the marks that showsBold picks out and, being a clearing rule, adds none. It
      // does not consume the style, so the next rule can still record the plain weight in a
      // heading or header cell.
      getAttrs: value => isPlainWeight(value) && null,
      clearMark: showsBold,
    },
    // Only what is bold by itself needs to be told otherwise.
    {
      style: 'font-weight',
      context: 'h/|th//',
      getAttrs: value => isPlainWeight(value) && { fontweight: value },
    },
    {
      style: 'font-weight',
      // Takes the first word or number that fits: "bold", "bolder" or a number of three digits or
      // more, kept as text, so 600 stays distinct from bold.
      getAttrs(value) {
        const found = /bold(?:er)?|[1-9]\d{2,}/.exec(value);
        return found ? { fontweight: found[0] } : false;
      },
    },
  ],
  mark => styled('font-weight', mark.attrs.fontweight),
  { attrs: { fontweight: {} } },
);

/**
 * An element counts unless its own style gives another font-style, so an em set to normal is not
 * italic. The style rule for normal also ends italics that began further out.
 */
const italic = uniform(
  [
    { tag: 'i,cite,dfn,em,var', getAttrs: ({ style }) => ['', 'italic'].includes(style.fontStyle) && null },
    { style: 'font-style=italic' },
    { style: 'font-style=normal', clearMark: ({ type }) => type.name === 'italic' },
  ],
  () => ['i', 0],
);

/** A line through or under the text: by element, unless its style says the same, or by style. */
const lined = (tags: string[], decoration: string): MarkupRule[] => [
  ...tags.map(tag => ({
    tag,
    getAttrs: ({ style }: HTMLElement) => !style.textDecoration.includes(decoration) && null,
  })),
  // The older editor's browser wrote the lines by themselves where it joined two paragraphs.
  ...['text-decoration', 'text-decoration-line'].map(style => ({
    style,
    // Searches within the value because it may name a line style or colour as well, as in
    // "underline dotted".
    getAttrs: (value: string) => value.includes(decoration) && null,
  })),
];

const strikethrough = uniform(lined(['s', 'del', 'strike'], 'line-through'), () => ['s', 0]);
const underline = uniform(lined(['u,ins'], 'underline'), () => ['u', 0]);
/**
 * Naming excludes replaces ProseMirror's default, by which a mark excludes its own type, so the
 * mark has to list itself beside its counterpart. Setting one then removes the other.
 */
const subscript = uniform([{ tag: 'sub' }, { style: 'vertical-align=sub' }], () => ['sub', 0], {
  excludes: 'subscript superscript',
});
const superscript = uniform([{ tag: 'sup' }, { style: 'vertical-align=super' }], () => ['sup', 0], {
  excludes: 'superscript subscript',
});

/** What another version of the shared document has changed here. */
const ychange: KordoMarkSpec = {
  attrs: { ...each(local, 'user', 'type'), color: { ...local, also: ['object'] } },
  ...uniformRules([{ tag: 'ychange' }]),
  // A stored note keeps the text but nothing of who changed it or how.
  toVQML: () => ['span', 0],
  toClipboard: ({ attrs }) => ['ychange', { ...attrs }, 0],
  toDOM: ({ attrs: { user, type, color } }) => [
    'ychange',
    { ychange_user: user, ychange_type: type, ychange_color: color },
    0,
  ],
};

/**
 * Built once on loading. In markSpecs abbr is named first and then spread again with the rest; an
 * object key stays where it was first inserted, so abbr keeps its place before comment.
 */
const phrases = Object.fromEntries(phraseNames.map(name => [name, phraseMark(name)]));

/** Every mark type. Earlier marks stand around later ones, and their rules are tried first. */
export const markSpecs: Record<string, KordoMarkSpec> = {
  abbr: phrases.abbr,
  comment,
  ...phrases,
  link,
  fontsize,
  code,
  fontname,
  forecolor,
  highlight,
  bold,
  fontweight,
  italic,
  strikethrough,
  subscript,
  superscript,
  underline,
  ychange,
};
