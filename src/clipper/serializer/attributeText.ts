import { linkAddress } from '../page/dom';
import { escapeXML } from '../utils/escaping';
import { lateSource, shownSource } from './lateSource';

export type Inline = (element: Element, address: string) => string;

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

/** The address of the picture that an element shows, or will show once it is seen. */
export function pictureAddress(element: Element, inline: Inline): string {
  const late = lateSource(element);
  if (late) return late;
  const shown = shownSource(element);
  return inline(element, runsScript(shown) ? '#' : shown);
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
    text = pictureAddress(element, inline);
  } else {
    text = value.replaceAll('\n', '');
    if (addressAttributes.has(kind) && runsScript(text)) text = '#';
  }
  return `${name}="${escapeXML(text)}"`;
}
