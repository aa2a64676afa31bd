/*
 * Reports clicks and double clicks on encrypted sections to the host as events, and returns true
 * once it has dealt with one. The host answers with a command that opens or locks the section. In
 * read-only mode a click works both ways: it asks for decryption of a locked section and for
 * encryption of an open one.
 */
import { closest } from '../../base/dom/walkNodes';
import { EventType } from '../../base/field/eventTypes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { placeCaretAfter, selectNodeContents } from '../../base/range/rangePoints';
import { CRYPT_CLASS, CRYPT_HIDDEN_CLASS, getCryptInfoFromNode, isOpen } from './crypto';

/** A tap on a locked section asks the host to open it. */
export class CryptListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.CryptListener');
  }

  override handleClick({ target }: MouseEvent): boolean {
    const editor = this.editor!;
    const section = closest(target as Node, `.${CRYPT_CLASS}`);
    const { readOnly } = editor.config.crypt;
    // A click in an open section that may be changed isn't taken here, so it can place the caret
    // as in other text.
    if (!section || (isOpen(section) && !readOnly)) return false;
    if (!isOpen(section)) selectNodeContents(section);
    const cryptInfo = getCryptInfoFromNode(section);
    if (section.classList.contains(CRYPT_HIDDEN_CLASS))
      editor.dispatchEvent(EventType.DECRYPT, { cryptInfo });
    else if (readOnly && isOpen(section)) editor.dispatchEvent(EventType.ENCRYPT, { cryptInfo });
    return true;
  }

  override handleDoubleClick({ target }: MouseEvent): boolean {
    const section = closest(target as Node, `.${CRYPT_CLASS}`);
    if (!section || target !== section || isOpen(section)) return false;
    placeCaretAfter(section);
    this.editor!.dispatchEvent(EventType.CRYPT_DOUBLECLICK, {
      id: section.id,
      src: section.getAttribute('src'),
    });
    return true;
  }
}
