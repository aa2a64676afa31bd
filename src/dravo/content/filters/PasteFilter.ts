/*
 * Walks the text leaves of pasted content and replaces the mail and web addresses in them with
 * links, leaving alone text inside anything that notLinked selects.
 */
import { addressRuns } from '../../../common/trust/addresses';
import { isTextNode } from '../../base/dom/nodeKinds';
import { closest, getNodeLeaves } from '../../base/dom/walkNodes';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { SIMPLE_EMAIL, SIMPLE_URL, withoutTrailing, withScheme } from '../../base/text/addressPatterns';

const notLinked = '[href], vq-crypt, .vq-crypt, [data-vq-codeblock], [style*="--vq-codeblock"]';
/**
 * The first group is filled only when the mail pattern matched, which is how linkAddresses tells
 * the two kinds apart.
 */
const addresses = new RegExp(`(${SIMPLE_EMAIL})|(${SIMPLE_URL})`, 'gi');
function linkFor(text: string, isEmail: boolean): HTMLElement {
  const link = document.createElement('a');
  link.setAttribute('href', isEmail ? `mailto:${text}` : withScheme(text));
  link.textContent = text;
  return link;
}

/** Addresses in pasted text become links. */
export class PasteFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.PasteFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { context } = this.editor!;
    if (context.format !== format.CLIPBOARD) return;
    const whole = new RegExp(`^${SIMPLE_URL}$`, 'i');
    // While a partial typebehind paste is under way, a paste that is nothing but one web address
    // stays plain text.
    if (context.pastingInPartialTypebehind && whole.test(content.textContent?.trim() ?? '')) return;
    for (const leaf of getNodeLeaves(content).reverse())
      if (isTextNode(leaf) && !closest(leaf, notLinked)) this.linkAddresses(leaf);
  }

  private linkAddresses(text: Text): void {
    const parts: (string | Node)[] = [];
    // Index behind the last linked address: one of 10 letters at index 4 moves it to 14.
    // Characters that withoutTrailing cut off lie behind it and stay text.
    let end = 0;
    for (const match of text.data.matchAll(addresses)) {
      const address = withoutTrailing(match[0]);
      // The end of a longer word is no address.
      const isPart = /[\w@]$|[\w/][./]$/.test(text.data.slice(Math.max(match.index - 2, 0), match.index));
      // A skipped match leaves the end where it was, so its text goes into the next plain part.
      // With a scheme, an address counts even right behind a word.
      if (addressRuns(address) || (isPart && !address.includes('://'))) continue;
      parts.push(text.data.slice(end, match.index), linkFor(address, Boolean(match[1])));
      end = match.index + address.length;
    }
    // Still 0 when nothing was linked, and then the node stays untouched.
    if (end) text.replaceWith(...parts.filter(part => part !== ''), text.data.slice(end));
  }
}
