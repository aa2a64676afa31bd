/*
 * Finds a file's type from its mime type, name or address, and answers yes-or-no questions about
 * it for the running client. `getFileType` is the centre: it tries the mime type, then extensions,
 * and ends in a general type when nothing fits, while the smaller lookups give null. The
 * predicates take the same arguments and compare its result, so a change to its order reaches them
 * too.
 */
import { platform } from '../config/platform';
import { FileType, type FileTypeId, fileExtensionTypes, mimeTypeTable } from './fileTypeTables';

/**
 * The first group is greedy and needs at least one character: `a.tar.gz` parts at its last dot,
 * `.bashrc` not at all. Group 2 includes the dot, group 3 doesn't.
 */
const withExtension = /^(.+)(\.([a-z0-9]+))$/is;

function typeListing(
  table: { readonly [type: string]: readonly string[] | undefined },
  entry: string,
): FileTypeId | null {
  // The comparison is exact, so callers lower the case first. If an entry stood under two types,
  // the first in the table's order would win.
  const found = Object.entries(table).find(([, entries]) => entries?.includes(entry));
  return found ? (found[0] as FileTypeId) : null;
}

export function fileTypeFromName(name: unknown): FileTypeId | null {
  const extension = typeof name === 'string' && withExtension.exec(name)?.[3];
  return extension ? typeListing(fileExtensionTypes, extension.toLowerCase()) : null;
}

/** `ext` has its dot. A renamed file keeps it. */
export function splitFileName(name: unknown): { name?: string; ext?: string } {
  if (typeof name !== 'string') return {};
  const found = withExtension.exec(name);
  return found ? { name: found[1], ext: found[2] } : { name, ext: '' };
}

const families: [prefix: string, type: FileTypeId][] = [
  ['image/', FileType.GENERIC_IMAGE],
  ['audio/', FileType.GENERIC_AUDIO],
  ['video/', FileType.GENERIC_VIDEO],
];

export function fileTypeFromMime(mime: unknown): FileTypeId | null {
  if (typeof mime !== 'string') return null;
  const type = mime.toLowerCase();
  // The exact table must go before the prefixes: `image/svg+xml` is found there as a drawing,
  // where `image/` would make it a plain picture.
  return typeListing(mimeTypeTable, type) ?? families.find(([prefix]) => type.includes(prefix))?.[1] ?? null;
}

type Resource = [mime?: string | null, fileName?: string | null, url?: string | null];

const imageExtensions = /\.(jpe?g|png|gif|webp|bmp|heic|heif|avif|tiff?)$/i;
const audioExtensions = /\.(m4a|aac|amr|opus|wma|aif|oga)$/i;
const videoExtensions = /\.(mov|m4v|mkv|webm|wmv|3gp|flv)$/i;

function fileTypeFromAnyName(name: string): FileTypeId | null {
  // These lists come before the table, so `photo.jpg` is an image here although `fileTypeFromName`
  // alone gives null for it.
  if (imageExtensions.test(name)) return FileType.GENERIC_IMAGE;
  if (audioExtensions.test(name)) return FileType.GENERIC_AUDIO;
  if (videoExtensions.test(name)) return FileType.GENERIC_VIDEO;
  return fileTypeFromName(name);
}

/** The last part of an address, without query and fragment. */
const nameInUrl = (url: string) => url.replace(/[?#].*$/s, '').replace(/^.*\//s, '');

/** A mime type that says something goes first, then the file's name, then its address. */
export function getFileType(...[mime, fileName, url]: Resource): FileTypeId {
  const known = fileTypeFromMime(mime);
  // An unknown type is held back, not dropped: with the name `a.mov` the result is video, and with
  // neither name nor address it is returned after all.
  if (known && known !== FileType.GENERIC_UNKNOWN) return known;
  return (
    (fileName && fileTypeFromAnyName(fileName)) ||
    (url && !url.startsWith('data:') && fileTypeFromAnyName(nameInUrl(url))) ||
    known ||
    FileType.GENERIC_FILE
  );
}

/** An SVG is of the type of drawings, and still an image. */
export function isImageFile(...resource: Resource): boolean {
  const [mime, fileName] = resource;
  if (mime && /^image\/svg/i.test(mime)) return true;
  // The name is asked for an SVG only when there is no mime type to contradict it.
  if (!mime && fileName && /\.svg$/i.test(fileName)) return true;
  return getFileType(...resource) === FileType.GENERIC_IMAGE;
}

export const isAudioFile = (...resource: Resource): boolean =>
  getFileType(...resource) === FileType.GENERIC_AUDIO;
export const isVideoFile = (...resource: Resource): boolean =>
  getFileType(...resource) === FileType.GENERIC_VIDEO;

/** Whether the platform's client opens a file of these types itself. */
const onClients =
  (clients: string[], types: FileTypeId[]) =>
  (...resource: Resource): boolean =>
    clients.includes(platform.getClient()) && types.includes(getFileType(...resource));

const macDocuments: FileTypeId[] = [
  FileType.APPLE_KEYNOTE,
  FileType.APPLE_NUMBERS,
  FileType.APPLE_PAGES,
  FileType.MICROSOFT_POWERPOINT,
  FileType.MICROSOFT_EXCEL,
  FileType.MICROSOFT_WORD,
  FileType.GENERIC_PDF,
];
const isWinPdf = onClients(['win'], [FileType.GENERIC_PDF]);
const isMacDocument = onClients(['mac'], macDocuments);

/**
 * A mime type of exactly `text/csv` is kept out on the Mac, whatever type the tables give it.
 */
export const isWinPdfOrMacDocument = (...resource: Resource): boolean =>
  isWinPdf(...resource) || (isMacDocument(...resource) && resource[0] !== 'text/csv');
export const isMacAudio = onClients(['mac'], [FileType.GENERIC_AUDIO]);
export const isPcImageOrPdf = onClients(['mac', 'win'], [FileType.GENERIC_IMAGE, FileType.GENERIC_PDF]);
export const isPcOrWebImage = onClients(['mac', 'win', 'web'], [FileType.GENERIC_IMAGE]);
export const isWebImageOrPdf = onClients(['web'], [FileType.GENERIC_IMAGE, FileType.GENERIC_PDF]);
/**
 * Video passes this test, and so does an SVG, whose type is not that of images.
 */
export const isMacNonMedia = (...resource: Resource): boolean =>
  platform.getClient() === 'mac' &&
  ![FileType.GENERIC_IMAGE, FileType.GENERIC_AUDIO].some(type => type === getFileType(...resource));
