import { setStyleProperty, styleValue } from '../../vqml/styles';

type Declarations = Record<string, string | number | null | undefined>;

/** A colour or a font's name from outside must not begin a declaration of its own. */
export const oneValue = (value: unknown): string => String(value).split(';', 1)[0];

/**
 * Puts declarations at the end of a style text, each in place of an earlier one; those without a value are
 * removed. An empty result is undefined, so that no attribute is written.
 */
export function withDeclarations(
  style: string | null | undefined,
  declarations: Declarations,
): string | undefined {
  let text = style ?? '';
  for (const name in declarations) {
    const given = declarations[name];
    const value = typeof given === 'string' ? oneValue(given) : given;
    if (text || (value !== null && value !== undefined)) text = setStyleProperty(text, name, value);
  }
  return text.trim() || undefined;
}

/** The element's own style declarations, each null when absent. */
export function inlineStyle<K extends keyof CSSStyleDeclaration & string>(
  element: HTMLElement,
  ...names: K[]
): Record<K, string | null> {
  const style = element.getAttribute('style');
  return Object.fromEntries(names.map(name => [name, styleValue(style, name)])) as Record<K, string | null>;
}
