import { sourceRuns } from '../../common/trust/addresses';
import { closest, computedStyleOf, getAttribute, textContent } from '../page/dom';
import { sumOf } from '../page/sumOf';
import type { Counters } from './Counters';
import { applyRules, type StyleMap } from './cascade';
import { counterText } from './counterText';
import { addressesIn, splitOutside, unescapeCss } from './cssText';
import { escapeAttr, escapeHTML } from './escape';
import type { MatchedRule, PseudoElement } from './RuleIndex';
import { settleAll } from './settle';
import { styleText } from './styleText';
import { isUnseen } from './unseen';

const inheritableCSSProperties = new Set(
  (
    'border-collapse border-spacing caption-side color cursor direction empty-cells font-family font-size font-style ' +
    'font-variant font-weight font letter-spacing line-height list-style-image list-style-position list-style-type ' +
    'list-style orphans quotes text-align text-indent text-transform visibility white-space widows word-spacing'
  ).split(' '),
);

const cssPropertyIsInheritable = (name: string): boolean => inheritableCSSProperties.has(name);

/** Said once more inside the element, it would scale the text twice. */
const isRelativeSize = (name: string, value: string) =>
  /^font(?:-size)?$/.test(name) && /\d(?:em|ex|ch|%)|larger|smaller/i.test(value);

const quotes = new Map([
  ['open-quote', '\u201c'],
  ['close-quote', '\u201d'],
]);

/** Signs of icon fonts, which don't come along with the clip. */
const iconSigns = /[\ue000-\uf8ff]/g;

function quotedText(value = ''): string | undefined {
  const text = /^"((?:[^"\\]|\\[\s\S])*)"|^'((?:[^'\\]|\\[\s\S])*)'/.exec(value);
  const written = text?.[1] ?? text?.[2];
  return written === undefined ? undefined : unescapeCss(written);
}

/** What one item of a `content` value says. Words of the style language say nothing. */
function textOf(item: string, element: Element, which: PseudoElement, counters: Counters): string {
  const [, call, inside] = /^(counters?|attr)\(([\s\S]*)\)$/.exec(item) ?? [];
  if (!call) return quotedText(item) ?? quotes.get(item) ?? '';
  const [name, second, third] = splitOutside(inside, ',').map(part => part.trim());
  if (call === 'attr') return getAttribute(element, name) ?? '';
  const nested = counters.valuesAt(element, which).get(name);
  const values = nested?.length ? nested : [0];
  if (call === 'counter') return counterText(values[values.length - 1], second);
  return values.map(value => counterText(value, third)).join(quotedText(second) ?? '');
}

/** Properties that make even an empty inline element visible. */
const boxProperty =
  /^(?:display|position|float|background|border|padding|margin|width|height|outline|box-shadow)/;

/** Whether the page parts the generated words from the element's own by style alone, as numbers of steps and badges. */
function needsBlank(words: string, element: Element, which: PseudoElement): boolean {
  const text = textContent(element) ?? '';
  const [first, second] = which === 'before' ? [words, text] : [text, words];
  if (!/[^\s\p{Ps}\p{Pi}]$/u.test(first) || !/^[^\s\p{Pe}\p{Pf}.,;:!?]/u.test(second)) return false;
  const style = computedStyleOf(element, which);
  if (style.display !== 'inline') return true;
  const lengths =
    which === 'before' ? [style.marginRight, style.paddingRight] : [style.marginLeft, style.paddingLeft];
  return sumOf(lengths, length => Number.parseFloat(length) || 0) >= 3;
}

/** The markup that the rules generate in front of the element's content, or behind it. */
export function generatedContent(
  element: Element,
  which: PseudoElement,
  matched: readonly MatchedRule[],
  inherited: StyleMap,
  counters: Counters,
): string | undefined {
  const rules = matched.filter(({ pseudo }) => pseudo === which);
  // In code these are the numbers of its lines, and no part of it. Drawings that have a name draw by letters of a font.
  if (rules.length === 0 || closest(element, 'pre, [role=img][aria-label]')) return;
  const map: StyleMap = new Map();
  for (const [name, { value, order }] of inherited)
    if (cssPropertyIsInheritable(name) && !isRelativeSize(name, value))
      map.set(name, { value: value.replace(/\s*!\s*important$/i, ''), order });
  applyRules(map, rules);
  if (map.size === 0) return;
  settleAll(map, element, which);
  if (isUnseen(map) || map.get('display')?.value === 'none') return;

  const content = map.get('content')?.value ?? 'none';
  map.delete('content');
  // Without content the page has no box here, whatever its rules say of it.
  if (/^(?:none|normal)$/i.test(content) && [...map.keys()].some(name => boxProperty.test(name)))
    map.set('display', { value: 'none' });

  let markup = '';
  let words = '';
  // Behind a slash stands what is read aloud in its place.
  for (const item of splitOutside(splitOutside(content, '/')[0], ' ')) {
    if (/^url\(/i.test(item)) {
      const [address] = addressesIn(item);
      if (!sourceRuns(address)) markup += `<img src='${escapeAttr(address)}'></img>`;
    } else if (/^(?:-webkit-)?image-set\(/i.test(item)) map.set('background', { value: item });
    else {
      const text = textOf(item, element, which, counters).replace(iconSigns, '');
      words += text;
      markup += escapeHTML(text);
    }
  }
  const span = `<span style="${styleText(map)}">${markup}</span>`;
  if (!needsBlank(words, element, which)) return span;
  return which === 'before' ? `${span} ` : ` ${span}`;
}
