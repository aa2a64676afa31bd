/** Parts of patterns, for any letter case: an e-mail address, and a web address with or without its scheme. */
export const SIMPLE_EMAIL = "[\\w.!#$%&'*+/=?^`{|}~-]{1,64}@(?:[a-z0-9-]{1,63}\\.){1,8}[a-z]{2,24}";

/** Without those that mostly end the name of a file, such as "md", "py", "sh" and "zip". */
const endings = (
  'com org net edu gov mil int info biz name pro mobi asia dev app xyz top site online tech shop store blog ' +
  'cloud club wiki news page vip a[degilmorstuwxz] b[abdefghijmnorstwyz] c[adfghiklmnoruvwxyz] d[ejkmoz] ' +
  'e[cegrstu] f[ijkmor] g[adefghilmnpqrstuwy] h[kmnrtu] i[delmnoqrst] j[emop] k[eghimnprwyz] l[abcikrstuvy] ' +
  'm[aceghklmnopqrstuvwxyz] n[acefgilopruz] om p[aefghklmnrtw] qa r[eouw] s[abcdegiklmnorstvxyz] ' +
  't[cdfghjklmnortvwz] u[agksyz] v[aceginu] w[fs] y[et] z[amw]'
).replaceAll(' ', '|');

const rest = '[^\\s<>"，。；！？、（）]';
export const SIMPLE_URL =
  `(?:[a-z][a-z0-9+.-]{1,20}://${rest}+|www\\.${rest}+|` +
  `(?:[a-z0-9-]{1,63}\\.){1,8}(?:${endings})(?![\\w@-]|\\.[a-z0-9])(?:[:/?#]${rest}*)?)`;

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

const opening: Record<string, string> = { ')': '(', ']': '[' };

/** What ends a sentence is no part of the address in it; a bracket that the address opened is. */
export function withoutTrailing(found: string): string {
  let address = found;
  const count = (character: string) => address.split(character).length;
  const endsOutside = () => {
    const last = address.slice(-1);
    return last in opening ? count(last) > count(opening[last]) : /[.,;:!?'：]/.test(last);
  };
  while (endsOutside()) address = address.slice(0, -1);
  return address;
}
