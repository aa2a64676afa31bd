import { Fragment, Mark, type Node, Slice } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../common/dom/inertDocument';
import { linesOf, textBetween } from '../base/blocks/blockLines';
import { asUndoStep } from '../base/commands/undoSteps';
import { asLock } from '../base/editor/sharedMetas';
import { markerRecord } from '../base/schema/markerGroupFinder';
import { cleaning } from '../base/vqml/cleaning.carried';
import { fixTables, simplifyForeignContent } from '../base/vqml/foreignContent';
import { readBlocks } from '../base/vqml/generateNoteDoc';
import { outputRules } from '../base/vqml/MarkupSerializer';
import { VqmlSerializer } from '../base/vqml/vqmlSerializer';
import { writeBehindChip } from '../base/writer/writeBehindChip';
import { decryptText, encryptText } from './cipher/textCipher';
import { lockedBefore, selectedText, type showText } from './shownText';

const threadId = 'thread-id';

/** What is selected of each part of a passage marked in a book is locked by itself, and stays in that part. */
function selectedParts({ doc, selection }: EditorState): { from: number; to: number }[] {
  const parts: { from: number; to: number; summary: string | null }[] = [];
  doc.nodesBetween(selection.from, selection.to, (node, pos) => {
    if (!node.isTextblock) return true;
    const summary: string | null = markerRecord(node) && node.attrs.summary;
    const from = Math.max(selection.from, pos + 1);
    const to = Math.min(selection.to, pos + 1 + node.content.size);
    const last = parts.at(-1);
    if (last?.summary === summary) last.to = to;
    else parts.push({ from, to, summary });
    return false;
  });
  return parts.filter(({ from, to }) => from < to);
}

/** Text is locked as markup, with its formats, links and comments, its lines apart. */
function markupOf({ doc, schema }: EditorState, from: number, to: number): string {
  // Letter by letter: in a password, a space is no other.
  const text = outputRules(schema.nodes, () => undefined, true);
  const marks = VqmlSerializer.marksFromSchema(schema);
  const writer = new VqmlSerializer(text, {
    ...marks,
    comment: ({ attrs: { id } }) => ['span', { [threadId]: id }, 0],
  });
  const texts = textBetween(doc, from, to);
  const lines = texts.flatMap(({ content }) => linesOf(content));
  return lines.map(line => writer.serializeFragment(line, {}, parseInert('')).innerHTML).join('<br/>');
}

/** The blocks of a decrypted markup, which other editors have made of whatever was selected. */
function blocksOf(markup: string, view: EditorView, end: number): Fragment {
  const { schema, doc } = view.state;
  const idsOn = (from: number, to: number) => threadsOn(doc, from, to).map(({ attrs }) => attrs.id);
  const [own, all] = [idsOn(end - 1, end), idsOn(0, doc.content.size)];
  const content = cleaning().cleanForeignMarkup(markup, { attributes: [threadId] });
  for (const words of content.querySelectorAll(`[${threadId}]`)) {
    const id = words.getAttribute(threadId)!;
    const state = view.someProp('threadState', stateOf => stateOf(id));
    // Of a lock and its copy, one has the thread.
    const isElsewhere = all.includes(id) && !own.includes(id);
    words.className = state === 'there' && !isElsewhere ? 'vq-comment-text' : '';
  }
  const holder = content.ownerDocument.createElement('div');
  holder.append(content);
  const isText = !holder.querySelector('div, p, li, table, pre, blockquote, h1, h2, h3, h4, h5, h6');
  const lines = isText ? holder.innerHTML.split(/<br>|\r?\n/) : [];
  const blocks = isText ? lines.map(line => `<div>${line || '<br>'}</div>`).join('') : holder.innerHTML;
  return simplifyForeignContent(fixTables(EditorState.create({ doc: readBlocks(blocks, schema) }))).doc
    .content;
}

/** Who has commented on a text finds the thread on its lock. */
function threadsOn(doc: Node, from: number, to: number): readonly Mark[] {
  let threads: readonly Mark[] = Mark.none;
  doc.nodesBetween(from, to, ({ marks }) => {
    for (const mark of marks) if (mark.type.name === 'comment') threads = mark.addToSet(threads);
  });
  return threads;
}

/** Puts a lock on the selected text. False when something else is selected by the time it is ready. */
export async function lockSelection(
  view: EditorView,
  passphrase: string,
  hint: string,
  selected = selectedText(view.state),
): Promise<boolean> {
  const { state } = view;
  const ciphertexts = await Promise.all(
    selectedParts(state).map(({ from, to }) => encryptText(passphrase, markupOf(state, from, to))),
  );
  if (view.isDestroyed || !view.editable || !selected.size || !selectedText(view.state).eq(selected))
    return false;
  const { tr, schema } = view.state;
  const attrs = { hint: hint || null, cipher: 'AES', length: '128' };
  // Others may have pushed the parts along meanwhile.
  for (const [index, { from, to }] of selectedParts(view.state).entries()) {
    const threads = threadsOn(view.state.doc, from, to);
    const block = schema.nodes.crypt.create({ ...attrs, ciphertext: ciphertexts[index] }, null, threads);
    const start = tr.mapping.map(from);
    tr.replaceWith(start, tr.mapping.map(to), block);
    writeBehindChip(tr, start, view.state.doc.resolve(to).marks());
  }
  view.dispatch(asLock(asUndoStep(tr.scrollIntoView())));
  return true;
}

/** The markup that a block holds; null when the pass phrase isn't the right one. */
export const unlock = ({ attrs }: Node, passphrase: string): Promise<string | null> =>
  decryptText(passphrase, attrs.ciphertext);

/** Puts what the markup holds in the place of the block; its first and last line join the text around it. */
export function restoreText(view: EditorView, end: number, markup: string): void {
  if (!lockedBefore(view, end) || !view.editable) return;
  const { tr, schema, doc } = view.state;
  // The lines of a marked passage stay in it.
  const { summary = null } = doc.resolve(end).parent.attrs;
  const blocks = Fragment.from(
    blocksOf(markup, view, end).content.map(block =>
      block.type === schema.nodes.p ? block.type.create({ ...block.attrs, summary }, block.content) : block,
    ),
  );
  const open = (edge: Node | null) => (edge?.type === schema.nodes.p ? 1 : 0);
  tr.replace(end - 1, end, new Slice(blocks, open(blocks.firstChild), open(blocks.lastChild)));
  const after = tr.mapping.map(end);
  // Others have commented on it since it was locked.
  const known = threadsOn(tr.doc, end - 1, after).map(({ attrs }) => attrs.id);
  for (const thread of threadsOn(doc, end - 1, end))
    if (!known.includes(thread.attrs.id)) tr.addMark(end - 1, after, thread, { canAddCommentMark: true });
  tr.setSelection(TextSelection.near(tr.doc.resolve(after), -1)).scrollIntoView();
  view.dispatch(asLock(asUndoStep(tr)));
}

/**
 * Unlocks the selected block, and has its markup shown or put in its place. False when the pass phrase isn't the right
 * one. By the time that it is ready another block may be selected, which stays as it is.
 */
export async function unlockSelection(
  view: EditorView,
  passphrase: string,
  show: typeof showText | typeof restoreText,
): Promise<boolean> {
  const node = lockedBefore(view, view.state.selection.to);
  const markup = node && (await unlock(node, passphrase));
  if (markup === null) return false;
  const { to } = view.state.selection;
  if (lockedBefore(view, to)?.attrs.ciphertext === node?.attrs.ciphertext) show(view, to, markup);
  return true;
}
