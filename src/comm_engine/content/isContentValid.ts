import { logError } from '../logger';

/** Besides links and pictures, these attributes can hold an address that runs. */
const activeAttributes = [
  'src',
  'data',
  'action',
  'formaction',
  'href',
  'xlink:href',
  'from',
  'to',
  'values',
];
const frames = ['iframe', 'frame', 'object', 'embed'];

/** Every element, those of templates too: a parser may put them into a shadow tree, where they live. */
function elementsOf(root: ParentNode): Element[] {
  return [...root.querySelectorAll('*')].flatMap(element =>
    element instanceof HTMLTemplateElement ? [element, ...elementsOf(element.content)] : [element],
  );
}

/** What in the HTML could run, or undefined. */
function findDanger(html: string): string | undefined {
  // Such a document runs no script and no handler, and loads nothing.
  const page = new DOMParser().parseFromString(html, 'text/html');
  const elements = elementsOf(page);
  const resolver = page.createElement('a');
  const address = (element: Element, attribute: string): string => {
    const written = element.getAttribute(attribute);
    if (!written || written === '#') return '';
    resolver.setAttribute('href', written);
    return resolver.href.toUpperCase().replace(/\s/, '');
  };

  if (elements.some(element => element.localName === 'script')) return 'script tag detected';
  if (elements.some(element => element.getAttributeNames().some(name => /^on/i.test(name))))
    return 'on* attribute detected';
  for (const element of elements) {
    const name = element.localName;
    if (name === 'img' && address(element, 'src').includes('JAVASCRIPT:'))
      return 'dangerous img tag detected';
    if (
      (name === 'a' || name === 'area') &&
      ['href', 'xlink:href'].some(attribute => /JAVASCRIPT:|DATA:TEXT/.test(address(element, attribute)))
    )
      return 'dangerous anchor tag detected';
    if (
      activeAttributes.some(attribute => address(element, attribute).includes('JAVASCRIPT:')) ||
      (frames.includes(name) && ['src', 'data'].some(source => address(element, source).startsWith('DATA:')))
    )
      return `dangerous ${name} tag detected`;
    const framed = element.getAttribute('srcdoc');
    if (framed && findDanger(framed)) return `dangerous ${name} tag detected`;
  }
  return undefined;
}

/** Whether a message's HTML may be shown: nothing in it may run. */
export function isContentValid(html: string): boolean {
  // Where scripts can run, the inside of `noscript` is text up to the first end tag, and what follows
  // is live. The same goes for `noframes`, everywhere.
  const readings = /noscript/i.test(html) ? [html, html.replace(/noscript/gi, 'noframes')] : [html];
  for (const reading of readings) {
    const danger = findDanger(reading);
    if (danger) {
      logError(danger);
      return false;
    }
  }
  return true;
}
