import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { isBr, isTextNode } from '../../base/dom/nodeKinds';
import { transparentImage } from '../../base/dom/transparentImage';
import type { EditorContext } from '../../base/editor/EditorContext';

export const CRYPT_CLASS = 'vq-crypt';
export const CRYPT_VISIBLE_CLASS = 'vq-crypt-revealed';
export const CRYPT_HIDDEN_CLASS = 'vq-crypt-hidden';

/** What the host and the page tell each other of one encrypted section. */
export interface CryptInfo {
  id: string;
  src?: string;
  length?: string;
  cipher?: string;
  hint?: string;
  cipherText?: string;
  plainText?: string;
  hash?: string;
  boundingbox?: { left: number; top: number; width: number; height: number };
}

export const newCryptId = ({ crypt }: EditorContext): string => `crypt-${crypt.incrementUniqueId()}`;

/** Only to tell whether a revealed section was changed. Short secrets can be guessed from it: it stays in the page. */
export const hash = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));

export const allCrypt = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>(`.${CRYPT_CLASS}`),
];

export const isOpen = (node: Element): boolean => node.classList.contains(CRYPT_VISIBLE_CLASS);

export const isDirty = (element: HTMLElement): boolean =>
  isOpen(element) && hash(element.innerHTML) !== element.dataset.hash;

export function createCryptoPlaceholder(info: CryptInfo): HTMLImageElement {
  const placeholder = document.createElement('img');
  placeholder.id = info.id;
  placeholder.className = `${CRYPT_CLASS} ${CRYPT_HIDDEN_CLASS}`;
  placeholder.src = info.src || transparentImage;
  Object.assign(placeholder.dataset, {
    src: info.src ?? '',
    length: info.length ?? '',
    cipher: info.cipher ?? '',
    hint: info.hint ?? '',
    ciphertext: info.cipherText ?? '',
  });
  return placeholder;
}

export function getCryptInfoFromNode(element: HTMLElement): CryptInfo {
  const { src, length, cipher, hint = '', ciphertext, hash: digest = '' } = element.dataset;
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    id: element.id,
    src,
    length,
    cipher,
    hint,
    cipherText: ciphertext,
    plainText: element.innerHTML,
    hash: digest,
    boundingbox: { left: left + window.scrollX, top: top + window.scrollY, width, height },
  };
}

/** The text of each section that the host was last asked to encrypt. */
const asked = new WeakMap<HTMLElement, string>();

/** The record with which the host is asked for a new cipher text. */
export function encryptionRequest(element: HTMLElement): CryptInfo {
  asked.set(element, element.innerHTML);
  return getCryptInfoFromNode(element);
}

/** The revealed sections whose text no longer is what their cipher text holds. */
export function getDirtyCrypto(root: ParentNode, context: EditorContext): CryptInfo[] {
  const ids = new Set<string>();
  const sections = allCrypt(root);
  // The host's answers name sections by their ids.
  for (const element of sections) {
    if (ids.has(element.id)) element.id = newCryptId(context);
    ids.add(element.id);
  }
  return sections
    .filter(element => isDirty(element) || (isOpen(element) && element.dataset.ciphertext === ''))
    .map(element => {
      element.dataset.ciphertext = '';
      element.dataset.hash = '';
      return encryptionRequest(element);
    });
}

/** Takes the host's fresh cipher texts. A section that was written in meanwhile stays dirty. */
export function updateCryptNodes(root: ParentNode, records: CryptInfo[]): void {
  const sections = new Map(allCrypt(root).map(element => [element.id, element]));
  for (const { id, cipherText, plainText } of records) {
    const element = sections.get(id);
    if (!element || !cipherText) continue;
    element.dataset.ciphertext = cipherText;
    if (isOpen(element)) element.dataset.hash = hash(plainText || (asked.get(element) ?? element.innerHTML));
    asked.delete(element);
  }
}

/** The browser holds a line that ends before an open section by a break, which would part it before a locked one. */
export function joinLineBefore(section: Element): void {
  let before = section.previousSibling;
  while (isTextNode(before) && !before.data) before = before.previousSibling;
  if (isBr(before)) before.remove();
}
