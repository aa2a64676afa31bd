import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state';
import { replaceBlocks } from '../base/document/replaceBlocks';

interface Cut {
  html: string;
  whole: Node;
  end: number;
  caret: Selection;
}

/** By the document that the cut left: any later change forgets it. */
const cuts = new WeakMap<Node, Cut>();

export function rememberCut(html: string, before: EditorState, after: EditorState): void {
  if (html && after.doc !== before.doc)
    cuts.set(after.doc, { html, whole: before.doc, end: before.selection.to, caret: after.selection });
}

/** The block beside a cut isn't left selected: the next paste would take its place. */
export function caretBeside(tr: Transaction): Transaction {
  const { selection } = tr;
  if (!(selection instanceof NodeSelection)) return tr;
  const caret = Selection.findFrom(selection.$from, -1, true) ?? Selection.findFrom(selection.$to, 1, true);
  if (caret) return tr.setSelection(caret);
  const end = tr.doc.content.size;
  tr.insert(end, tr.doc.type.schema.nodes.p.create());
  return tr.setSelection(Selection.atEnd(tr.doc));
}

/**
 * A clipboard holds the lines of an item, cell or callout without what was around them. Pasted where they
 * have just been cut, they get that back.
 */
export function putCutBack({ doc, selection, tr }: EditorState, html: string): Transaction | null {
  const cut = cuts.get(doc);
  if (!cut || !selection.eq(cut.caret) || !html.includes(cut.html)) return null;
  replaceBlocks(tr, cut.whole.children);
  return tr.setSelection(Selection.near(tr.doc.resolve(cut.end), -1)).scrollIntoView();
}
