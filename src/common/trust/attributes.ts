import { addressRuns, sourceRuns } from './addresses';

/** By `data-url` the editors know a file's own address, and the host opens it. */
const sources = new Set(['src', 'srcset', 'poster', 'background', 'data-url']);
const addresses = new Set('href xlink:href action formaction cite data longdesc usemap'.split(' '));

/** Whether the attribute holds an address that runs. Names are in lower case. */
export function attributeRuns(element: string, attribute: string, value: string): boolean {
  // A drawing names its pictures as others name links.
  if (sources.has(attribute) || (element === 'image' && addresses.has(attribute)))
    return (/^(?:embed|iframe|frame)$/.test(element) ? addressRuns : sourceRuns)(value);
  return addresses.has(attribute) && addressRuns(value);
}

/** No event handler, no address that runs, no name that markup can't hold. */
export function isSafeAttribute(tag: string, name: string, value: string): boolean {
  const [element, attribute] = [tag.toLowerCase(), name.toLowerCase()];
  if (!/^(?:xml:)?[a-z_][\w.-]*$/.test(attribute) || /^(?:on|xmlns$|srcdoc$)/.test(attribute)) return false;
  return !attributeRuns(element, attribute, value);
}
