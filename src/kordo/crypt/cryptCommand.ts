/*
 * Handles the editor command for encrypted text, in two directions. Normally it takes the selected
 * paragraphs as escaped text and dispatches them as a request under the crypt plugin's key, which
 * opens a popover. On a phone the value may instead carry a text that the host has unlocked; then
 * the block is looked up in the note and shown open. Without a dispatch function the command
 * changes nothing and only answers whether the selection can be locked.
 */
import type { Node } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../base/commands/commandModule';
import { platform } from '../base/config/platform';
import { unwrapSlice } from '../base/document/findNodes';
import { besideBox } from '../base/document/places';
import { pluginKeys } from '../base/editor/pluginKeys';
import { escapeHtml } from '../base/page/domNodes';
import { passphraseMemory } from './passphraseMemory';
import { showText } from './shownText';

const isParagraph = (node: Node) => node.type.name === 'p';

/** The selected text, if it is nothing but text in paragraphs. */
function plainText(selection: Selection): string[] | undefined {
  // An empty selection, or one of several ranges such as table cells, can't be locked.
  if (selection.empty || selection.ranges.length > 1) return;
  const { content } = unwrapSlice(selection.content(), isParagraph).slice;
  const isPlain = content.content.every(
    block => isParagraph(block) && block.children.every(piece => piece.isText),
  );
  return isPlain ? content.content.map(({ textContent }) => textContent) : undefined;
}

interface Decrypted {
  plainText: string;
  /** "position-ciphertext", as the host was told. */
  cryptInfo: { id: string };
}

function findLocked(doc: Node, { cryptInfo: { id } }: Decrypted): number | undefined {
  // Splits at the first dash only: 12-AbC= gives position 12 and cipher text AbC=.
  const dash = id.indexOf('-');
  const cipherText = id.slice(dash + 1);
  const isTarget = (node: Node | null) => node?.type.name === 'crypt' && node.attrs.ciphertext === cipherText;
  const pos = Number.parseInt(id.slice(0, dash) || '1', 10);
  // The position may be out of date if the note was edited while the host was asking, so the
  // cipher text at it must match too. A position that isn't a number fails these comparisons and
  // leads to the search.
  if (pos >= 0 && pos < doc.content.size && isTarget(doc.nodeAt(pos))) return pos;
  // Searches the whole note; of several blocks with the same cipher text the last one wins.
  let found: number | undefined;
  doc.descendants((node, at) => {
    if (isTarget(node)) found = at;
  });
  return found;
}

/** Shows a text that the host has unlocked, until the note is loaded again. */
function reveal(view: EditorView, decrypted: Decrypted): boolean {
  const pos = findLocked(view.state.doc, decrypted);
  if (pos === undefined) return false;
  // showText wants the place behind the block, which takes up one position.
  showText(view, pos + 1, decrypted.plainText);
  return true;
}

/** Asks for the pass phrase that locks the selected text; on a phone the host has one unlocked. */
export const cryptCommand: CommandModule<{ decrypt?: Decrypted; close?: boolean }> = {
  execCommand({ value, state, dispatch, view }) {
    // Comes before the checks of the selection, because the host's answer names its own block.
    if (dispatch && platform.getIsMobile() && value?.decrypt) return reveal(view, value.decrypt);
    const selection = besideBox(state.selection);
    const texts = plainText(selection);
    if (!texts) return false;
    if (!dispatch) return true;
    if (value?.close || !view.editable) return false;
    const type = passphraseMemory({ type: 'has' }) ? 'CREATE_RECRYPT_POPOVER' : 'CREATE_FULL_POPOVER';
    const text = texts.map(escapeHtml).join('');
    const { tr } = state;
    // The plugin reads the end of the selection from this very transaction to place the popover,
    // so a moved selection has to travel with the request.
    if (selection !== state.selection) tr.setSelection(selection);
    dispatch(tr.setMeta(pluginKeys.crypt, { type, text }));
    return true;
  },
};
