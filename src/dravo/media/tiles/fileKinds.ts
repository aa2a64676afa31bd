/*
 * Sorts files into kinds by MIME type or extension, from one ordered table. fileKind() does the
 * search, and the helpers for names, descriptions and icon classes build on its result.
 * kindOfIcon() goes the other way, from a class or path back to the kind. A few separate tests on
 * the file name tell what can be played, read or drawn on.
 */
import { loc } from '../../base/l10n/loc';
import { isPdfType } from '../resources/mimeRules';

export interface FileKind {
  name: string;
  /** What its picture says, and on which colour. */
  label: string;
  colour: string;
  /**
   * In lower case and parted by single spaces, since fileKind() splits at spaces and compares with
   * a lowered extension.
   */
  extensions?: string;
  /**
   * Tested against the lowered type. The expressions are shared by all calls, so they must not
   * have the g flag, with which test() would remember its last position.
   */
  types?: RegExp;
  /** The key of its name for people. */
  description?: string;
}

/**
 * The first match wins, so the order counts: image/svg+xml fits both vector and image and becomes
 * vector because that stands first. No name may be the beginning of another, or kindOfIcon() could
 * take one icon for the other.
 */
const kinds: FileKind[] = [
  { name: '3d', label: '3D', colour: '#7a5cd6', extensions: '3ds ac blend dae dxf fbx lwo obj skp' },
  {
    name: 'audio',
    label: '♪',
    colour: '#e0588a',
    extensions: 'm4a mp3 wav amr wma',
    types: /^audio\/|apps\.audio$/,
    description: 'Audio file',
  },
  {
    name: 'vector',
    label: 'VEC',
    colour: '#d98a12',
    extensions: 'ai ait draw svg sketch',
    types: /svg|apps\.drawing$/,
    description: 'Drawing',
  },
  {
    name: 'image',
    label: 'IMG',
    colour: '#2f8fd8',
    extensions: 'psd bmp',
    types: /^image\/|apps\.photo$/,
    description: 'Picture',
  },
  {
    name: 'excel',
    label: 'X',
    colour: '#1f8a4c',
    extensions: 'xlsx xls',
    types: /spreadsheet|ms-excel/,
    description: 'Spreadsheet',
  },
  { name: 'font', label: 'Aa', colour: '#5b6b7a', extensions: 'eot otf ttf woff woff2', types: /^font\// },
  { name: 'keynote', label: 'KEY', colour: '#2d7fe0', extensions: 'key keynote' },
  { name: 'numbers', label: 'NUM', colour: '#29a35a', extensions: 'numbers' },
  { name: 'pages', label: 'PGS', colour: '#ef8b1f', extensions: 'pages' },
  {
    name: 'pdf',
    label: 'PDF',
    colour: '#d8453a',
    extensions: 'pdf',
    types: /\/(?:x-)?pdf$/,
    description: 'PDF document',
  },
  {
    name: 'powerpoint',
    label: 'P',
    colour: '#d35327',
    extensions: 'pptx ppt',
    types: /presentation|ms-powerpoint/,
    description: 'Presentation',
  },
  {
    name: 'video',
    label: '▶',
    colour: '#7057c9',
    extensions: 'webm mkv avi mov qt wmv mp4 m4v mpg mpeg',
    types: /^video\/|apps\.video$/,
    description: 'Video',
  },
  {
    name: 'word',
    label: 'W',
    colour: '#2a65bd',
    extensions: 'doc docx',
    types: /msword|wordprocessing|apps\.document$/,
    description: 'Document',
  },
  {
    name: 'zip',
    label: 'ZIP',
    colour: '#8a7a55',
    extensions: 'zip',
    types: /zip/,
    description: 'Compressed file',
  },
];

const generic: FileKind = { name: 'generic', label: '', colour: '#7d8794' };
/** Of the generic kind, but for its picture. */
const text: FileKind = { name: 'generic', label: 'TXT', colour: '#e08a2e' };

/**
 * Takes what follows the last dot, in lower case: 'Report.PDF' gives 'pdf', 'a.tar.gz' gives 'gz',
 * and a name without a dot gives ''.
 */
const extensionOf = (filename: string | null | undefined): string =>
  /\.([^.]*)$/.exec(filename ?? '')?.[1].toLowerCase() ?? '';

/** By the MIME type where one is given and known, else by the name. */
export function fileKind(filename: string | null | undefined, mime = ''): FileKind {
  const extension = extensionOf(filename);
  // A known type beats the name: image/png with 'a.pdf' is an image. An unknown type such as
  // application/octet-stream leaves the choice to the name, so 'a.docx' is still a word file.
  // Plain text comes last, so text/plain with 'a.mp3' is audio.
  return (
    kinds.find(({ types }) => types?.test(mime.toLowerCase())) ??
    kinds.find(({ extensions }) => extensions?.split(' ').includes(extension)) ??
    (extension === 'txt' || mime === 'text/plain' ? text : generic)
  );
}

export const getFileTypeFromMime = (mime: string | undefined): string => fileKind(null, mime).name;

export function getFileTypeDescription(mime: string | undefined): string | undefined {
  // Kinds without a description, fonts for instance, give undefined, and nothing is looked up for
  // them.
  const { description } = fileKind(null, mime);
  return description && loc.t(description);
}

/**
 * Written into the class by getIconInfoFromFile() and searched for by kindOfIcon(); both have to
 * use the same prefix.
 */
export const iconClassPrefix = 'vq-attach-icon-';

/** The class of the file's icon. */
export const getIconInfoFromFile = (mime: string | undefined, filename: string | undefined): string =>
  iconClassPrefix + fileKind(filename, mime).name;

/** The kind whose icon the class, or the path of its picture, names. */
export const kindOfIcon = (icon: string): FileKind =>
  kinds.find(({ name }) => icon.includes(iconClassPrefix + name)) ?? generic;

/**
 * An SVG is of the kind vector, so it isn't included although its type begins with image/.
 */
export const isThumbnailableMimeType = (mime: string | undefined): boolean =>
  ['image', 'video'].includes(getFileTypeFromMime(mime));

/** Documents that the AI can read. */
export const isReadable = (filename: string | null | undefined): boolean =>
  ['pdf', 'doc', 'docx'].includes(extensionOf(filename));

/**
 * Needs at least one character before the dot, so '.mp3' alone is no recording. The extensions
 * repeat those of the audio kind above; a new one has to be added in both places.
 */
export const isAudio = (filename: string | null | undefined): boolean =>
  /.\.(?:mp3|wav|m4a|amr|wma)$/i.test(filename ?? '');

/** What the host can draw on. */
export const supportAnnotate = (mime: string, filename: string): boolean =>
  isPdfType(mime.toLowerCase()) || extensionOf(filename) === 'pdf';
