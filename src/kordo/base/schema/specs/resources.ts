/*
 * Handles pictures of the web and the resources of a note, which come in four kinds with one
 * attribute table and one reader. readMedia finds the hash of an element, merges in what the
 * resource manager knows under it, and tells whether the element is just a plain image. The rules
 * then choose a kind by MIME type and file name, and their priorities settle who is asked first.
 * Resources are stored as vq-media, copied as img, and shown as img or embed.
 */
import type { DOMOutputSpec, Node } from 'prosemirror-model';
import { getLogger } from '../../../../common/log/loggers';
import { fontPixels } from '../../looks/fonts';
import { isAudioFile, isImageFile, isVideoFile } from '../../resources/fileTypes';
import { joinMarks } from '../../resources/joinMarks';
import { ResourceManager, type ResourceRecord } from '../../resources/ResourceManager';
import { mergeAttrs, resourceAttrs } from '../../resources/resourceInsertion';
import { isResourceUrl } from '../../resources/resourceUrls';
import { isDataUrl } from '../../text/base64';
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import type { AttrSpec, Attrs, KordoNodeSpec, MarkupRule } from '../specTypes';
import { aiAttributes, declared, each, local, markup, orBoolean, orNumber } from './attributes';
import { duringParse } from './duringParse';
import { inlineStyle } from './styleText';

type Table = Record<string, AttrSpec>;

const log = getLogger('schema');

const pictureAttrs: Table = {
  ...each(markup, 'style', 'src'),
  url: local,
  ...each(markup, 'alt', 'name', 'longdesc'),
  ...each(orNumber(markup), 'height', 'width'),
  ...each(markup, 'usemap', 'ismap', 'align', 'border', 'hspace', 'vspace'),
  isDataUrl: orBoolean(local),
  ...each(local, 'reference', 'type'),
  ...aiAttributes,
};

/** Notes count a picture's size in pixels, or as a share; pages and mails name it in other units, too. */
function length(text: unknown): string | null {
  // The whole text has to be a number and a unit without digits: "80vw" becomes "80%", while
  // "auto", an empty text or null (as the text "null") don't match and give null.
  const [, value, unit] = /^([\d.]+)(\D*)$/.exec(String(text)) ?? [];
  if (!value) return null;
  // A share of the window is one of the note.
  return /%|v/.test(unit) ? `${value}%` : `${fontPixels({ value: Number(value), unit })}px`;
}

const readPicture: MarkupRule[] = [
  {
    tag: 'img',
    // The width and height attributes win over the style here and stay as written; in readMedia
    // the style wins.
    getAttrs(element) {
      const url = element.getAttribute('src');
      const { width, height } = element.style;
      return {
        ...attrsFromMarkup(element, pictureAttrs, false),
        style: element.getAttribute('style'),
        url,
        width: element.getAttribute('width') || length(width),
        height: element.getAttribute('height') || length(height),
        isDataUrl: isDataUrl(url),
      };
    },
  },
];

const shownPicture = (node: Node): DOMOutputSpec => ['img', attrsToDom(node.attrs, node.type.spec.attrs!)];

/** An image of the web, that is no resource of the note. */
export const img: KordoNodeSpec = {
  role: 'picture',
  atom: true,
  group: 'section tablecontent image',
  draggable: false,
  selectionStyling: true,
  selectOnDelete: true,
  preventDropIfRemoved: true,
  attrs: pictureAttrs,
  parseVQML: readPicture,
  parseClipboard: readPicture,
  toVQML: node => ['img', attrsToMarkup(node.attrs, pictureAttrs)],
  toClipboard: shownPicture,
  toDOM: shownPicture,
};

/** What this client knows of a resource holds as long as the node shows the same one. */
const whileSameHash = (name: string): AttrSpec => ({
  default: null,
  yPrivate: true,
  yUpdate: (own, shared) => (own.hash === shared.hash ? own[name] : null),
});

