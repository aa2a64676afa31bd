import { getAttribute, linkAddress } from '../page/dom';
import { escapeXML } from '../utils/escaping';
import { lateSource } from './lateSource';

type Inline = (element: Element, address: string) => string;

const webAddress = /^https?:\/\//i;
/** Links that lead out of the browser, and have no place on a site. */
const otherLink = /^(?:mailto|tel|sms):/i;
/** Control characters and white space don't keep an address from running as a script. */
const runsScript = (value: string) =>
  /^(?:javascript|vbscript|data:text\/html)/i.test(value.replace(/[\p{Cc}\s]+/gu, ''));

const addressAttributes = new Set(['cite', 'longdesc', 'usemap', 'background']);

function addressOfLink(element: Element): string {
  const { href } = element as Element & { href?: string | SVGAnimatedString };
  return linkAddress(element) || (typeof href === 'string' ? href : (href?.animVal ?? ''));
}

/** One admitted attribute: its name, an equals sign and its escaped value in double quotes. */
export function transformAttribute(element: Element, { name, value }: Attr, inline: Inline): string {
  let text = value;
  const kind = name.toLowerCase();
  if (kind === 'href') {
    text = addressOfLink(element);
    if (runsScript(text)) text = '#';
    else if (!webAddress.test(text) && !otherLink.test(text)) text = element.baseURI + text;
  } else if (kind === 'src') {
    const source = (element as HTMLImageElement).src;
    text = getAttribute(element, 'src')?.trim() && typeof source === 'string' ? source : '';
    text = lateSource(element) ?? inline(element, runsScript(text) ? '#' : text);
  } else {
    text = value.replaceAll('\n', '');
    if (addressAttributes.has(kind) && runsScript(text)) text = '#';
  }
  return `${name}="${escapeXML(text)}"`;
}
