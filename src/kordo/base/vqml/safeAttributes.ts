import { addressRuns } from '../../../common/trust/addresses';

/** What runs, loads or restyles, and holds no text of a document. */
export const activeElements =
  'script, style, iframe, object, applet, frame, frameset, base, link, meta, title, template, noscript';

const addresses = new Set(
  'href src action formaction background poster cite data longdesc usemap srcset'.split(' '),
);

/** No event handler, no address that runs, no name that markup can't hold. */
export function isSafeAttribute(element: Element, name: string, value: string): boolean {
  if (!/^[a-z_][\w.-]*$/i.test(name) && name !== 'xml:lang') return false;
  if (/^(?:on|xmlns$|srcdoc$)/i.test(name)) return false;
  if (!addresses.has(name.toLowerCase()) || !addressRuns(value)) return true;
  return (
    /^\s*data:(?:image|audio|video)\//i.test(value) &&
    !['A', 'AREA', 'EMBED', 'FORM'].includes(element.nodeName)
  );
}