const resourceTable: Table = {
  ...each(markup, 'style', 'type'),
  hash: { ...markup, dataAttr: true },
  viewAsAttachment: { default: null, type: 'boolean', dataAttr: true, yPrivate: true },
  playing: { default: false, type: 'boolean', dataAttr: true, yPrivate: true },
  mime: local,
  height: { ...markup, yPrivate: true },
  width: orNumber(markup),
  ...each(markup, 'usemap', 'longdesc', 'alt'),
  state: whileSameHash('state'),
  ...each(local, 'reference', 'filename'),
  filesize: orNumber(local),
  src: { default: null, yPrivate: true },
  url: { default: '', dataAttr: true, yPrivate: true },
  progress: { default: null, yPrivate: true },
  ...each(local, 'borderWidth', 'marginTop', 'marginBottom', 'marginLeft', 'marginRight', 'verticalAlign'),
  marks: { ...declared, useRegExp: true, join: joinMarks },
  metaexist: whileSameHash('metaexist'),
  uploadstate: orNumber(declared),
};

/** Finds a record by where its data is: for elements that were copied around the editor. */
function hashByAddress({ url, src }: Attrs): string | undefined {
  for (const [hash, record] of ResourceManager.getResourceMap()) {
    // An empty address must not count, or a record without a url would match an element without
    // one. The first record that fits wins, and a src fits as soon as the hash stands anywhere in
    // it.
    if (
      (record.url && (record.url === url || record.url === src)) ||
      (src && (record.hash === src || src.includes(record.hash)))
    ) {
      log.warn(
        'Hash extracted from src or data-url in an image. This should normally not happen and it means a resource was copied outside of our normal flow',
      );
      return hash;
    }
  }
  return undefined;
}

/**
 * "a:b:c" gives "c"; an id with more or fewer parts gives undefined.
 */
const lastPartOfThree = (id: string) => {
  const parts = id.split(':');
  return parts.length === 3 ? parts[2] : undefined;
};

/** The node attributes of an element that shows a resource, and whether it shows a plain image instead. */
const readMedia = duringParse((element: HTMLElement): { attrs: Attrs; isPlainImage: boolean } => {
  const read = attrsFromMarkup(element, resourceTable, false);
  if (element.classList.contains('vq-media') && element.id) {
    // "vq-media:image:abc" becomes "abc". The element itself is changed, so a later read finds the
    // bare hash and takes it as it stands. Without a third part the id is emptied and gives no
    // hash.
    if (element.id.startsWith('vq-media:')) element.id = element.id.split(':')[2] ?? '';
    if (element.id) read.hash = element.id;
  }
  // From the surest source to the weakest: the hash in the markup, then a search through the known
  // records by address, then the shape of the id.
  const hash: string | undefined = read.hash || hashByAddress(read) || lastPartOfThree(element.id);
  const record: ResourceRecord | null = hash ? ResourceManager.getResource(hash) : null;
  const attrs: Attrs = record ? mergeAttrs(read, resourceAttrs(record)) : read;

  if (!attrs.marks && Array.isArray(record?.marks)) {
    // Encoded, the JSON has no semicolon or double quote that could end the declaration into which
    // toClipboard puts it.
    attrs.marks = encodeURIComponent(JSON.stringify(record.marks));
  }
  // The data-type attribute is where the shown and copied forms keep the MIME type, as they leave
  // out mime itself.
  attrs.mime ||= element.getAttribute('type') || element.dataset.type || null;
  attrs.type = attrs.mime;
  const style = inlineStyle(
    element,
    'borderWidth',
    'width',
    'height',
    'verticalAlign',
    'marginLeft',
    'marginRight',
    'marginTop',
    'marginBottom',
  );
  // The arguments are worked out before anything is assigned, so attrs.width is still the value of
  // the attribute here. With "auto" in the style and "50%" in the attribute, the first length is
  // null and the result is "50%".
  Object.assign(attrs, style, {
    // One that says "auto" leaves it to the attribute.
    width: length(style.width) ?? length(attrs.width),
    height: length(style.height) ?? length(attrs.height),
  });
  // A src that only repeats the hash is no address; emptied, it lets url take its place below.
  if (attrs.src && attrs.src === attrs.hash) attrs.src = '';
  if (hash) attrs.hash ||= hash;
  // A picture that is known by its address alone would lose that as a resource.
  const address = attrs.src || attrs.url;
  return {
    attrs,
    isPlainImage: !hash && (!isResourceUrl(address) || (!!address && element.localName === 'img')),
  };
});

