import type { AttrSpec, Attrs } from '../schema/specTypes';
import { styleDeclarations } from './styles';

/** An optional attribute of an element that is kept as it is. */
export const nullAttrSpec: AttrSpec = { default: null };

/** The listed attributes of an element; a missing one is null, an empty one left out. */
export function readElementAttributes(element: Element, names: readonly string[]): Attrs {
  const result: Attrs = {};
  for (const name of names) {
    const value = element.getAttribute(name);
    if (value !== '') result[name] = value;
  }
  return result;
}

const namesCodeBlock = /--vq-codeblock:\s*\w+[/]?\w*-?\w+\s*;/;

/** The attributes to write on an element, without those that have no value. */
export function writeElementAttributes(
  attrs: Attrs,
  names: readonly string[] = Object.keys(attrs),
): Record<string, string> {
  const result: Record<string, string> = {};
  for (const name of names) {
    const value = attrs[name];
    if (value === null || value === undefined || value === '') continue;
    result[name] = name === 'style' ? writtenStyle(String(value)) : value;
    if (!result[name]) delete result[name];
  }
  return result;
}

function writtenStyle(style: string): string {
  if (!style.includes('-vq-')) return style;
  const current = style.replace(/(^|;)(\s*)-vq-/g, '$1$2--vq-');
  if (!namesCodeBlock.test(current)) return current;
  // The look of a code block, written for other readers, is no formatting of its text.
  return styleDeclarations(current)
    .filter(({ name }) => name.startsWith('--vq-'))
    .map(({ name, value }) => `${name}:${value.trim()};`)
    .join('');
}
