import type { Mark, Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { NoteLife } from '../../common/note/NoteLife';
import { asUndoStep } from '../base/commands/undoSteps';
import { removeSelected } from '../base/document/deleteText';
import { replaceBlocks } from '../base/document/replaceBlocks';
import { changedSpan } from '../base/document/selectionRanges';
import { noteLives } from '../base/editor/noteLives';
import { asCut, asPaste } from '../base/editor/sharedMetas';
import { hasRole } from '../base/schema/nodeRoles';
import { stayInCell } from '../base/tables/stayInCell';

interface Cut {
  html: string;
  whole: Node;
  end: number;
  caret: Selection;
}

/** By the document that the cut left: any later change forgets it. */
const cuts = new WeakMap<Node, Cut>();

interface Letter {
  pos: number;
  text: string;
  comments: readonly Mark[];
}

/** What was commented in the last cut: no clipboard holds comments. */
let commented:
  | { html: string; letters: Letter[]; blocks: Node[]; note: NoteLife; isPasted?: boolean }
  | undefined;

const commentsOn = ({ attrs }: Node): { id: string }[] => (Array.isArray(attrs.comment) ? attrs.comment : []);

interface Stretch {
  from: number;
  to: number;
}

/** Selected cells are a stretch each, and the one that was selected last comes first. */
const selectedStretches = ({ ranges }: Selection): Stretch[] =>
  ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos })).sort((a, b) => a.from - b.from);

/** The pictures, files and cards that stand whole there. Of a line its words are commented on: a paste may part one. */
function blocksIn(doc: Node, stretches: readonly Stretch[]): { node: Node; pos: number }[] {
  const blocks: { node: Node; pos: number }[] = [];
  for (const { from, to } of stretches)
    doc.nodesBetween(from, to, (node, pos) => {
      const isBlock = 'comment' in node.attrs && !hasRole(node, 'line');
      if (isBlock && pos >= from && pos + node.nodeSize <= to) blocks.push({ node, pos });
    });
  return blocks;
}

function lettersIn(doc: Node, stretches: readonly Stretch[]): Letter[] {
  const letters: Letter[] = [];
  for (const { from, to } of stretches)
    doc.nodesBetween(from, to, ({ type, marks, text = type.name === 'crypt' ? '\ufffc' : '' }, pos) => {
      if (!text) return;
      const comments = marks.filter(({ type }) => type.name === 'comment');
      for (let i = Math.max(from - pos, 0); i < Math.min(text.length, to - pos); i++)
        letters.push({ pos: pos + i, text: text[i].replace('\u00a0', ' '), comments });
    });
  return letters;
}

function rememberCut(html: string, before: EditorState, after: EditorState): void {
  if (!html || after.doc === before.doc) return;
  cuts.set(after.doc, { html, whole: before.doc, end: before.selection.to, caret: after.selection });
  const stretches = selectedStretches(before.selection);
  const blocks = blocksIn(before.doc, stretches).map(({ node }) => node);
  const letters = lettersIn(before.doc, stretches);
  const isCommented =
    letters.some(({ comments }) => comments.length) || blocks.some(block => commentsOn(block).length);
  commented = isCommented ? { html, letters, blocks, note: noteLives.current } : undefined;
}

/** The paste may be taken back, and made elsewhere. A shared note knows its words itself. */
function keepForNextPaste(): void {
  if (commented) commented = { ...commented, letters: [], isPasted: true };
}

/**
 * Commented words and blocks that are cut, and pasted elsewhere in their note, take their comments along: to one place.
 * The change has pasted them, unless they are in selected cells.
 */
export function bringComments(view: EditorView, tr: Transaction, html: string, cells?: CellSelection): void {
  if (!commented || commented.note !== noteLives.current || !html.includes(commented.html)) return;
  const stretches = cells ? selectedStretches(cells) : [changedSpan(tr) ?? { from: 0, to: 0 }];
  const [{ from, to }] = stretches;
  if (from >= to || hasRole(tr.doc.resolve(from).parent, 'code')) return;
  const isThere = (id: string) => view.someProp('threadState', stateOf => stateOf(id)) !== 'deleted';
  const { letters, blocks, isPasted } = commented;
  // Elsewhere, cells come in a table of their own.
  const pastedBlocks = blocksIn(tr.doc, stretches).filter(({ node }) =>
    blocks.some(({ type }) => type === node.type),
  );
  const all = isPasted ? blocksIn(tr.doc, [{ from: 0, to: tr.doc.content.size }]) : [];
  const shown = new Set(all.flatMap(({ node }) => commentsOn(node).map(({ id }) => id)));
  if (pastedBlocks.map(({ node }) => node.type.name).join() === blocks.map(({ type }) => type.name).join())
    for (const [i, block] of blocks.entries()) {
      const comments = commentsOn(block).filter(({ id }) => isThere(id) && !(isPasted && shown.has(id)));
      if (comments.length) tr.setNodeAttribute(pastedBlocks[i].pos, 'comment', comments);
    }
  const textOf = (letters: Letter[]) => letters.map(({ text }) => text).join('');
  const pasted = lettersIn(tr.doc, stretches);
  const start = textOf(pasted).indexOf(textOf(letters));
  if (start < 0) return;
  for (let i = 0, end = 0; i < letters.length; i = end) {
    const { comments } = letters[i];
    const { pos } = pasted[start + i];
    const goesOn = (next: number) =>
      letters[next]?.comments === comments && pasted[start + next].pos === pos + next - i;
    for (end = i + 1; goesOn(end); ) end++;
    for (const mark of comments.filter(({ attrs }) => isThere(attrs.id)))
      tr.addMark(pos, pos + end - i, mark, { canAddCommentMark: true });
  }
  keepForNextPaste();
}

/**
 * Cells that were cut stay selected: what is pasted next goes over them, and not over their neighbours. The block beside a
 * cut isn't left selected, unless it is all that its cell holds.
 */
function selectAfterCut(tr: Transaction, before: EditorState): Transaction {
  if (before.selection instanceof CellSelection)
    return tr.setSelection(before.selection.map(tr.doc, tr.mapping));
  const { selection } = stayInCell(tr, before);
  if (!(selection instanceof NodeSelection) || hasRole(selection.$from.parent, 'cell')) return tr;
  const caret = Selection.findFrom(selection.$from, -1, true) ?? Selection.findFrom(selection.$to, 1, true);
  if (caret) return tr.setSelection(caret);
  const end = tr.doc.content.size;
  tr.insert(end, tr.doc.type.schema.nodes.p.create());
  return tr.setSelection(Selection.atEnd(tr.doc));
}

/** Takes out what has just been copied. */
export function cutSelected(view: EditorView, html: string, dispatch = view.dispatch): void {
  const { state } = view;
  const { tr } = state;
  removeSelected(tr);
  dispatch(asCut(asUndoStep(selectAfterCut(tr, state))).scrollIntoView());
  rememberCut(html, state, view.state);
}

/**
 * A clipboard holds the lines of an item, cell or callout without what was around them. Pasted where they
 * have just been cut, they get that back.
 */
export function putCutBack({ doc, selection, tr }: EditorState, html: string): Transaction | null {
  const cut = cuts.get(doc);
  if (!cut || !selection.eq(cut.caret) || !html.includes(cut.html)) return null;
  keepForNextPaste();
  replaceBlocks(tr, cut.whole.children);
  return asPaste(tr.setSelection(Selection.near(tr.doc.resolve(cut.end), -1))).scrollIntoView();
}
