/** Marks an image that has no source of its own; no server answers there. */
export const EMPTY_IMAGE_URL = 'http://corvanta-empty-image/';

/** Under these the host serves a resource's PDF and HTML content to the view. */
export const resourceLoaderPrefixes: readonly string[] = [
  'https://corvanta-pdf-resource',
  'https://corvanta-html-resource',
];

/** Whether an address can belong to one of the note's resources; others show plain images. */
export function isResourceUrl(url: string | null | undefined): boolean {
  if (url === EMPTY_IMAGE_URL) return false;
  if (!url) return true;
  if (url.startsWith('data:image/')) return false;
  return !url.startsWith('http') || resourceLoaderPrefixes.some(prefix => url.startsWith(prefix));
}
