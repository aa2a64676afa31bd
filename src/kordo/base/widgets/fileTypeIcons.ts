/*
 * Draws the icon for an attached file as a coloured page with a folded corner, and finds the one
 * that fits a file's MIME type and name. Every icon is built once, when the module loads: a helper
 * draws the page, and a second one puts one to three letters on it where no drawing is given. The
 * results stand in a table keyed by file type. The lookup at the end asks for the type of the file
 * and reads the table, with the question mark sheet as its last resort.
 */
import { defineIcon, type IconSymbol } from '../../../common/ui/icons/iconSprite';
import { getFileType } from '../resources/fileTypes';
import { FileType, type FileTypeId } from '../resources/fileTypeTables';

/**
 * Each key is optional, so a type without an icon still compiles and a lookup can give undefined;
 * a key that is no file type is refused.
 */
type Icons = { readonly [type in FileTypeId]?: IconSymbol };

/** A sheet in the colour of the program that opens it, with what everybody calls the kind. */
const sheet = (id: string, colour: string, drawing: string) =>
  defineIcon(
    `file-${id}`,
    `<path d="M10 3h15l8 8v23a3 3 0 01-3 3H10a3 3 0 01-3-3V6a3 3 0 013-3z" fill="${colour}" stroke="none"/>` +
      `<path d="M25 3l8 8h-6a2 2 0 01-2-2z" fill="#fff" fill-opacity=".4" stroke="none"/>` +
      `<g stroke="#fff" stroke-width="2">${drawing}</g>`,
    '0 0 40 40',
  );

/**
 * Three letters need a smaller size to stay within the page: "Ae" is set at 13, "PDF" at 10. The
 * letters go into the markup unescaped, so a "<" or "&" among them would have to be written as an
 * entity.
 */
const lettered = (id: string, colour: string, letters: string) =>
  sheet(
    id,
    colour,
    `<text x="20" y="28" fill="#fff" stroke="none" text-anchor="middle" font-family="sans-serif" font-weight="700" font-size="${letters.length > 2 ? 10 : 13}">${letters}</text>`,
  );

/**
 * Built once and shared, since three file types show the same sheet under the same id.
 */
const corvanta = lettered('corvanta', '#00bf66', 'C');

/** Shown beside the name of an attached file. */
export const fileTypeIcons: Icons = {
  [FileType.ADOBE_AFTER_EFFECTS]: lettered('after-effects', '#6b4fd8', 'Ae'),
  [FileType.ADOBE_ANIMATE]: lettered('animate', '#c7423c', 'An'),
  [FileType.ADOBE_DREAM_WEAVER]: lettered('dream-weaver', '#2a8f5a', 'Dw'),
  [FileType.ADOBE_FLASH_BUILDER]: lettered('flash-builder', '#5a5f66', 'Fb'),
  [FileType.ADOBE_ILLUSTRATOR]: lettered('illustrator', '#d9822b', 'Ai'),
  [FileType.ADOBE_INDESIGN]: lettered('indesign', '#c7386b', 'Id'),
  [FileType.ADOBE_PHOTOSHOP]: lettered('photoshop', '#2f7fc9', 'Ps'),
  [FileType.ADOBE_PREMIERE]: lettered('premiere', '#8a4fc7', 'Pr'),
  [FileType.APPLE_KEYNOTE]: lettered('keynote', '#3b8de0', 'KEY'),
  [FileType.APPLE_NUMBERS]: lettered('numbers', '#3aa655', 'NUM'),
  [FileType.APPLE_PAGES]: lettered('pages', '#e08a2e', 'TXT'),
  [FileType.CORVANTA_GENERIC]: corvanta,
  [FileType.CORVANTA_INK]: corvanta,
  [FileType.CORVANTA_NOTE]: corvanta,
  [FileType.GENERIC_3D]: sheet(
    '3d',
    '#5b6fd6',
    '<path d="M20 16l7 4v8l-7 4-7-4v-8zM13 20l7 4 7-4M20 24v8"/>',
  ),
  [FileType.GENERIC_AUDIO]: sheet(
    'audio',
    '#e0559a',
    '<path d="M17 29V18l9-2v11"/><circle cx="15" cy="29" r="2.5"/><circle cx="24" cy="27" r="2.5"/>',
  ),
  [FileType.GENERIC_EDITING]: sheet('editing', '#3b9fb5', '<path d="M14 30l1-4 9-9 3 3-9 9z"/>'),
  [FileType.GENERIC_FILE]: sheet('file', '#8e96a3', '<path d="M14 18h12M14 23h12M14 28h7"/>'),
  [FileType.GENERIC_FONT]: lettered('font', '#6a7180', 'Aa'),
  [FileType.GENERIC_IMAGE]: sheet(
    'image',
    '#35a27a',
    '<circle cx="15" cy="18" r="1.5"/><path d="M12 30l6-7 4 4 3-3 3 4"/>',
  ),
  [FileType.GENERIC_LINK]: sheet(
    'link',
    '#3377dd',
    '<path d="M18 26l4-4M17 22l-2 2a3.5 3.5 0 005 5l1-1M23 26l2-2a3.5 3.5 0 00-5-5l-1 1"/>',
  ),
  [FileType.GENERIC_PDF]: lettered('pdf', '#d9453d', 'PDF'),
  [FileType.GENERIC_SVG]: sheet(
    'svg',
    '#d9822b',
    '<path d="M13 29c0-8 5-12 14-12"/><circle cx="13" cy="29" r="1.5"/><circle cx="27" cy="17" r="1.5"/>',
  ),
  [FileType.GENERIC_UNKNOWN]: lettered('unknown', '#8e96a3', '?'),
  [FileType.GENERIC_VIDEO]: sheet('video', '#7a5bd6', '<path d="M16 17l10 6-10 6z" fill="#fff"/>'),
  [FileType.GENERIC_ZIP]: lettered('zip', '#b58a3c', 'ZIP'),
  [FileType.GOOGLE_DOCS]: lettered('docs', '#3b78e7', 'DOC'),
  [FileType.GOOGLE_MAPS]: sheet(
    'maps',
    '#35a27a',
    '<path d="M20 32c-4-5-6-7-6-10a6 6 0 0112 0c0 3-2 5-6 10z"/><circle cx="20" cy="22" r="1.5"/>',
  ),
  [FileType.GOOGLE_SHEETS]: lettered('sheets', '#2a9d5c', 'XLS'),
  [FileType.GOOGLE_SLIDES]: lettered('slides', '#e0a52e', 'PPT'),
  [FileType.MICROSOFT_EXCEL]: lettered('excel', '#21895a', 'X'),
  [FileType.MICROSOFT_POWERPOINT]: lettered('powerpoint', '#cf5436', 'P'),
  [FileType.MICROSOFT_WORD]: lettered('word', '#2b68c4', 'W'),
};

/**
 * A type without an entry in the table gets the "?" sheet. The cast is needed because the table's
 * type makes that entry optional as well: take it out of the table, and this returns undefined
 * without a compile error.
 */
export const fileTypeIcon = (mime?: string | null, filename?: string | null): IconSymbol =>
  fileTypeIcons[getFileType(mime, filename)] ?? (fileTypeIcons[FileType.GENERIC_UNKNOWN] as IconSymbol);
