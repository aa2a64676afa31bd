import { fieldInUse } from '../../../common/dom/fieldInUse';
import { parseInert } from '../../../common/dom/inertDocument';
import { convertDomToDarkMode } from '../../base/colours/darkmode';
import { liftOutOf } from '../../base/dom/liftOutOf';
import { closest, inlineAncestors } from '../../base/dom/walkNodes';
import { format } from '../../base/editor/format';
import { parseSafely } from '../../base/editor/parseSafely';
import { EventType } from '../../base/field/eventTypes';
import { createParagraph } from '../../base/paragraphs/paragraph';
import type { CommandEvent } from '../../base/plugins/BasePlugin';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { currentRange, placeCaretAfter, selectRange } from '../../base/range/rangePoints';
import { selectedCells } from '../../base/range/selected';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { itemAllowedInRange } from '../../base/structure/structureRules';
import { copy } from '../clipboard/copy';
import { fitContent } from '../clipboard/fitContent';
import { paste } from '../clipboard/insertContent';
import {
  allCrypt,
  CRYPT_CLASS,
  CRYPT_VISIBLE_CLASS,
  type CryptInfo,
  createCryptoPlaceholder,
  encryptionRequest,
  getCryptInfoFromNode,
  hash,
  isDirty,
  isOpen,
  joinLineBefore,
  newCryptId,
} from './crypto';

interface Section {
  id?: string;
  all?: boolean;
  plainText?: string;
}

interface CryptValue {
  encrypt?: Partial<CryptInfo> & { cryptInfo?: CryptInfo };
  decrypt?: { cryptInfo?: CryptInfo & { revert?: boolean }; plainText?: string };
  revert?: Section;
  open?: Section;
  close?: Section;
}

/** They can't stand in an encrypted section. */
const unencryptable = 'img, object, embed, table, ul, ol, li, hr, td, th, tr, .vq-crypt';

const lettersOf = (html: string) => parseInert(html).textContent.replace(/\s/g, '');

