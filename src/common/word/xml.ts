/*
 * Builds XML as strings. `xml` escapes attribute values itself but joins children as they are, so
 * plain text has to pass through `escapeXml` before it becomes a child.
 */
import { withoutInvalidXml } from '../text/withoutInvalidXml';

const entities: Record<string, string> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&apos;',
  '<': '&lt;',
  '>': '&gt;',
};

export const escapeXml = (text: unknown): string =>
  withoutInvalidXml(String(text ?? '')).replace(/[&"'<>]/g, character => entities[character]);

export type XmlAttributes = { readonly [name: string]: string | number | undefined };

/** An element with its attributes; what is in it is markup already. */
export function xml(name: string, attributes: XmlAttributes = {}, ...children: string[]): string {
  // Only undefined drops an attribute: a `val` of 0 is still written as `val="0"`.
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([attribute, value]) => ` ${attribute}="${escapeXml(value)}"`)
    .join('');
  const content = children.join('');
  return content ? `<${name}${written}>${content}</${name}>` : `<${name}${written}/>`;
}
