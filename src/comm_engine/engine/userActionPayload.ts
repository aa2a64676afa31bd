import { fromBase64 } from 'lib0/buffer';
import { parseJson } from '../../common/text/parseJson';

/** What a link in a message asks for: an event to record, the message's dismissal, or both. */
export interface UserActionPayload {
  e?: unknown;
  d?: unknown;
}

/**
 * Reads the base64 text of a link's JSON object. Scripts that encode character by character leave one
 * byte for each letter up to "ÿ"; everything else writes UTF-8.
 */
export function readUserActionPayload(payload: string): UserActionPayload {
  // The text comes from an address, where a "+" can be read as a space.
  const bytes = fromBase64(payload.replaceAll(' ', '+'));
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    text = Array.from(bytes, byte => String.fromCharCode(byte)).join('');
  }
  const value = parseJson(text);
  if (typeof value !== 'object' || value === null || Array.isArray(value))
    throw new TypeError('A user action is a JSON object');
  return value;
}
