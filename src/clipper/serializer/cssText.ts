import { unescapeXML } from '../utils/escaping';

/** Lower-case property names and their values, in the order of their first declaration. */
export type DeclarationMap = Map<string, string>;

/** What a text of the style language says, whose signs may be escaped. */
export const unescapeCss = (text: string): string =>
  text.replace(/\\(?:([0-9a-f]{1,6})\s?|([\s\S]))/gi, (_, code, mark) =>
    code ? String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff)) : mark === '\n' ? '' : mark,
  );

/** Where the mark next stands unescaped, or -1. */
function indexOfMark(text: string, mark: string, from: number): number {
  for (let at = text.indexOf(mark, from); at >= 0; at = text.indexOf(mark, at + 1)) {
    let slashes = 0;
    while (text[at - 1 - slashes] === '\\') slashes++;
    if (slashes % 2 === 0) return at;
  }
  return -1;
}

/** Replaces every address inside `url(…)`, quoted or not, by what `convert` writes for it. */
export function replaceUrls(text: string, convert: (address: string) => string): string {
  const opening = /url\(\s*(["']?)/gi;
  let result = '';
  let copied = 0;
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const start = opening.lastIndex;
    const end = indexOfMark(text, found[1] || ')', start);
    const close = end < 0 ? -1 : text.indexOf(')', end);
    if (close < 0) break;
    result += text.slice(copied, found.index) + convert(unescapeCss(text.slice(start, end).trim()));
    copied = opening.lastIndex = close + 1;
  }
  return result + text.slice(copied);
}

export function addressesIn(text: string): string[] {
  const addresses: string[] = [];
  replaceUrls(text, address => {
    addresses.push(address);
    return '';
  });
  return addresses;
}

function writeUrl(address: string): string {
  return /[\s'"()\\]/.test(address)
    ? `url('${address.replace(/['\\]/g, '\\$&').replace(/[\n\r\f]/g, '')}')`
    : `url(${address})`;
}

/** Each address plain, whether it was escaped or not: the attribute that holds the style escapes it once. */
function repairAddress(address: string): string {
  const plain = unescapeXML(address);
  // A data address that was taken for a relative one has a folder in front.
  const data = plain.slice(Math.max(0, plain.search(/data:/i)));
  if (/^data:[^;,]+;[^,]+,./i.test(data)) return writeUrl(data);
  return writeUrl(plain.startsWith('//') ? `http:${plain}` : plain);
}

/** Splits at each `mark` outside quotes, escapes and brackets, or `inBrackets` too. */
export function splitOutside(text: string, mark: string, inBrackets = false): string[] {
  const pieces: string[] = [];
  let start = 0;
  let depth = 0;
  let quote = '';
  for (let i = 0; i < text.length; i++) {
    const character = text[i];
    if (character === '\\') i++;
    else if (quote) {
      if (character === quote) quote = '';
    } else if (character === '"' || character === "'") quote = character;
    else if (character === '(' || character === '[') depth++;
    else if (character === ')' || character === ']') depth = Math.max(0, depth - 1);
    else if (character === mark && (inBrackets || depth === 0)) {
      pieces.push(text.slice(start, i));
      start = i + 1;
    }
  }
  pieces.push(text.slice(start));
  return pieces;
}

/** Old engines write `background: 0` as its longhands; this takes it back. */
function rebackgroudifyCss(map: DeclarationMap): DeclarationMap {
  const expanded =
    map.get('background-position') === '0px 50%' && map.get('background-repeat') === 'initial initial';
  if (expanded) {
    for (const name of [...map.keys()]) if (name.includes('background')) map.delete(name);
    map.set('background', '0');
  }
  return map;
}

export function parseCssText(text: string): DeclarationMap {
  const map: DeclarationMap = new Map();
  for (const piece of splitOutside(text, ';')) {
    const colon = piece.indexOf(':');
    if (colon < 0) continue;
    const name = piece.slice(0, colon).trim().toLowerCase();
    const value = piece.slice(colon + 1).trim();
    if (name && value) map.set(name, replaceUrls(value, repairAddress));
  }
  return rebackgroudifyCss(map);
}

/** Where relative addresses begin. What follows the path may hold slashes, too. */
export const directoryOf = (address: string): string => address.split(/[?#]/, 1)[0].replace(/[^/]*$/, '');

/** The address made absolute against a base address, as `url('…')`. */
export function reconstituteUrl(base: string, written: string): string {
  let address = written.trim();
  if (address.startsWith('//')) {
    address = base.slice(0, base.indexOf('//')) + address;
  } else if (address.startsWith('/')) {
    address = (/^[^/]*\/\/[^/]*/.exec(base)?.[0] ?? '') + address;
  } else if (!/^(?:http|data:|blob:|#)/i.test(address)) {
    address = directoryOf(base) + address;
  }
  return `url('${address.replaceAll("'", '%27').replaceAll('\\', '%5C')}')`;
}

const savedCssObj = new WeakMap<CSSStyleDeclaration, DeclarationMap>();

/** The rule's declarations, its addresses made absolute; parsed once, and a copy for every use. */
export function objectifyCssRule(rule: Pick<CSSStyleRule, 'style' | 'parentStyleSheet'>): DeclarationMap {
  const { cssText } = rule.style;
  if (!cssText) return new Map();
  let parsed = savedCssObj.get(rule.style);
  if (!parsed) {
    const sheet = rule.parentStyleSheet;
    const base = sheet?.href ?? (sheet?.ownerNode ?? document).baseURI;
    parsed = parseCssText(replaceUrls(cssText, address => reconstituteUrl(base, address)));
    savedCssObj.set(rule.style, parsed);
  }
  return new Map(parsed);
}
