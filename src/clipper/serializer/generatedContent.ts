import { getAttribute } from '../page/dom';
import { escapeXML } from '../utils/escaping';
import type { DeclarationMap } from './cssText';
import { objectifyCssRule, replaceUrls } from './cssText';
import type { MatchedRule, PseudoElement } from './RuleIndex';
import { settle } from './settle';

export type Counters = Map<string, number>;

const isNumber = (text: string | undefined): text is string => text !== undefined && /^\d+$/.test(text);

function eachCounter(value: string | undefined, act: (name: string, number?: number) => void): void {
  const parts =
    value
      ?.replace(/\s*!important$/i, '')
      .trim()
      .split(/\s+/) ?? [];
  for (let i = 0; i < parts.length; i++) {
    const number = parts[i + 1];
    if (!parts[i] || parts[i] === 'none') continue;
    if (isNumber(number)) act(parts[i++], Number(number));
    else act(parts[i]);
  }
}

/** Applies the counter properties of a rule: resets first, then increments. */
export function updateCounters(counters: Counters, declarations: DeclarationMap): void {
  eachCounter(declarations.get('counter-reset'), (name, number = 0) => counters.set(name, number));
  eachCounter(declarations.get('counter-increment'), (name, number = 1) =>
    counters.set(name, (counters.get(name) ?? 0) + number),
  );
}

const inheritableCSSProperties = new Set(
  (
    'border-collapse border-spacing caption-side color cursor direction empty-cells font-family font-size font-style ' +
    'font-variant font-weight font letter-spacing line-height list-style-image list-style-position list-style-type ' +
    'list-style orphans quotes text-align text-indent text-transform visibility white-space widows word-spacing'
  ).split(' '),
);

const cssPropertyIsInheritable = (name: string): boolean => inheritableCSSProperties.has(name);

const quotes: Record<string, string | undefined> = { 'open-quote': '\u201c', 'close-quote': '\u201d' };

/** Signs of icon fonts, which don't come along with the clip. */
const iconSigns = /[\ue000-\uf8ff]/g;

function quotedText(value: string): string | undefined {
  const text = /^"((?:[^"\\]|\\[\s\S])*)"|^'((?:[^'\\]|\\[\s\S])*)'/.exec(value);
  return (text?.[1] ?? text?.[2])?.replace(/\\([0-9a-f]{1,6})\s?|\\([\s\S])/gi, (_, code, mark) =>
    code ? String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff)) : mark === '\n' ? '' : mark,
  );
}

/** The markup of a `content` value, and what it adds to the style. */
function contentOf(element: Element, written: string, counters: Counters): { markup: string; style: string } {
  const value = written.replace(/\s*!important$/i, '').trim();
  const text = (content: string) => ({ markup: escapeXML(content.replace(iconSigns, '')), style: '' });
  const quoted = quotedText(value);
  if (quoted !== undefined) return text(quoted);
  if (/^url\(/i.test(value)) {
    let address = '';
    replaceUrls(value, found => {
      address ||= found;
      return '';
    });
    return { markup: `<img src='${escapeXML(address)}'></img>`, style: '' };
  }
  const call = /^(counters?|attr)\(([^,)]*)/i.exec(value);
  if (call) {
    const name = call[2].trim();
    if (call[1].toLowerCase() === 'attr') return text(getAttribute(element, name) ?? '');
    return text(String(counters.get(name) ?? 0));
  }
  if (/^-webkit-image-set\(.+\)/i.test(value)) return { markup: '', style: `background:${value};` };
  // What is left are words of the style language, not of the page.
  return text(quotes[value.toLowerCase()] ?? '');
}

/** Properties that make even an empty inline element visible. */
const boxProperty =
  /^(?:display|position|float|background|border|padding|margin|width|height|outline|box-shadow)/;

/** The markup that the rules generate in front of the element's content, or behind it. */
export function generatedContent(
  element: Element,
  which: PseudoElement,
  rules: readonly MatchedRule[],
  own: ReadonlyMap<string, { value: string }>,
  counters: Counters,
): string | undefined {
  const map: DeclarationMap = new Map();
  for (const { rule, pseudo } of rules) {
    if (pseudo !== which) continue;
    for (const [name, { value }] of own) if (cssPropertyIsInheritable(name)) map.set(name, value);
    for (const [name, value] of objectifyCssRule(rule)) map.set(name, value);
  }
  if (map.size === 0) return;

  updateCounters(counters, map);
  let style = '';
  let markup = '';
  for (const [name, value] of map) {
    if (name === 'content') {
      const content = contentOf(element, value, counters);
      markup = content.markup;
      style += content.style;
    } else if (name !== 'counter-reset' && name !== 'counter-increment') {
      style += `${name}:${settle(element, value)};`;
    }
  }
  const content = map.get('content') ?? 'none';
  if (/^(?:none|normal)\b/i.test(content) && [...map.keys()].some(name => boxProperty.test(name))) {
    // Without content the page has no box here, whatever its rules say of it.
    style += 'display:none;';
  }
  return `<span style="${escapeXML(style)}">${markup}</span>`;
}
