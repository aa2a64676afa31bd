import { flattenElement } from '../../base/dom/changeNodes';
import { closest, textsIn } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { PHONE_NUMBER } from '../../base/text/addressPatterns';

/** Text directly in these is no text to read, or a link already. */
const passedOver = 'a, head, style, title, link, meta, script, object, iframe';

/** Shows phone numbers as links to call; the stored note has their text alone. */
export class PhoneFilter extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.filters.PhoneFilter');
  }

  /** The number may have been changed since it became a link. */
  override handleClick({ target }: MouseEvent): void {
    const link = closest(target as Node, 'a.vq-phone');
    const number = link && new RegExp(PHONE_NUMBER, 'i').exec(link.textContent ?? '')?.[0];
    if (number) link.setAttribute('href', `tel:${number}`);
    else if (link) flattenElement(link);
  }

  private get isOn(): boolean {
    return Boolean(this.editor!.config.typebehind.phone);
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (!this.isOn) return;
    const pattern = new RegExp(`(^|\\s)(${PHONE_NUMBER})`, 'gi');
    for (const text of textsIn(content)) {
      const { parentElement } = text;
      if (!parentElement || parentElement.matches(passedOver) || closest(text, '.vq-code')) continue;
      // From the last on: the places of those before stay right.
      for (const { index, 1: blank, 2: number } of [...text.data.matchAll(pattern)].reverse()) {
        const link = document.createElement('a');
        link.href = `tel:${number}`;
        link.className = 'vq-phone';
        const found = text.splitText(index + blank.length);
        found.splitText(number.length);
        found.replaceWith(link);
        link.append(found);
      }
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    if (this.isOn) for (const link of copy.querySelectorAll('.vq-phone')) flattenElement(link);
  }
}
