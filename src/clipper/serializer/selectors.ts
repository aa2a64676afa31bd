import { splitOutside, unescapeCss } from './cssText';

/** The selectors of a list; commas inside brackets and quotes belong to one selector. */
export const splitSelectorList = (text: string): string[] => splitOutside(text, ',').map(part => part.trim());

const idWeight = 65536;
const classWeight = 256;

const identifier = '(?:[-\\w\\u0080-\\uffff]|\\\\.)+';
const token = new RegExp(
  [
    '\\[(?:"(?:[^"\\\\]|\\\\.)*"|\'(?:[^\'\\\\]|\\\\.)*\'|[^\\]"\'])*\\]',
    `#${identifier}`,
    `\\.${identifier}`,
    `::?${identifier}\\(?`,
    identifier,
    '[\\s\\S]',
  ].join('|'),
  'g',
);

/** The text up to the bracket that closes the one before `from`. */
function argument(text: string, from: number): string {
  let depth = 1;
  for (let i = from; i < text.length; i++) {
    if (text[i] === '\\') i++;
    else if (text[i] === '(') depth++;
    else if (text[i] === ')' && --depth === 0) return text.slice(from, i);
  }
  return text.slice(from);
}

const oldPseudoElements = new Set([':before', ':after', ':first-line', ':first-letter']);

/** What one pseudo-class or pseudo-element adds; some take the weight of the selectors they hold. */
function pseudoWeight(name: string, inner: () => string): number {
  if (name.startsWith('::') || oldPseudoElements.has(name)) return 1;
  if (name === ':where(') return 0;
  const heaviest = () => Math.max(...splitSelectorList(inner()).map(getSelectorSpecificity));
  if (name === ':is(' || name === ':not(' || name === ':has(' || name === ':-webkit-any(') return heaviest();
  return classWeight;
}

/** Ids, then classes with attributes and pseudo-classes, then types with pseudo-elements, in one number. */
export function getSelectorSpecificity(selector: string): number {
  let score = 0;
  token.lastIndex = 0;
  let at = 0;
  while (at < selector.length) {
    token.lastIndex = at;
    const [part] = token.exec(selector) as RegExpExecArray;
    at += part.length;
    const first = part[0];
    if (first === '#' && part.length > 1) score += idWeight;
    else if ((first === '.' && part.length > 1) || first === '[') score += classWeight;
    else if (first === ':' && part.length > 1) {
      const name = part.toLowerCase();
      const start = at;
      if (name.endsWith('(')) at += argument(selector, start).length + 1;
      score += pseudoWeight(name, () => argument(selector, start));
    } else if (/[-\w\u0080-\uffff\\]/.test(first)) score += 1;
  }
  return score;
}

export interface SelectorNames {
  /**
   * One name that every element the selector matches must have: "#id", ".class" or "tag" of its last compound;
   * empty when there is none to go by.
   */
  key: string;
  /** The classes that the page must have somewhere for the selector to match at all. */
  classes: string[];
}

/** The names to look a selector up by, in lower case. */
export function namesIn(selector: string): SelectorNames {
  // An escape by number ends with a blank of its own.
  if (/\\[\da-f\s]|\|/i.test(selector)) return { key: '', classes: [] };
  const classes: string[] = [];
  let key = '';
  let at = 0;
  while (at < selector.length) {
    token.lastIndex = at;
    const [part] = token.exec(selector) as RegExpExecArray;
    at += part.length;
    if (part.startsWith(':') && part.endsWith('(')) at += argument(selector, at).length + 1;
    const first = part[0];
    const name = unescapeCss(part).toLowerCase();
    if (/[\s>+~]/.test(first)) key = '';
    else if (part.length > 1 && first === '#') key = name;
    else if (part.length > 1 && first === '.') {
      key = key.startsWith('#') ? key : name;
      classes.push(name.slice(1));
    } else if (/[-\w\\\u0080-\uffff]/.test(first)) key = key || name;
  }
  return { key, classes };
}
