import DOMPurify from 'dompurify';
import { addressRuns, parseAddress, sourceRuns } from '../../common/trust/addresses';
import { logError } from '../environment/logger';

/** A message is a whole page: it may have these besides what the library allows in a text. */
const pageTags = new Set([
  'base',
  'link',
  'meta',
  'noscript',
  'noframes',
  'iframe',
  'use',
  'animate',
  'set',
  'foreignobject',
  'semantics',
  'annotation',
]);
const addressAttributes = ['href', 'xlink:href', 'src', 'action', 'formaction'];

/** Of several dangers in one message, the log names the first of these. */
const firstTold = [
  'script tag detected',
  'on* attribute detected',
  'dangerous img tag detected',
  'dangerous anchor tag detected',
];

function dangerOf({ localName }: Element): string {
  if (localName === 'script') return 'script tag detected';
  return `dangerous ${localName === 'a' || localName === 'area' ? 'anchor' : localName} tag detected`;
}

/** The browser knows its handlers; `once` is none. Of those that only bodies and other elements have, the name tells. */
const isHandler = (element: Element, name: string) =>
  /^on/i.test(name) &&
  (name.toLowerCase() in element || name.toLowerCase() in window || /^on(?:begin|end|repeat)$/i.test(name));

function isRefused(tag: string, { name, value }: Attr): boolean {
  if (name === 'srcdoc') return true;
  // What moves in a drawing may not lead a link elsewhere.
  if (/^attributename$/i.test(name)) return /href|^on/i.test(value);
  if (name === 'http-equiv') return /refresh/i.test(value);
  if (!addressAttributes.includes(name)) return false;
  if (/javascript:/i.test(value.replace(/\s/, ''))) return true;
  // A picture or a style sheet may be written into its address; what is opened or framed may not.
  if (tag === 'link') return false;
  if (tag === 'image' || (name === 'src' && tag !== 'iframe')) return sourceRuns(value);
  return addressRuns(value) || parseAddress(value)?.protocol === 'data:' || /data:text/i.test(value);
}

/** Makes the reader that tells what in some HTML could run. It reads into a document that runs and loads nothing. */
function createReader(): (html: string) => string[] {
  const dangers: string[] = [];
  const purify = DOMPurify(window);
  purify.setConfig({
    WHOLE_DOCUMENT: true,
    // Word processors leave elements like `o:p`, which do nothing.
    ADD_TAGS: tag => pageTags.has(tag) || /^\w+:\w+$/.test(tag),
    HTML_INTEGRATION_POINTS: { foreignobject: true, 'annotation-xml': true },
    CUSTOM_ELEMENT_HANDLING: { tagNameCheck: () => true },
    // That guards markup which is written out and read again; a message is shown as it came, or not at all.
    SAFE_FOR_XML: false,
  });
  purify.addHook('uponSanitizeElement', node => {
    if (!(node instanceof Element)) return;
    for (const attribute of node.attributes) {
      if (isHandler(node, attribute.name)) dangers.push('on* attribute detected');
      else if (isRefused(node.localName, attribute)) dangers.push(dangerOf(node));
    }
  });
  return html => {
    purify.sanitize(html);
    // Taken out of the library's list, so that nothing holds on to the document.
    for (const removed of purify.removed.splice(0))
      if ('element' in removed && removed.element instanceof Element) dangers.push(dangerOf(removed.element));
    return dangers.splice(0);
  };
}

const dangersIn = createReader();

/** Whether a message's HTML may be shown: nothing in it may run. */
export function isContentValid(html: string): boolean {
  // Where scripts can run, the inside of `noscript` is text up to the first end tag, and what follows
  // is live. The same goes for `noframes`, everywhere.
  const readings = /noscript/i.test(html) ? [html, html.replace(/noscript/gi, 'noframes')] : [html];
  const dangers = readings.flatMap(dangersIn);
  if (dangers.length > 0) logError(firstTold.find(danger => dangers.includes(danger)) ?? dangers[0]);
  return dangers.length === 0;
}