/** Encrypted sections: the host has the keys and does the work, the page shows what it is told. */
export class Crypt extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  /** The placeholders of the sections that were locked again, by their ids. */
  private readonly locked = new Map<string, HTMLElement>();
  /** What the host was last asked to encrypt: it asks for a pass phrase first, and the selection may go on. */
  private asked?: { id: string; range: Range; plainText: string };

  constructor() {
    super('Crypt', 'crypt');
  }

  override queryCommandEnabled(_: string, value?: CryptValue): boolean {
    const editor = this.editor!;
    if (editor.config.realtime.enabled) {
      this.log.info('crypt command disabled by realtime editing');
      return false;
    }
    const section = value?.open ?? value?.close ?? value?.revert;
    if (section && (!section.id || this.getNodeFromCryptInfo(section))) return true;
    if (value?.decrypt?.cryptInfo && this.getNodeFromCryptInfo(value.decrypt.cryptInfo)) return true;
    const range = this.askedFor(value?.encrypt?.cryptInfo)?.range ?? editor.getRange();
    if (!range || range.collapsed || !editor.field.contains(range.commonAncestorContainer)) return false;
    if (editor.readOnly || selectedCells(editor).length || !itemAllowedInRange('CMD_CRYPTO', range))
      return false;
    return !range.cloneContents().querySelector(unencryptable);
  }

  override execCommand(_: string, value?: CryptValue): unknown {
    if (!value || (value.encrypt?.src && !value.encrypt.cryptInfo))
      return this.startEncrypting(value?.encrypt?.src);
    if (value.encrypt) return this.applyEncryption(value.encrypt);
    if (value.decrypt) return this.applyDecryption(value.decrypt);
    if (value.revert) return this.revert(value.revert);
    if (value.open) return this.request(value.open, {});
    return value.close ? this.close(value.close) : false;
  }

  private getNodeFromCryptInfo({ id }: { id?: string }): HTMLElement | undefined {
    return allCrypt(this.editor!.field).find(element => element.id === id);
  }

  /** The named section, or the one that the selection is in or holds. */
  private sectionFor({ id }: Section): HTMLElement | undefined {
    if (id) return this.getNodeFromCryptInfo({ id });
    const range = currentRange();
    if (!range) return;
    return (
      closest(range.commonAncestorContainer, `.${CRYPT_CLASS}`) ??
      allCrypt(this.editor!.field).find(element => range.intersectsNode(element))
    );
  }

  private selectedHtml(range = this.editor!.getRange()): string {
    return range ? copy(this.editor!, { html: true, addMarker: false, textOnly: true }, range).html : '';
  }

  private askedFor(cryptInfo?: CryptInfo) {
    return this.asked && this.asked.id === cryptInfo?.id ? this.asked : undefined;
  }

  private startEncrypting(src = ''): CryptInfo | false {
    const plainText = this.selectedHtml();
    if (!plainText) return false;
    const id = newCryptId(this.editor!.context);
    this.asked = { id, range: this.editor!.getRange()!.cloneRange(), plainText };
    const cryptInfo = { id, length: '', cipher: '', hint: '', cipherText: '', plainText, src };
    this.editor!.dispatchEvent(EventType.ENCRYPT, { cryptInfo });
    return cryptInfo;
  }

  private applyEncryption({
    cryptInfo,
    cipherText,
    cipher,
    length,
    hint,
  }: NonNullable<CryptValue['encrypt']>): boolean {
    const editor = this.editor!;
    const asked = this.askedFor(cryptInfo);
    const range = asked?.range ?? editor.getRange();
    const selected = this.selectedHtml(range);
    if (!cryptInfo || !cipherText || !range || !selected) return false;
    // Other text than was encrypted would be gone for good: the answer may come twice, or for an earlier note.
    // A host that was asked needn't repeat the text.
    const told = asked && !cryptInfo.plainText ? asked.plainText : cryptInfo.plainText;
    const isDone = !told && !!this.getNodeFromCryptInfo({ id: cryptInfo.id });
    const isOther = isDone || (typeof told === 'string' && lettersOf(told) !== lettersOf(selected));
    if (isOther || (asked && selected !== asked.plainText)) return false;
    this.asked = undefined;
    const { id, src, plainText } = cryptInfo;
    const placeholder = createCryptoPlaceholder({ id, src, plainText, cipherText, cipher, length, hint });
    const writeOn = this.writerBeside(range);
    // In view mode nothing would be deleted, and the text would stay beside its cipher text.
    editor.enterEditMode({ focus: false });
    selectRange(range);
    editor.execCommand('delete', 'selection');
    editor.getRange()!.insertNode(placeholder);
    placeholder.parentNode?.normalize();
    if (writeOn) writeOn();
    else placeCaretAfter(placeholder);
    editor.dispatchChange();
    return true;
  }

  /** The host may take long over a text. Who has gone on elsewhere meanwhile writes on there. */
  private writerBeside(place: Range): (() => unknown) | undefined {
    const title = fieldInUse();
    if (title) return () => title.focus({ preventScroll: true });
    const now = this.editor!.getRange()?.cloneRange();
    const isBeside = now && place.comparePoint(now.startContainer, now.startOffset) !== 0;
    return isBeside ? () => selectRange(now) : undefined;
  }

  private applyDecryption({ cryptInfo, plainText }: NonNullable<CryptValue['decrypt']>): boolean {
    const section = this.getNodeFromCryptInfo(cryptInfo ?? {});
    if (!section || !plainText || (isOpen(section) && !cryptInfo?.revert)) return false;
    // Each note counts its sections anew: an earlier one's answer can bear the same id.
    const [asked, own] = [cryptInfo?.cipherText, section.dataset.ciphertext];
    if (asked && own && asked !== own) return false;
    const content = parseSafely(plainText, format.VQML);
    if (cryptInfo?.revert) return this.replaceByContent(section, content);
    this.reveal(section, content);
    return true;
  }

  private reveal(placeholder: HTMLElement, content: DocumentFragment): void {
    const section = document.createElement('blockquote');
    section.id = placeholder.id;
    this.locked.delete(section.id);
    section.className = `${CRYPT_CLASS} ${CRYPT_VISIBLE_CLASS}`;
    section.append(content);
    Object.assign(section.dataset, { ...placeholder.dataset, hash: hash(section.innerHTML) });
    section.contentEditable = String(!this.editor!.config.crypt.readOnly);
    // The browser takes a block within formatting apart when it edits beside it.
    const [formatting] = inlineAncestors(placeholder.parentNode!);
    if (formatting) liftOutOf(formatting, placeholder);
    this.exchange(placeholder, section);
  }

  private replaceByContent(section: HTMLElement, content: DocumentFragment): boolean {
    const editor = this.editor!;
    if (editor.readOnly) return false;
    // A section keeps its light colours on a dark page; the text around it doesn't.
    if (isDarkmodeEnabled()) convertDomToDarkMode(content);
    const blocks = fitContent(content, section.parentNode!);
    const caret = document.createRange();
    caret.selectNode(section);
    const writeOn = this.writerBeside(caret);
    caret.collapse(true);
    editor.dispatchBeforeChange();
    section.remove();
    // Its first and last lines go on in the line around it, as they did before they were encrypted.
    paste(blocks.length ? blocks : [createParagraph()], caret, false);
    writeOn?.();
    editor.dispatchChange();
    return true;
  }

  private revert(value: Section): boolean {
    const section = this.sectionFor(value);
    if (!section) return false;
    if (!isOpen(section)) return this.request(value, { revert: true });
    const content = document.createDocumentFragment();
    content.append(...section.cloneNode(true).childNodes);
    return this.replaceByContent(section, content);
  }

  /** Asks the host for the section's text. */
  private request(value: Section, more: object): boolean {
    const section = this.sectionFor(value);
    if (section)
      this.editor!.dispatchEvent(EventType.DECRYPT, {
        cryptInfo: { ...getCryptInfoFromNode(section), ...value, id: section.id, ...more },
      });
    return section !== undefined;
  }

  private close(value: Section): boolean {
    const open = allCrypt(this.editor!.field).filter(isOpen);
    const meant = value.all ? open : open.filter(({ id }) => id === (value.id ?? this.sectionFor(value)?.id));
    for (const section of meant) this.lock(section, value);
    return meant.length > 0;
  }

  private lock(section: HTMLElement, value: Section): void {
    // Its cipher text is of yesterday: the host makes a new one first.
    if (isDirty(section))
      this.editor!.dispatchEvent(EventType.ENCRYPT, {
        cryptInfo: { ...value, ...encryptionRequest(section) },
      });
    else {
      const placeholder = createCryptoPlaceholder(getCryptInfoFromNode(section));
      this.locked.set(section.id, placeholder.cloneNode() as HTMLElement);
      joinLineBefore(section);
      this.exchange(section, placeholder);
    }
  }

  /** The caret leaves the section that goes. Anywhere else it stays: the host may lock and open them at any time. */
  private exchange(section: HTMLElement, next: HTMLElement): void {
    const isSelected = currentRange()?.intersectsNode(section);
    section.replaceWith(next);
    if (isSelected) placeCaretAfter(next);
  }

  /** Only the pass phrase opens a locked section: a step back to when it was open doesn't. */
  override handleAfterExecCommand({ command }: CommandEvent): void {
    if (!this.locked.size || (command !== 'undo' && command !== 'redo')) return;
    for (const section of allCrypt(this.editor!.field).filter(isOpen)) {
      const placeholder = this.locked.get(section.id)?.cloneNode() as HTMLElement | undefined;
      if (placeholder) this.exchange(section, placeholder);
    }
  }

  override queryCommandValue(_: string, question?: string): unknown {
    const section = this.sectionFor({});
    if (!section) return false;
    if (question === 'open') return isOpen(section);
    if (question === 'closed') return !isOpen(section);
    return question === 'selected' ? { ...getCryptInfoFromNode(section), open: isOpen(section) } : true;
  }
}
