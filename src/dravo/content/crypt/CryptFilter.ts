import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { allCrypt, createCryptoPlaceholder } from './crypto';

/** Shows encrypted sections as placeholders; only their cipher text is ever stored. */
export class CryptFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.CryptFilter');
  }

  private newId(): string {
    return `crypt-${this.editor!.context.crypt.incrementUniqueId()}`;
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (this.editor!.context.format !== format.VQML) return;
    for (const section of content.querySelectorAll('vq-crypt')) {
      const [length, cipher, hint] = ['length', 'cipher', 'hint'].map(
        name => section.getAttribute(name) ?? '',
      );
      const cipherText = section.textContent ?? '';
      section.replaceWith(createCryptoPlaceholder({ id: this.newId(), length, cipher, hint, cipherText }));
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { format: target } = this.editor!.context;
    for (const section of allCrypt(copy)) {
      if (target === format.CLIPBOARD) section.id = this.newId();
      if (target !== format.VQML) continue;
      const { cipher, length, hint, ciphertext } = section.dataset;
      const stored = copy.ownerDocument.createElement('vq-crypt');
      stored.setAttribute('cipher', cipher || 'AES');
      stored.setAttribute('length', length || '128');
      stored.setAttribute('hint', hint || '');
      stored.textContent = ciphertext ?? '';
      section.replaceWith(stored);
    }
  }
}
