import { escapeXML } from '../utils/escaping';

const forbiddenInXml = /[^\t\n\r -\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

/** The clip is read as XML, which refuses a whole document for one control character or half a pair. */
export const escapeHTML = (text: string): string =>
  escapeXML(text.replace(forbiddenInXml, character => (character === '\f' ? ' ' : '')));

export const escapeAttr = (value: string | null | undefined): string => escapeHTML(value ?? '');
