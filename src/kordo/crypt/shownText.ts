import { type Node, Slice } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { inCodeblock } from '../base/blocks/codeBlocks';
import { noteLives } from '../base/editor/noteLives';
import { asUpkeep } from '../base/editor/sharedMetas';
import { markupText } from '../base/text/readableText';
import { SetAttrsStep } from '../base/views/SetAttrsStep';

/** What a pass phrase is given for. Others may make its line a heading meanwhile, but code can hold nothing locked. */
export const selectedText = ({ doc, selection: { $from, from, to } }: EditorState): Slice =>
  inCodeblock($from) ? Slice.empty : doc.slice(from, to);

/** The markup behind what revealed blocks show, by their cipher text: they show its text only. */
const revealedMarkup = new Map<string, string>();
noteLives.onEveryEnd(() => revealedMarkup.clear());

/** What a block holds that is revealed. */
export const markupShownBy = (node: Node | null): string | undefined =>
  node?.attrs.revealed ? revealedMarkup.get(node.attrs.ciphertext) : undefined;

/** The locked block that ends at a position. */
export function lockedBefore({ state: { doc } }: EditorView, end: number): Node | null {
  const node = end > 0 && end <= doc.content.size ? doc.nodeAt(end - 1) : null;
  return node?.type.name === 'crypt' ? node : null;
}

/** Shows what a block's markup says, or hides it again. None of it is part of the note, nor of its history. */
export function showText(view: EditorView, end: number, markup: string | null): void {
  const node = lockedBefore(view, end);
  if (!node) return;
  if (markup !== null) revealedMarkup.set(node.attrs.ciphertext, markup);
  else revealedMarkup.delete(node.attrs.ciphertext);
  const attrs = { ...node.attrs, plaintext: markupText(markup ?? ''), revealed: markup !== null };
  const tr = view.state.tr.step(new SetAttrsStep(end - 1, attrs));
  view.dispatch(asUpkeep(tr));
}
