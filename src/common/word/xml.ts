const entities: Record<string, string> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&apos;',
  '<': '&lt;',
  '>': '&gt;',
};

/** What no XML document can hold: control characters, and halves of others. */
const impossible =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for.
  /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff\ud800-\udfff]/gu;

export const escapeXml = (text: unknown): string =>
  String(text ?? '')
    .replace(impossible, '')
    .replace(/[&"'<>]/g, character => entities[character]);

export type XmlAttributes = { readonly [name: string]: string | number | undefined };

/** An element with its attributes; what is in it is markup already. */
export function xml(name: string, attributes: XmlAttributes = {}, ...children: string[]): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([attribute, value]) => ` ${attribute}="${escapeXml(value)}"`)
    .join('');
  const content = children.join('');
  return content ? `<${name}${written}>${content}</${name}>` : `<${name}${written}/>`;
}
