import { decodeBase64Text, encodeBase64Text } from './base64';

/** Blocks never hold the TeX text itself. */
export const encodeLatex = (tex: string | null | undefined): string => encodeBase64Text(tex ?? '');

/** A note from elsewhere can hold anything in place of a formula: then there is none. */
export function decodeLatex(stored: string | null | undefined): string {
  try {
    return decodeBase64Text(stored ?? '');
  } catch {
    return '';
  }
}
