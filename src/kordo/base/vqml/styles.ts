import { escapeRegExp } from '../text/escapeRegExp';

/** One declaration of a style text, and where it stands there: from after the previous ";" to after its own. */
interface Declaration {
  name: string;
  value: string;
  start: number;
  end: number;
}

const kebabCase = (name: string) => name.replace(/[A-Z]/g, capital => `-${capital.toLowerCase()}`);

/** Custom properties are case-sensitive, so their names stay as they are. */
const propertyName = (name: string) => (name.startsWith('--') ? name : kebabCase(name));

const looksLikeDeclaration = /;\s*(?:$|;|[\w-]+\s*:)/g;

/**
 * Where the value that starts at `from` ends. A ";" inside quotes or brackets is part of it. Stored
 * names may hold a lone quote or bracket, or a ";" of their own: then the next ";" that a declaration
 * follows is the end.
 */
function valueEnd(text: string, from: number, freeText: boolean): number {
  let depth = 0;
  let quote = 0;
  for (let i = from; i < text.length; i++) {
    const char = text.charCodeAt(i);
    if (char === 92) i++;
    else if (quote) {
      if (char === quote) quote = 0;
    } else if (char === 59) {
      if (depth === 0) return freeText ? nextDeclaration(text, i) : i;
    } else if (char === 34 || char === 39) {
      // An apostrophe inside a word opens nothing.
      if (i === from || !/[\p{L}\p{N}]/u.test(text[i - 1])) quote = char;
    } else if (char === 40 || char === 91 || char === 123) depth++;
    else if ((char === 41 || char === 93 || char === 125) && depth > 0) depth--;
  }
  return quote || depth ? nextDeclaration(text, from) : text.length;
}

function nextDeclaration(text: string, from: number): number {
  looksLikeDeclaration.lastIndex = from;
  return looksLikeDeclaration.exec(text)?.index ?? text.length;
}

/** The declarations of a style text in order, custom properties as they were written. */
export function styleDeclarations(styleText: string): Declaration[] {
  const found: Declaration[] = [];
  const start = /\s*([\w-]+)\s*:|[^;]*/y;
  let at = 0;
  while (at < styleText.length) {
    start.lastIndex = at;
    const match = start.exec(styleText)!;
    const name = match[1];
    let end = name
      ? valueEnd(styleText, start.lastIndex, name.startsWith('--') || name.startsWith('-vq-'))
      : start.lastIndex;
    const value = styleText.slice(start.lastIndex, end);
    while (styleText[end] === ';') end++;
    if (name) found.push({ name, value, start: at, end });
    at = end;
  }
  return found;
}

const isProperty = (name: string) => {
  const wanted = name.toLowerCase();
  return (declaration: Declaration) => declaration.name.toLowerCase() === wanted;
};

/** The value of the first declaration of a property, without "!important". */
export function getStyleProperty(styleText: string | null | undefined, name: string): string | null {
  if (!styleText) return null;
  const property = propertyName(name);
  if (!styleText.toLowerCase().includes(property.toLowerCase())) return null;
  const declaration = styleDeclarations(styleText).find(isProperty(property));
  return declaration ? declaration.value.replace(/\s+!important\s*$/i, '').trim() : null;
}

function withoutProperty(styleText: string, property: string): string {
  if (!styleText.toLowerCase().includes(property.toLowerCase())) return styleText;
  let rest = '';
  let at = 0;
  for (const { start, end } of styleDeclarations(styleText).filter(isProperty(property))) {
    rest += styleText.slice(at, start);
    at = end;
  }
  return rest + styleText.slice(at);
}

/** Puts the property last, in place of any earlier declaration; without a value it is only removed. */
export function setStyleProperty(
  styleText: string | null | undefined,
  name: string,
  value: string | number | null | undefined,
  rawName = false,
): string {
  const property = rawName ? name : propertyName(name);
  const rest = withoutProperty(styleText ?? '', property);
  if (value === null || value === undefined) return rest;
  const before = rest.trim();
  return `${before}${before && !before.endsWith(';') ? ';' : ''}${property}:${value};`;
}

export function removeStyleProperty(styleText: string | null | undefined, name: string): string {
  return styleText ? withoutProperty(styleText, propertyName(name)).trim() : '';
}

export function parseStyleText(styleText: string | null | undefined): Record<string, string> {
  const result: Record<string, string> = {};
  if (styleText) for (const { name, value } of styleDeclarations(styleText)) result[name] = value.trim();
  return result;
}

export function styleObjectToText(style: Record<string, string | number | null | undefined>): string {
  return Object.entries(style)
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([name, value]) => `${propertyName(name)}: ${value}`)
    .join('; ');
}

let scratch: HTMLElement | undefined;

/** The browser's reading of a style text, valid until the next call. */
export function styleDeclarationOf(styleText: string | null | undefined): CSSStyleDeclaration {
  scratch ??= document.implementation.createHTMLDocument('').createElement('div');
  scratch.style.cssText = styleText ?? '';
  return scratch.style;
}

const readings = new Map<string, Map<string, string | null>>();

/**
 * The value of a property in a style text, as the browser understands it; colours, alone or in a border,
 * as they were written, so that a note is saved as it was. Notes repeat few styles: each is read once.
 */
export function styleValue(styleText: string | null | undefined, name: string): string | null {
  if (!styleText) return null;
  let known = readings.get(styleText);
  if (!known) {
    if (readings.size > 1000) readings.clear();
    known = new Map();
    readings.set(styleText, known);
  }
  let value = known.get(name);
  if (value === undefined) {
    const property = propertyName(name);
    value = styleDeclarationOf(styleText).getPropertyValue(property) || null;
    if (value && /color|border/.test(property)) {
      const written = styleDeclarations(styleText).filter(isProperty(property)).pop();
      if (written) value = written.value.replace(/\s*!important\s*$/i, '').trim();
    }
    known.set(name, value);
  }
  return value;
}

export function parseLengthWithUnit(
  value: string | number,
  defaultUnit?: string,
): { value: number; unit: string } {
  const text = String(value);
  return { value: Number.parseFloat(text), unit: text.replace(/^[\d.+\-\s]*/, '') || defaultUnit || '' };
}

export function withUnit<T>(value: T, unit: string): T | string | null {
  if (value === null || value === undefined) return null;
  if (typeof value === 'number') return `${value}${unit}`;
  if (typeof value === 'string') return value.includes(unit) ? value : `${value}${unit}`;
  return value;
}

export function computedStyleValue(element: Element, property: string): string {
  return getComputedStyle(element).getPropertyValue(propertyName(property)) || '';
}

/** Finds a declaration in a style text or, when `quoted`, in markup that holds one. */
export function stylePropertyRegExp(name: string, value?: string | null, quoted = false): RegExp {
  const before = quoted ? `(^|;|["'])` : '(^|;)';
  const wanted = value ? escapeRegExp(value) : '[^]*?';
  return new RegExp(
    `${before}\\s*${escapeRegExp(propertyName(name))}\\s*:\\s*(${wanted})(\\s+!important)?(?:$|;+)`,
    'i',
  );
}
