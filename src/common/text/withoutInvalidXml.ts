/** Pairs match too, and stay. Safari's engine misses a half before U+FFFD where a pattern reads whole characters. */
const pairOrInvalid = /[\ud800-\udbff][\udc00-\udfff]|[^\t\n\r -\ud7ff\ue000-\ufffd]/g;

/** The text without what no XML document can hold: control characters, and halves of pairs. */
export const withoutInvalidXml = (text: string): string =>
  text.replace(pairOrInvalid, found => (found.length > 1 ? found : ''));
