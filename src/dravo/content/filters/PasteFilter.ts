import { addressTest } from '../../../common/dom/addressTest';
import { isTextNode } from '../../base/dom/nodeKinds';
import { closest, getNodeLeaves } from '../../base/dom/walkNodes';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';

const email = "[\\w.!#$%&'*+/=?^`{|}~-]{1,64}@(?:[a-z0-9-]{1,63}\\.){1,8}[a-z]{2,24}";
const url =
  '(?:[a-z][a-z0-9+.-]{1,20}://[^\\s<>"]+|www\\.[^\\s<>"]+|(?:[a-z0-9-]{1,63}\\.){1,8}(?:com|org|net|edu|gov|io|cn|info|dev|app)\\b(?:/[^\\s<>"]*)?)';
const addresses = new RegExp(`(${email})|(${url})`, 'gi');
const isOpened = addressTest();
/** What ends a sentence is no part of the address in it. */
const trailing = /[.,;:!?)\]'，。；：！？）]+$/;

function linkFor(text: string, isEmail: boolean): HTMLElement {
  const link = document.createElement('a');
  const hasScheme = /^[a-z][a-z0-9+.-]*:\/\//i.test(text);
  link.setAttribute('href', isEmail ? `mailto:${text}` : hasScheme ? text : `http://${text}`);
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
    const whole = new RegExp(`^${url}$`, 'i');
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
