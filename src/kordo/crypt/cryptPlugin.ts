/*
 * Connects encrypted blocks in the note with the popovers that act on them. A click on a block's
 * arrow, the space key or the crypt command dispatches a transaction with a request under this
 * plugin's key; apply passes it to answer, which opens the fitting popover in the editor store.
 * Whether one is open is read from that store alone. Other transactions close it when the
 * selection moves elsewhere. On a phone a tap sends a message to the host instead. After undo and
 * redo, an appended transaction hides blocks that came back revealed.
 */
import { isHistoryTransaction } from 'prosemirror-history';
import type { Node as DocNode } from 'prosemirror-model';
import { type EditorState, NodeSelection, Plugin, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../base/config/platform';
import { hasLeft } from '../base/document/selectionRanges';
import { pluginKeys } from '../base/editor/pluginKeys';
import { asNoChange, showsShared } from '../base/editor/sharedMetas';
import { wholeRect } from '../base/geometry/domGeometry';
import { HostNotifier } from '../base/host/hostNotifier';
import { kordoL10n } from '../base/l10n/localizer';
import {
  dismissCryptPopover,
  hideSelectMenu,
  showDeCryptPopover,
  showFullCryptPopover,
  showOptionsCryptPopover,
  showReCryptPopover,
} from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { SetAttrsStep } from '../base/views/SetAttrsStep';
import { goOnBeside } from '../base/writer/leaveSelection';
import { markupShownBy, selectedText } from './shownText';

const key = pluginKeys.crypt;

interface Request {
  type?:
    | 'CREATE_OPTIONS_POPOVER'
    | 'CREATE_FULL_POPOVER'
    | 'CREATE_DECRYPT_POPOVER'
    | 'CREATE_RECRYPT_POPOVER';
  /** What is to be encrypted. */
  text?: string;
  /**
   * Further fields for the popover, such as revealed; they are spread into the action's payload.
   */
  options?: Record<string, unknown>;
  clearSelection?: boolean;
}

const forms = {
  CREATE_FULL_POPOVER: showFullCryptPopover,
  CREATE_DECRYPT_POPOVER: showDeCryptPopover,
  CREATE_RECRYPT_POPOVER: showReCryptPopover,
};

const isCrypt = (node: DocNode | null | undefined) => node?.type.name === 'crypt';
const isShown = () => Boolean(editorStore.getState().cryptPopover.show);

/**
 * Asks first, so that the store gets no action when nothing is open.
 */
function dismiss(): void {
  if (isShown()) dispatchToStore(dismissCryptPopover());
}

/**
 * Takes a state or a transaction, since both have a selection. Null for a text selection, even if
 * it encloses a block.
 */
function selectedCrypt({ selection }: Pick<EditorState, 'selection'>): DocNode | null {
  return selection instanceof NodeSelection && isCrypt(selection.node) ? selection.node : null;
}

/** While somebody gives a pass phrase, others may write elsewhere in the note. */
const selectsOther = (tr: Transaction, before: EditorState, after: EditorState) =>
  (!showsShared(tr) && hasLeft(tr, before, after)) ||
  (tr.docChanged && !selectedText(before).eq(selectedText(after)));

/** What can be done with a block. */
function choicesOf({ attrs: { revealed } }: DocNode) {
  // Only the first choice depends on the block: a revealed one can be hidden, a hidden one
  // revealed. The English texts serve as keys for the translation.
  const first = revealed
    ? ({ type: 'DECRYPT_RECRYPT_POPOVER', text: 'Hide content' } as const)
    : ({ type: 'DECRYPT_REVEAL_POPOVER', text: 'Reveal encrypted content' } as const);
  const second = { type: 'DECRYPT_PERMANENT_POPOVER', text: 'Decrypt permanently' } as const;
  return [first, second].map(({ type, text }) => ({ type, text: kordoL10n.t(text) }));
}

function answer({ type, text, options }: Request, tr: Transaction): void {
  const { to } = tr.selection;
  if (type === 'CREATE_OPTIONS_POPOVER') {
    // Reads the transaction and not the view, whose state is still the old one while apply runs.
    // Without a selected block there is nothing to offer, and the select menu stays as it is.
    const node = selectedCrypt(tr);
    if (!node) return;
    const { hint, ciphertext } = node.attrs;
    dispatchToStore(
      showOptionsCryptPopover({ to, text, ...options, hint, ciphertext, options: choicesOf(node) }),
    );
  } else if (type) dispatchToStore(forms[type]({ to, text, ...options }));
  dispatchToStore(hideSelectMenu());
}

/** The host asks for the pass phrase itself, and answers with the command `crypt`. */
function requestDecryption(element: Element, pos: number, { attrs }: DocNode): void {
  const { length, cipher, hint, ciphertext, plaintext, revealed } = attrs;
  // The top sent below counts from the start of the page, not of the window: 40 in a page scrolled
  // by 300.7 is sent as 340. The id joins position and cipher text, and cryptCommand takes it
  // apart again to find the block.
  const rect = wholeRect(element);
  HostNotifier.send('decrypt', {
    id: `${pos}-${ciphertext}`,
    src: '',
    length,
    cipher,
    hint,
    cipherText: ciphertext,
    plainText: plaintext,
    hash: '',
    revealed,
    boundingbox: { ...rect, top: rect.top + Math.trunc(window.scrollY) },
  });
}

/** The locked text that an element belongs to. */
function blockAround(view: EditorView, element: Element) {
  const block = element.closest('vq-note .crypt');
  if (!block) return null;
  // The block is found by its element, but everything else is read from the document; the node can
  // be null, so callers check it.
  const pos = view.posAtDOM(block, 0);
  return { block, pos, node: view.state.doc.nodeAt(pos) };
}

/** On a phone, where a touch on what can't be edited makes no click here. */
function onTap(view: EditorView, target: EventTarget | null): boolean {
  if (!view.editable || !platform.getIsMobile() || !(target instanceof Element)) return false;
  const touched = blockAround(view, target);
  if (!touched) return false;
  const { block, pos, node } = touched;
  // A revealed block asks the host for nothing, yet the tap counts as handled.
  if (node && isCrypt(node) && !node.attrs.revealed) requestDecryption(block, pos, node);
  return true;
}

function onClick(view: EditorView, event: MouseEvent): boolean {
  if (!view.editable) return false;
  const target = event.target as Element;
  const arrow = target.closest('.svgarrowblock');
  const pressed = arrow && blockAround(view, arrow);
  if (pressed?.node && isCrypt(pressed.node)) {
    const { revealed } = pressed.node.attrs;
    // Must come before the popover opens or closes, because it goes by the state before the click:
    // closed now means about to open, so the class is set; open now means it is removed.
    if (revealed) arrow!.classList.toggle('node-view-svg', !isShown());
    // A second click on the arrow closes the popover and moves the selection on from the block.
    if (isShown()) {
      dispatchToStore(dismissCryptPopover());
      goOnBeside(view, 'crypt');
    } else {
      // The block has to be selected in the same transaction that carries the request, as answer
      // looks for it in that selection.
      const { tr } = view.state;
      // A finger hasn't selected it yet.
      tr.setSelection(NodeSelection.create(tr.doc, pressed.pos));
      view.dispatch(tr.setMeta(key, { type: 'CREATE_OPTIONS_POPOVER', options: { revealed } }));
    }
    return true;
  }
  // A click anywhere else resets the arrows and closes the popover; false leaves the click itself
  // to the editor.
  for (const element of view.dom.querySelectorAll('.svgarrowblock.node-view-svg'))
    element.classList.remove('node-view-svg');
  dismiss();
  return false;
}

/** Only the pass phrase opens what is hidden again: a step back to when it was shown doesn't. */
function hideAgain({ doc, tr }: EditorState): Transaction | null {
  // tr is taken from the state once, so that all steps gather in one transaction. Changing
  // attributes moves nothing, so the positions from the walk over doc stay right from step to
  // step. Blocks whose markup is still known remain revealed.
  doc.descendants((node, pos) => {
    if (isCrypt(node) && node.attrs.revealed && markupShownBy(node) === undefined)
      tr.step(new SetAttrsStep(pos, { ...node.attrs, plaintext: '', revealed: false }));
  });
  return tr.docChanged ? asNoChange(tr) : null;
}

/** Opens and closes the popovers around encrypted text. It never sees a pass phrase. */
export function cryptPlugin(): Plugin {
  return new Plugin({
    key,
    state: {
      // The plugin keeps no state; its field exists so that apply sees each transaction.
      init: () => null,
      apply(tr, _, before, after) {
        const request: Request | undefined = tr.getMeta(key);
        // A request with a type opens a popover and is never weighed against the closing rules,
        // though it may move the selection itself. Otherwise an open popover closes on
        // clearSelection, when the selection has left its place, or when an edit changes the
        // selected text. Moves that only show shared changes don't count as leaving.
        if (request?.type) answer(request, tr);
        else if (isShown() && (request?.clearSelection || selectsOther(tr, before, after))) dismiss();
        return null;
      },
    },
    // Being appended to the undo or redo, the hiding is part of the same update, so the view never
    // draws the text open in between.
    appendTransaction: (transactions, _, state) =>
      transactions.some(isHistoryTransaction) ? hideAgain(state) : null,
    props: {
      handleClick: (view, _pos, event) => onClick(view, event),
      handleTap: (view, { target }) => onTap(view, target),
      handleKeyDown(view, event) {
        // Space would replace the selected block; here it opens the choices instead. Any other key
        // goes on to the editor.
        if (event.key !== ' ' || !view.editable || !selectedCrypt(view.state)) return false;
        view.dispatch(view.state.tr.setMeta(key, { type: 'CREATE_OPTIONS_POPOVER' }));
        return true;
      },
      handleVisibilityChange(view) {
        // Closes the popover when the page goes out of sight while a block is selected.
        if (document.hidden && selectedCrypt(view.state)) dismiss();
        return false;
      },
    },
  });
}
