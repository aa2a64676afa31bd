/*
 * Defines the units that stand in a line of text and cannot be edited from inside: encrypted text,
 * dates, capsules for members and picked options, and two selection markers. Their data lives in
 * attributes, translated to and from markup by means of a table for most of them. The text written
 * into a date or capsule is a rendering that is not read back, whereas the text of a stored
 * vq-crypt is the ciphertext itself. Several kinds share the span tag, so their rules return false
 * for a span of another kind and leave it to the next rule.
 */
import type { Node } from 'prosemirror-model';
import { parseInert } from '../../../../common/dom/inertDocument';
import { formatDateMarkupText } from '../../dates/formatDateMarkupText';
import { escapeHtml } from '../../page/domNodes';
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import { cryptPlaceholderImage, defaultAvatarImage } from '../editorConstants';
import type { AttrSpec, Attrs, KordoNodeSpec, MarkupRule } from '../specTypes';
import { declared, declaredWithData, each, local, markup } from './attributes';
import { withDeclarations } from './styleText';

type Table = Record<string, AttrSpec>;

const inlineAtom: KordoNodeSpec = { role: 'inline', inline: true, atom: true, group: 'inline' };

const cryptAttrs: Table = {
  ...each({ ...markup, dataAttr: true }, 'hint', 'cipher', 'length'),
  ciphertext: { default: '', dataAttr: true },
  plaintext: { default: '', yPrivate: true },
  revealed: { default: false, yPrivate: true },
};

/** No markup can say what encrypted text means. */
function readCrypt(element: HTMLElement): Attrs {
  // The two secret-state attributes are dropped from what was read, so a node made from markup
  // starts with an empty plaintext and unrevealed, whatever the markup claims.
  const { plaintext, revealed, ...read } = attrsFromMarkup(element, cryptAttrs, false);
  return read;
}

/** Encrypted text. What it says is only ever in the node, while the user looks at it. */
export const crypt: KordoNodeSpec = {
  ...inlineAtom,
  selectable: true,
  selectionStyling: true,
  selectOnDelete: true,
  attrs: cryptAttrs,
  parseVQML: [
    {
      tag: 'vq-crypt',
      // The element's text is spread last and overrides a ciphertext attribute. The pasted image
      // has no text, so there the ciphertext has to come from its attributes.
      getAttrs: (element): Attrs => ({
        ...readCrypt(element),
        ciphertext: element.textContent,
      }),
    },
  ],
  parseClipboard: [{ tag: 'img.vq-crypt', getAttrs: readCrypt }],
  // Picks the four attributes by name, which keeps plaintext and revealed out of the stored note.
  toVQML({ attrs: { hint, cipher, length, ciphertext } }) {
    return ['vq-crypt', attrsToMarkup({ hint, cipher, length }, cryptAttrs), ciphertext ?? ''];
  },
  toClipboard(node) {
    // Removed before either branch, so neither the image nor the revealed text carries these two
    // as attributes.
    const { plaintext, revealed, ...own } = attrsToDom(node.attrs, cryptAttrs);
    // Escaping comes before the line breaks are put in: "a<b" followed by a new line and "c"
    // becomes "a&lt;b<br/>c". In the other order the breaks would be escaped as well and show as
    // text.
    if (node.attrs.revealed) {
      // Others get what the user sees. Back in a note, it is locked as before.
      const shown = parseInert(escapeHtml(node.attrs.plaintext).replaceAll('\n', '<br/>'));
      // The ciphertext and its companions travel on the element around the readable text.
      for (const [name, value] of Object.entries(own)) shown.setAttribute(name, value);
      return shown;
    }
    return [
      'img',
      {
        ...own,
        class: 'vq-crypt vq-crypt-placeholder',
        src: cryptPlaceholderImage,
        alt: '******',
      },
    ];
  },
  // The view gets a fixed row of stars, so neither the ciphertext nor its length shows in the DOM
  // built here.
  toDOM: () => ['vq-crypt', { class: 'encrypt' }, '*******'],
};

const dateAttrs: Table = {
  timestamp: { ...declaredWithData, type: 'number', useRegExp: true },
  type: { ...declaredWithData, default: 'date', useRegExp: true },
  task: { ...declaredWithData, useRegExp: true },
  newly: { default: false, type: 'boolean', vqStyleAttr: true, dataAttr: true, useRegExp: true },
};

const readDate: MarkupRule[] = [
  {
    tag: 'span',
    getAttrs(element) {
      // A missing timestamp counts as 0, which is a valid date. JavaScript dates end at 8.64e15
      // milliseconds, so 9e15 gives NaN, as does a text that is no number, and the span is then
      // not read as a date.
      const read = attrsFromMarkup(element, dateAttrs, false);
      // No calendar opens on a time beyond all dates: its text is only words.
      const isDate = !Number.isNaN(new Date(Number(read.timestamp ?? 0)).getTime());
      return isDate && (read.type === 'date' || read.type === 'datetime') && read;
    },
  },
];

