import { withoutInvalidXml } from '../../common/text/withoutInvalidXml';
import { escapeXML } from '../utils/escaping';

/** The clip is read as XML, which refuses a whole document for one control character or half a pair. */
export const escapeHTML = (text: string): string => escapeXML(withoutInvalidXml(text.replace(/\f/g, ' ')));

export const escapeAttr = (value: string | null | undefined): string => escapeHTML(value ?? '');
