/*
 * Defines the blocks that behave as one piece: formulas, online videos, bookmarks, meetings and
 * the cards of two outside services. Each has a table of attributes that drives both directions,
 * attrsFromMarkup in reading and attrsToMarkup in writing, while the surrounding elements give
 * other readers something to show. Several kinds share the a element, so each reading rule checks
 * the type and returns false for a link that isn't its own. Addresses that would run are dealt
 * with in reading: videos and bookmarks then decline the element, meetings and service cards keep
 * the card and lose the address.
 */
import type { DOMOutputSpec, Node } from 'prosemirror-model';
import { addressRuns } from '../../../../common/trust/addresses';
import { mapTitle } from '../../text/mapTitle';
import { attrsFromMarkup, attrsToMarkup } from '../../vqml/attrCodec';
import { formulaPlaceholderImage } from '../editorConstants';
import { meetingValueCodec } from '../meetingValueCodec';
import type { AttrSpec, Attrs, KordoNodeSpec, MarkupRule } from '../specTypes';
import { declared, declaredWithData, each, local, markup } from './attributes';

type Table = Record<string, AttrSpec>;

const card: KordoNodeSpec = {
  role: 'card',
  atom: true,
  group: 'section tablecontent',
  isolating: true,
  unsplittable: true,
  draggable: true,
  selectionStyling: true,
  selectOnDelete: true,
  preventDropIfRemoved: true,
};

/**
 * For texts that travel in the markup but shouldn't be seen where it is shown as plain HTML.
 */
const hidden = { style: 'display:none;' };

/** A card's record without the address at this name, if that would run. */
const withSafe = (attrs: Attrs, name: string): Attrs =>
  addressRuns(attrs[name]) ? { ...attrs, [name]: null } : attrs;

const formulaAttrs: Table = {
  ...each(markup, 'src', 'style'),
  mathblock: { ...declaredWithData, default: true },
  latex: { ...declaredWithData, default: '' },
  version: { ...declaredWithData, default: '0.13.11' },
};

/**
 * A formula without a picture is written with the placeholder as its source. readFormula turns
 * that back into null, so the placeholder never becomes an attribute of the block.
 */
const storedFormula = (node: Node): DOMOutputSpec => {
  const { style = '', ...own } = attrsToMarkup(node.attrs, formulaAttrs);
  return [
    'img',
    {
      ...own,
      src: own.src || formulaPlaceholderImage,
      style: `${style}width:200px;max-width:100%;`,
    },
  ];
};

/**
 * An image flagged as a formula is accepted if it has latex, or if its source is the placeholder.
 * So an empty formula that was never drawn is kept, while a flagged picture without latex is left
 * to other rules.
 */
function readFormula(element: HTMLElement): Attrs | false {
  const { src, ...read } = attrsFromMarkup(element, formulaAttrs, false);
  // Without a source it is a picture of a formula, unless nothing was ever drawn of it.
  if (!read.mathblock || (!read.latex && src !== formulaPlaceholderImage)) return false;
  return { ...read, mathblock: true, src: src === formulaPlaceholderImage ? null : src };
}

export const mathblock: KordoNodeSpec = {
  ...card,
  selectable: true,
  attrs: formulaAttrs,
  parseVQML: [{ tag: 'img', priority: 56, getAttrs: readFormula }],
  parseClipboard: [{ tag: 'img', priority: 56, getAttrs: readFormula }],
  toVQML: storedFormula,
  toClipboard: storedFormula,
  toDOM: () => ['vq-mathblock'],
};

const videoAttrs: Table = { type: { ...declared, default: 'onlinevideo' }, href: markup };

const readVideo: MarkupRule[] = [
  {
    tag: 'a',
    priority: 52,
    getAttrs(element) {
      const read = attrsFromMarkup(element, videoAttrs);
      // Gives the record only if both tests hold, otherwise false, which declines the element.
      return read.type === 'onlinevideo' && !addressRuns(read.href) && read;
    },
  },
];

/**
 * Storage and clipboard differ only in the element that holds the hidden copy of the address.
 */
const storedVideo =
  (holder: string) =>
  ({ attrs }: Node): DOMOutputSpec => [
    'a',
    attrsToMarkup(attrs, videoAttrs),
    [holder, { title: 'title', ...hidden }, attrs.href ?? ''],
    attrs.href ?? '',
  ];

export const onlinevideo: KordoNodeSpec = {
  ...card,
  attrs: videoAttrs,
  parseVQML: readVideo,
  parseClipboard: readVideo,
  toVQML: storedVideo('var'),
  toClipboard: storedVideo('span'),
  toDOM: node => ['a', { class: 'onlinevideo' }, node.attrs.href ?? ''],
};

const bookmarkAttrs: Table = {
  style: markup,
  ...each(local, 'title', 'description', 'icon', 'thumbnail'),
  href: markup,
  type: { ...declared, default: 'bookmark' },
  hash: declared,
};

/**
 * Reading and writing both go by this list. The fixed order also makes repeated writes give the
 * same markup.
 */
const bookmarkTexts = ['title', 'description', 'icon', 'thumbnail'];

/** The texts stand in the link, each in a `var` that names its attribute. */
function readBookmark(element: HTMLElement): Attrs | false {
  const read = attrsFromMarkup(element, bookmarkAttrs);
  if (read.type !== 'bookmark' || addressRuns(read.href)) return false;
  const texts: Attrs = {};
  for (const child of Array.from(element.children)) {
    // The var may stand directly in the link or be the first element inside a wrapper. The text is
    // then taken from the wrapper as a whole.
    const holder = child.localName === 'var' ? child : child.firstElementChild;
    if (holder?.localName !== 'var') continue;
    const name = holder.getAttribute('title') ?? '';
    // Unknown names are ignored, a repeated name keeps its last text, and blank text becomes null.
    if (bookmarkTexts.includes(name)) texts[name] = child.textContent?.trim() || null;
  }
  return { ...read, ...texts };
}