export const date: KordoNodeSpec = {
  ...inlineAtom,
  selectable: true,
  selectionStyling: true,
  selectOnDelete: true,
  attrs: dateAttrs,
  parseVQML: readDate,
  parseClipboard: readDate,
  // The visible text is computed afresh from timestamp and type at each save, so it cannot drift
  // from the attributes.
  toVQML: ({ attrs }) => [
    'span',
    attrsToMarkup(attrs, dateAttrs),
    formatDateMarkupText(attrs.timestamp, attrs.type),
  ],
  // Takes just the style from the markup form and adds the newly declaration whatever the node's
  // own value is.
  toClipboard({ attrs }) {
    const { style } = attrsToMarkup(attrs, dateAttrs);
    return [
      'span',
      { style: withDeclarations(style, { '--vq-newly': 'true' }) },
      formatDateMarkupText(attrs.timestamp, attrs.type),
    ];
  },
  toDOM: node => ['vq-date', { class: 'datetime' }, String(node.attrs.timestamp ?? '')],
};

/**
 * The mark defaults to true, so a capsule created in the editor also has what markedSpan looks for
 * when its markup is read again.
 */
const memberAttrs: Table = {
  ...each(markup, 'style', 'align', 'noshade', 'size', 'width'),
  ...each({ ...declared, useRegExp: true }, 'name', 'avatar', 'uuid'),
  memberCapsule: { ...declared, default: true },
};

/** As the view's attributes, and as a note's declarations, which the other editor reads. */
const copiedSpan = ({ attrs }: Node, table: Table): Attrs => ({
  ...attrsToDom(attrs, table),
  style: attrsToMarkup(attrs, table).style,
});

/** Accepts spans that carry the mark of their kind. */
const markedSpan = (attrs: Table, name: string): MarkupRule[] => [
  {
    tag: 'span',
    // The mark arrives as text from the markup and is set to the boolean true, the same value the
    // default gives.
    getAttrs(element) {
      const read = attrsFromMarkup(element, attrs, false);
      return read[name] ? { ...read, [name]: true } : false;
    },
  },
];

export const membercapsule: KordoNodeSpec = {
  ...inlineAtom,
  selectable: false,
  attrs: memberAttrs,
  parseVQML: markedSpan(memberAttrs, 'memberCapsule'),
  parseClipboard: markedSpan(memberAttrs, 'memberCapsule'),
  toVQML: node => ['span', attrsToMarkup(node.attrs, memberAttrs), node.attrs.name ?? ''],
  toClipboard: node => ['span', copiedSpan(node, memberAttrs), node.attrs.name ?? ''],
  // An empty avatar falls back to the default image too, hence `||`; for the name just null and
  // undefined need replacing.
  toDOM: node => [
    'span',
    { ...attrsToDom(node.attrs, memberAttrs), class: 'member-capsule' },
    ['img', { class: 'member-avatar', src: node.attrs.avatar || defaultAvatarImage }],
    ['span', { class: 'member-name' }, node.attrs.name ?? ''],
  ],
};

const capsuleAttrs: Table = {
  ...each(declared, 'title', 'color', 'backgroundColor'),
  capsuletext: { ...declared, default: true },
};

/** A picked option of a select cell. */
export const capsuletext: KordoNodeSpec = {
  ...inlineAtom,
  selectable: false,
  attrs: capsuleAttrs,
  parseVQML: markedSpan(capsuleAttrs, 'capsuletext'),
  parseClipboard: markedSpan(capsuleAttrs, 'capsuletext'),
  toVQML: node => ['span', attrsToMarkup(node.attrs, capsuleAttrs), node.attrs.title ?? ''],
  toClipboard: node => ['span', copiedSpan(node, capsuleAttrs), node.attrs.title ?? ''],
  toDOM({ attrs: { title, color, backgroundColor } }) {
    // Starts from an empty style, so the capsule shows its two colours and nothing else.
    const style = withDeclarations('', { color, 'background-color': backgroundColor });
    return ['span', { class: 'capsule-text', style }, title ?? ''];
  },
};

/** Stand around the selection in a note that was saved with it, until the note is shown again. */
function selectionMarker(property: string): KordoNodeSpec {
  // Copied content leaves no trace of a marker, and as parseClipboard is empty, pasting cannot
  // create one either.
  const nothing = () => '';
  return {
    ...inlineAtom,
    selectable: false,
    attrs: { top: local },
    parseVQML: [
      {
        tag: 'span',
        // The position is kept as text. That makes "0" truthy, so a marker at position 0 is
        // accepted, while a span without the property gives an empty text and is refused.
        getAttrs(element) {
          const top = element.style.getPropertyValue(property).trim();
          return top ? { top } : false;
        },
      },
    ],
    parseClipboard: [],
    toVQML: node => ['span', { style: `${property}: ${node.attrs.top};` }],
    toClipboard: nothing,
    // The marker must exist in the DOM because it is a node, but hidden it takes up no room in the
    // line.
    toDOM: () => ['span', { hidden: 'hidden' }],
  };
}

export const selstart = selectionMarker('--vq-sel-start');
export const selend = selectionMarker('--vq-sel-end');
