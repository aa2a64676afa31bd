import { addressTest } from '../../../common/dom/addressTest';
import { isTextNode } from '../../base/dom/nodeKinds';
import { closest, getNodeLeaves } from '../../base/dom/walkNodes';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { SIMPLE_EMAIL, SIMPLE_URL, withScheme } from '../../base/text/addressPatterns';

const addresses = new RegExp(`(${SIMPLE_EMAIL})|(${SIMPLE_URL})`, 'gi');
const isOpened = addressTest();
/** What ends a sentence is no part of the address in it. */
const trailing = /[.,;:!?)\]'，。；：！？）]+$/;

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
    if (context.pastingInPartialTypebehind && whole.test(content.textContent?.trim() ?? '')) return;
    for (const leaf of getNodeLeaves(content).reverse())
      if (isTextNode(leaf) && !closest(leaf, '[href]')) this.linkAddresses(leaf);
  }

  private linkAddresses(text: Text): void {
    const parts: (string | Node)[] = [];
    let end = 0;
    for (const match of text.data.matchAll(addresses)) {
      if (!isOpened.test(match[0])) continue;
      const address = match[0].replace(trailing, '');
      parts.push(text.data.slice(end, match.index), linkFor(address, Boolean(match[1])));
      end = match.index + address.length;
    }
    if (end) text.replaceWith(...parts.filter(part => part !== ''), text.data.slice(end));
  }
}