/**
 * All four holders are written even if empty: a missing icon becomes an empty var, which comes
 * back as null.
 */
const storedBookmark = ({ attrs }: Node): DOMOutputSpec => [
  'a',
  attrsToMarkup(attrs, bookmarkAttrs),
  ...bookmarkTexts.map(name => ['var', { title: name, ...hidden }, String(attrs[name] ?? '').trim()]),
  attrs.href ?? '',
];

export const bookmark: KordoNodeSpec = {
  ...card,
  attrs: bookmarkAttrs,
  parseVQML: [{ tag: 'a', priority: 51, getAttrs: readBookmark }],
  parseClipboard: [{ tag: 'a', priority: 51, getAttrs: readBookmark }],
  toVQML: storedBookmark,
  toClipboard: storedBookmark,
  toDOM: node => ['a', { class: 'vq-bookmark' }, node.attrs.href ?? ''],
};

const meetingAttrs: Table = {
  ...each(declared, 'guid', 'name', 'startTime', 'endTime'),
  type: { ...declared, default: 'wemeet' },
  ...each(declared, 'meetingCode', 'meetingLink'),
};

/**
 * A stored meeting is a div whose very first node is a link with the whole record as JSON in its
 * hreflang. Even blank text before the link makes this rule decline, and so does a record that
 * can't be parsed or has another type.
 */
function storedMeeting(element: HTMLElement): Attrs | false {
  const holder = element.firstElementChild;
  if (!holder || holder !== element.firstChild || !holder.hasAttribute('hreflang')) return false;
  try {
    const attrs = JSON.parse(holder.getAttribute('hreflang')!);
    return attrs?.type === 'wemeet' && withSafe(attrs, 'meetingLink');
  } catch {
    return false;
  }
}

const invitation = (name: string | null, code: string | null) =>
  code ? `${name ?? ''},点击加入会议或通过会议号 ${meetingValueCodec.decode(code)} 加入会议` : '';

export const wemeet: KordoNodeSpec = {
  ...card,
  group: 'section tablecontent wemeet',
  attrs: meetingAttrs,
  parseVQML: [{ tag: 'div', priority: 56, getAttrs: storedMeeting }],
  parseClipboard: [
    {
      tag: 'a',
      priority: 56,
      getAttrs(element) {
        const read = attrsFromMarkup(element, meetingAttrs);
        return read.type === 'wemeet' && withSafe(read, 'meetingLink');
      },
    },
  ],
  toVQML(node) {
    // Checked again in writing, because attributes can also be set without going through the
    // reading rules. A comment is kept out of the stored record.
    const { comment, ...attrs } = withSafe(node.attrs, 'meetingLink');
    const { name, meetingCode, meetingLink } = attrs;
    const link = { title: 'wemeet', href: meetingLink, hreflang: JSON.stringify(attrs) };
    return ['div', ['a', link, invitation(name, meetingCode)]];
  },
  toClipboard({ attrs }) {
    // Works on a copy, since the attributes belong to a node that must not change.
    const encoded = { ...attrs };
    for (const name of ['guid', 'meetingCode', 'startTime', 'endTime'])
      encoded[name] = meetingValueCodec.encode(attrs[name]);
    const name = ['var', { title: 'name', style: 'display: none;' }, attrs.name ?? ''];
    return ['a', attrsToMarkup(encoded, meetingAttrs), name, attrs.meetingCode ?? ''];
  },
  toDOM: node => ['div', { class: 'vq-wemeet' }, node.attrs.meetingCode ?? ''],
};

/** A card of an outside service: a link that carries the card's record in its style. */
function serviceCard(type: string, address: string, title: (attrs: Attrs) => string, names: string[]) {
  // The type is both the default of its attribute and the value that reading insists on, so cards
  // of the two services can't be taken for each other.
  const attrs: Table = { type: { ...declared, default: type }, ...each(declared, ...names) };
  const read: MarkupRule[] = [
    {
      tag: 'a',
      priority: 53,
      getAttrs(element) {
        // The link's href may be the service's address, put there by stored. Only a declaration in
        // the style shows that the card has an href of its own; without this test a map with just
        // a baiduLink would come back with that link as its href too.
        const found = attrsFromMarkup(element, attrs, false);
        // The link's own address is for other readers.
        if (!element.getAttribute('style')?.includes('--vq-href')) delete found.href;
        return found.type === type && withSafe(withSafe(found, 'href'), address);
      },
    },
  ];
  const stored = (node: Node): DOMOutputSpec => {
    const href = [node.attrs[address], node.attrs.href].find(link => link && !addressRuns(link));
    return ['a', { ...attrsToMarkup(node.attrs, attrs), href }, title(node.attrs)];
  };
  return {
    ...card,
    attrs,
    parseVQML: read,
    parseClipboard: read,
    toVQML: stored,
    toClipboard: stored,
    toDOM: node => ['a', { class: `vq-${type}` }, title(node.attrs)],
  } satisfies KordoNodeSpec;
}

export const baidupan = serviceCard('baidupan', 'path', ({ name }) => name ?? '', [
  'state',
  'name',
  'mime',
  'size',
  'path',
  'icon',
]);

export const baidumap = serviceCard('baidumap', 'baiduLink', mapTitle, [
  'mapType',
  'dirType',
  'poiName',
  'fromName',
  'toName',
  'baiduLink',
  'href',
]);
