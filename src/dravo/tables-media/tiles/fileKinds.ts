/**
 * Derives a label and a colour from the extension of a file name, and tells by name whether a file
 * is readable, audio or, with its MIME type, a PDF to annotate. An unknown or missing extension
 * gives an empty label and a grey.
 */
interface FileKind {
  colour: string;
  label: string;
}

const kinds: [extensions: string, label: string, colour: string][] = [
  ['3ds ac blend dae dxf fbx lwo obj skp', '3D', '#7a5cd6'],
  ['m4a mp3 wav amr wma', '♪', '#e0588a'],
  ['psd bmp', 'IMG', '#2f8fd8'],
  ['xlsx xls', 'X', '#1f8a4c'],
  ['eot otf ttf woff woff2', 'Aa', '#5b6b7a'],
  ['key keynote', 'KEY', '#2d7fe0'],
  ['numbers', 'NUM', '#29a35a'],
  ['pages', 'PGS', '#ef8b1f'],
  ['pdf', 'PDF', '#d8453a'],
  ['pptx ppt', 'P', '#d35327'],
  ['ai ait draw svg sketch', 'VEC', '#d98a12'],
  ['webm mkv avi mov qt wmv mp4 m4v mpg mpeg', '▶', '#7057c9'],
  ['doc docx', 'W', '#2a65bd'],
  ['zip', 'ZIP', '#8a7a55'],
];

/**
 * Only what follows the last dot counts: 'a.b.PDF' gives 'pdf', while 'notes', 'notes.' and null
 * give ''.
 */
export const extensionOf = (filename: string | null | undefined): string =>
  /\.([^.]*)$/.exec(filename ?? '')?.[1].toLowerCase() ?? '';

export function fileKind(filename: string | null | undefined): FileKind {
  const extension = extensionOf(filename);
  // Compares whole words of the list, so 'xl' doesn't match 'xlsx'.
  const found = extension && kinds.find(([extensions]) => extensions.split(' ').includes(extension));
  return found ? { label: found[1], colour: found[2] } : { label: '', colour: '#7d8794' };
}

/** Documents that the AI can read. */
export const isReadable = (filename: string | null | undefined): boolean =>
  ['pdf', 'doc', 'docx'].includes(extensionOf(filename));

/**
 * Needs a character before the dot: '.mp3' is no audio here, though extensionOf gives 'mp3'.
 */
export const isAudio = (filename: string | null | undefined): boolean =>
  /.\.(?:mp3|wav|m4a|amr|wma)$/i.test(filename ?? '');

/** What the host can draw on. */
export const supportAnnotate = (mime: string, filename: string): boolean =>
  /^(?:application|corvanta)\/(?:x-)?pdf$/i.test(mime) || extensionOf(filename) === 'pdf';