type Kind = 'image' | 'file' | 'audio' | 'video';

const isOfKind: Record<Kind, (mime: string, filename: string) => boolean> = {
  image: isImageFile,
  audio: isAudioFile,
  video: isVideoFile,
  // This accepts sound and video as well, so the rules for those kinds have to be tried before the
  // ones for files.
  file: (mime, filename) => !isImageFile(mime, filename),
};

const rule = (kind: Kind, tag: string, priority: number, withPlainImages = false): MarkupRule => ({
  tag,
  priority,
  getAttrs(element) {
    const { attrs, isPlainImage } = readMedia(element);
    // A note stores resources without their address: a plain image would lose its own.
    if (isPlainImage && !withPlainImages) return false;
    // False hands the element on to the next rule. A match gets a copy, so that the node does not
    // hold the object that readMedia returned.
    return isOfKind[kind](attrs.mime, attrs.filename) && { ...attrs };
  },
});

function resourceSpec(kind: Kind, parseVQML: MarkupRule[], parseClipboard: MarkupRule[]): KordoNodeSpec {
  const element = (tag: string, node: Node, hidden: string[]): DOMOutputSpec => {
    const { mime, url } = node.attrs;
    const shown = attrsToDom(node.attrs, node.type.spec.attrs!);
    shown['data-type'] ??= mime ?? '';
    for (const name of hidden) delete shown[name];
    // The url comes last and so replaces any src from the attribute table.
    return [tag, { ...shown, src: url }];
  };
  return {
    atom: true,
    role: 'attachment',
    draggable: true,
    group: `section tablecontent resource${kind === 'image' ? ' image' : ''}`,
    selectionStyling: true,
    selectOnDelete: true,
    preventDropIfRemoved: true,
    attrs: resourceTable,
    parseVQML,
    parseClipboard,
    toVQML({ attrs }) {
      // Assigning to a key that exists keeps its place: the first type fixes the order, and the
      // last one restores the value if attrsToMarkup wrote another.
      const type = attrs.mime ?? attrs.type ?? '';
      // First, also of one that was only inserted: it is saved in the same way once the note has been read.
      return ['vq-media', Object.assign({ type }, attrsToMarkup(attrs, resourceTable), { type })];
    },
    // Each kind is copied as an img, and each has a clipboard rule for that tag; the data-type
    // that stays in the attributes tells them apart on reading. The marks of audio move from an
    // attribute into the style.
    toClipboard(node) {
      const hidden = ['mime', 'url', 'data-url', 'state', 'progress', 'reference'];
      const [tag, attrs] = element('img', node, hidden) as [string, Record<string, string>];
      if (kind !== 'audio' || !node.attrs.marks) return [tag, attrs];
      const { marks, ...rest } = attrs;
      return [tag, { ...rest, style: `${rest.style ?? ''}--vq-marks:${marks};` }];
    },
    toDOM: node => element(kind === 'image' ? 'img' : 'embed', node, ['mime', 'url', 'data-url']),
  };
}

/**
 * At 51 the img rules come before the one of the img node, which has the default of 50; plain
 * images are refused here and fall through to it. At 50 the vq-media rule comes after that of
 * file, which refuses images.
 */
export const image = resourceSpec(
  'image',
  [rule('image', 'vq-media', 50, true), rule('image', 'img', 51)],
  [rule('image', 'img,embed', 51)],
);
/**
 * These must stay below the 54 and 55 of audio and video. An embed may be a plain address, since
 * the img node reads no embeds and could not take it over.
 */
export const file = resourceSpec(
  'file',
  [rule('file', 'vq-media', 51)],
  [rule('file', 'img', 51), rule('file', 'embed', 51, true)],
);
export const audio = resourceSpec(
  'audio',
  [rule('audio', 'vq-media', 54, true)],
  [rule('audio', 'img', 54, true), rule('audio', 'embed', 54, true)],
);
export const video = resourceSpec(
  'video',
  [rule('video', 'vq-media', 55, true)],
  [rule('video', 'img', 55, true), rule('video', 'embed', 55, true)],
);
