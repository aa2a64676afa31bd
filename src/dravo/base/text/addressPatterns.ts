/** Parts of patterns, for any letter case: an e-mail address, and a web address with or without its scheme. */
export const SIMPLE_EMAIL = "[\\w.!#$%&'*+/=?^`{|}~-]{1,64}@(?:[a-z0-9-]{1,63}\\.){1,8}[a-z]{2,24}";
export const SIMPLE_URL =
  '(?:[a-z][a-z0-9+.-]{1,20}://[^\\s<>"]+|www\\.[^\\s<>"]+|(?:[a-z0-9-]{1,63}\\.){1,8}(?:com|org|net|edu|gov|io|cn|info|dev|app)\\b(?:[:/?#][^\\s<>"]*)?)';

const digits = (from: number, to: number) => `(?:[ \\u00a0-][0-9]{${from},${to}})`;
const country = '(?:[+]|\\b)[0-9]{2,3}[ \\u00a0-]';

/** A phone number: with its area in brackets, in groups, or in one piece; dates and decimals are none. */
export const PHONE_NUMBER =
  '(?!\\d{1,2}[ -]\\d{1,2}[ -](?:\\d{2}|\\d{4}))(?!(?:\\d{2}|\\d{4})[ -]\\d{1,2}[ -]\\d{1,2})' +
  `(?:(?:${country})?\\([0-9 \\u00a0]+\\)[ \\u00a0-]?[0-9]{2,7}${digits(2, 7)}*` +
  `|(?:${country}|[+]|\\b)(?:[0-9](?:${digits(5, 7)}+|${digits(2, 7)}{2,})` +
  `|[0-9]{3,7}(?:${digits(3, 7)}+|${digits(2, 7)}{2,})|\\b[0-9]{7,15}(?!\\.\\d))\\b)`;

/** The address that a link to the text opens. */
export const withScheme = (text: string): string =>
  /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? text : `http://${text}`;
