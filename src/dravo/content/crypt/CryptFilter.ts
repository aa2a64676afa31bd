/*
 * Carries encrypted sections between their stored vq-crypt elements, the HTML of other programs
 * and the images that stand for them in the page. On the way in, prepareContentsHtml works on the
 * markup as a string and prepareContentsDom on a fragment; on the way out, cleanContentsDom works
 * on a copy. Which steps run depends on the format in the editor's context. The client objects
 * differ in how they export HTML, with data-src keeping a picture's address from import to export.
 */
import { parseInert } from '../../../common/dom/inertDocument';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  allCrypt,
  CRYPT_CLASS,
  CRYPT_HIDDEN_CLASS,
  createCryptoPlaceholder,
  getCryptInfoFromNode,
  isDirty,
  isOpen,
  joinLineBefore,
  newCryptId,
} from './crypto';

/** The Windows client keeps its sections itself, and gives the page a picture of each, by whose address it finds it. */
const ofWindows = 'img[src^="vq-resource://database/pprotect:"]';

const win = {
  importHTML(root: ParentNode): void {
    for (const image of root.querySelectorAll<HTMLImageElement>(ofWindows)) {
      image.dataset.src = image.src;
      image.classList.add(CRYPT_CLASS);
    }
  },

  exportHTML(root: ParentNode): void {
    for (const section of allCrypt(root)) {
      const { src = '' } = section.dataset;
      let image = section;
      if (isOpen(section)) {
        image = section.ownerDocument.createElement('img');
        // data-hash is left out and the new image is empty, so neither the digest nor the revealed
        // text goes along.
        for (const name of ['id', 'class', 'data-length', 'data-cipher', 'data-hint', 'data-ciphertext'])
          image.setAttribute(name, section.getAttribute(name) ?? '');
        section.replaceWith(image);
      }
      image.setAttribute('src', src);
      image.removeAttribute('data-src');
    }
  },
};

const generic = {
  exportHTML(root: ParentNode): void {
    for (const section of allCrypt(root).filter(isOpen))
      section.replaceWith(createCryptoPlaceholder(getCryptInfoFromNode(section)));
  },
};

const otherSections =
  `img.${CRYPT_CLASS}[data-ciphertext]:not(.${CRYPT_HIDDEN_CLASS}), ` +
  'div[data-ciphertext]:not([data-ciphertext=""])';

/** Shows encrypted sections as placeholders; only their cipher text is ever stored. */
export class CryptFilter extends BasePlugin<typeof generic & Partial<typeof win>> {
  constructor() {
    super('dravo.filters.CryptFilter', { win, generic });
  }

  /** Kordo's sections, and those that Windows has saved open. One that was open when it was copied is locked again. */
  override prepareContentsHtml(markup: string): string {
    if (this.editor!.context.format === format.VQML || !markup.includes('data-ciphertext')) return markup;
    const content = parseInert(markup);
    for (const section of content.querySelectorAll<HTMLElement>(otherSections)) {
      // Has to come before the replacement: the placeholder gets its address from data-src, and
      // without it would show the transparent image.
      if (section.matches(ofWindows)) section.dataset.src = section.getAttribute('src')!;
      section.replaceWith(createCryptoPlaceholder(getCryptInfoFromNode(section)));
    }
    return content.innerHTML;
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { context } = this.editor!;
    for (const marked of allCrypt(content)) {
      // The class alone doesn't make a section. Anything else that bears it loses it here, or the
      // last loop would give it an id.
      if (!marked.matches('img[data-ciphertext], blockquote.vq-crypt-revealed[data-ciphertext]'))
        marked.classList.remove(CRYPT_CLASS, CRYPT_HIDDEN_CLASS);
      else if (isOpen(marked)) marked.contentEditable = String(!this.editor!.config.crypt.readOnly);
    }
    // Runs after the loop above, since a picture without data-ciphertext would lose the class
    // again there.
    if (context.format !== format.VQML) this.client.importHTML?.(content);
    for (const stored of content.querySelectorAll('vq-crypt')) {
      const [length, cipher, hint] = ['length', 'cipher', 'hint'].map(
        name => stored.getAttribute(name) ?? '',
      );
      const cipherText = stored.textContent ?? '';
      stored.replaceWith(createCryptoPlaceholder({ id: '', length, cipher, hint, cipherText }));
    }
    // The id that a section had elsewhere may be another's here.
    for (const section of allCrypt(content)) section.id = newCryptId(context);
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { context } = this.editor!;
    // Has to run first: the generic export puts placeholders in the place of open sections, which
    // this filter would then no longer find.
    for (const section of allCrypt(copy).filter(isOpen)) joinLineBefore(section);
    if (context.format === format.CLIENT_HTML) this.client.exportHTML(copy);
    for (const section of allCrypt(copy)) {
      if (context.format === format.CLIPBOARD) {
        section.id = newCryptId(context);
        // Beside a part of the text, the digest would help to guess the rest.
        if (isDirty(section)) section.dataset.hash = '';
      }
      if (context.format !== format.VQML) continue;
      const { cipher, length, hint, ciphertext } = section.dataset;
      const stored = copy.ownerDocument.createElement('vq-crypt');
      // Uses || and not ??, as placeholders hold missing values as empty strings: a vq-crypt
      // without attributes goes out again with AES and 128.
      stored.setAttribute('cipher', cipher || 'AES');
      stored.setAttribute('length', length || '128');
      stored.setAttribute('hint', hint || '');
      stored.textContent = ciphertext ?? '';
      section.replaceWith(stored);
    }
  }
}
