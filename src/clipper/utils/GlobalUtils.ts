import { buildGoogleRegEx, componentizeUrl, getNoteURI, getQueryParams } from './addresses';
import { escapeXML, removeControlCharacters, removePunctuation, unescapeXML } from './escaping';
import { localize } from './localize';
import { setupCache } from './recordCache';
import { generateSystemInfo, parseOperatingSystem } from './systemInfo';
import { createTitleAndLinkPortionOfUrlClipContent } from './urlClipBlock';

/** The clipper's small library, one global that its scripts and the host share. */
export const GlobalUtils = Object.preventExtensions({
  NOTEBOOK_TYPE_PERSONAL: 1,
  NOTEBOOK_TYPE_LINKED: 2,
  NOTEBOOK_TYPE_BUSINESS: 3,
  componentizeUrl,
  getQueryParams,
  escapeXML,
  unescapeXML,
  getNoteURI,
  buildGoogleRegEx,
  removePunctuation,
  removeControlCharacters,
  localize,
  createTitleAndLinkPortionOfUrlClipContent,
  parseOperatingSystem,
  generateSystemInfo,
  setupCache,
});
