import { bytesToBase64 } from '../../base/text/base64';

/** The text as URL-safe base64 of its UTF-8 bytes. */
export function toBase64Url(text: string): string {
  if (!text) return text;
  return bytesToBase64(new TextEncoder().encode(text))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '');
}
