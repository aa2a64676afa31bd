import { Fragment, type Node, Slice } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../common/dom/inertDocument';
import { asUndoStep } from '../../base/commands/undoSteps';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { escapeHtml } from '../../base/utils/domUtils';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { decryptText, encryptText } from './textCipher';

/** Text is locked as markup, its lines apart. */
function selectedMarkup({ state: { doc, selection } }: EditorView): string {
  const lines: string[] = [];
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (!node.isTextblock) return true;
      const start = Math.max($from.pos - pos - 1, 0);
      const end = Math.min($to.pos - pos - 1, node.content.size);
      lines.push(escapeHtml(node.textBetween(start, end)));
      return false;
    });
  return lines.join('<br/>');
}

const blocks = 'p, div, li, h1, h2, h3, h4, h5, h6, tr';

/** What a locked markup says. */
function textOf(markup: string): string {
  const content = parseInert(markup);
  for (const lineBreak of content.querySelectorAll('br')) lineBreak.replaceWith('\n');
  for (const block of content.querySelectorAll(blocks)) if (block.nextSibling) block.append('\n');
  return content.textContent ?? '';
}

/** Puts a lock on the selected text. False when the selection has moved on meanwhile. */
export async function lockSelection(view: EditorView, passphrase: string, hint: string): Promise<boolean> {
  const { selection, doc } = view.state;
  const ciphertext = await encryptText(passphrase, selectedMarkup(view));
  if (view.isDestroyed || view.state.doc !== doc || !view.state.selection.eq(selection)) return false;
  const { tr, schema } = view.state;
  const block = schema.nodes.crypt.create({ ciphertext, hint: hint || null, cipher: 'AES', length: '128' });
  view.dispatch(asUndoStep(tr.replaceSelectionWith(block, false).scrollIntoView()));
  return true;
}

/** The locked block that ends at a position. */
export function lockedBefore({ state: { doc } }: EditorView, end: number): Node | null {
  const node = end > 0 && end <= doc.content.size ? doc.nodeAt(end - 1) : null;
  return node?.type.name === 'crypt' ? node : null;
}

/** Null when the pass phrase isn't the right one. */
export async function unlock({ attrs }: Node, passphrase: string): Promise<string | null> {
  const markup = await decryptText(passphrase, attrs.ciphertext);
  return markup === null ? null : textOf(markup);
}

/** Shows what a block says, or hides it again. None of it is part of the note, nor of its history. */
export function showText(view: EditorView, end: number, plaintext: string | null): void {
  const node = lockedBefore(view, end);
  if (!node) return;
  const attrs = { ...node.attrs, plaintext: plaintext ?? '', revealed: plaintext !== null };
  const tr = view.state.tr.step(new SetAttrsStep(end - 1, attrs));
  view.dispatch(tr.setMeta(pluginKeys.changes, { ignoreChanged: true }).setMeta('addToHistory', false));
}

/** Puts the text itself in the place of the block. */
export function restoreText(view: EditorView, end: number, text: string): void {
  if (!lockedBefore(view, end)) return;
  const { tr, schema } = view.state;
  const lines = text.split('\n').map(line => schema.nodes.p.create(null, line ? schema.text(line) : null));
  if (lines.length === 1) tr.replaceWith(end - 1, end, lines[0].content);
  else tr.replace(end - 1, end, new Slice(Fragment.from(lines), 1, 1));
  const after = tr.mapping.map(end);
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.near(tr.doc.resolve(after), -1)).scrollIntoView()));
}
