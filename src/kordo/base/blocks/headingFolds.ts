import type { Node, ResolvedPos, Slice } from 'prosemirror-model';
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { editorConfig } from '../config/editorConfig';
import { asUpkeep } from '../editor/sharedMetas';
import { HostNotifier } from '../host/hostNotifier';
import { SetAttrsStep } from '../views/SetAttrsStep';
import { codeBlockFor } from './codeBlocks';
import { FoldState, isFolded } from './foldedBlocks';

const isHeading = (node: Node | null | undefined): node is Node => node?.type.name === 'h';

/** The host then reads again which blocks are folded. */
export function notifyHeadingStateChanged(): void {
  if (editorConfig.getConfig().mode !== 'history') HostNotifier.send('headingStateChanged', {});
}

/** Folds or opens the heading at a position. */
export function setHeadingFold(view: EditorView, pos: number, opened: number, moveCaret = true): boolean {
  const { tr, doc } = view.state;
  const heading = pos >= 0 && pos <= doc.content.size ? doc.nodeAt(pos) : null;
  if (!isHeading(heading) || heading.attrs.opened === opened) return false;
  // Folds are no content: they don't make a note changed, nor are they undone.
  asUpkeep(tr).step(new SetAttrsStep(pos, { ...heading.attrs, opened }));
  if (moveCaret) tr.setSelection(TextSelection.create(tr.doc, pos + 1 + heading.content.size));
  const { scrollY, scrollX } = window;
  view.dispatch(tr);
  window.scrollTo(scrollX, scrollY);
  notifyHeadingStateChanged();
  return true;
}

/** Opens what hides a position: folded headings above it, and the code that it lies in. */
export function openFoldedAncestors(view: EditorView, pos: number): void {
  const { tr, doc } = view.state;
  const $pos = doc.resolve(pos);
  const code = codeBlockFor($pos, false);
  if (code && isFolded(code.node))
    tr.step(new SetAttrsStep(code.pos, { ...code.node.attrs, opened: FoldState.Open }));
  const own = $pos.depth ? $pos.node(1) : $pos.nodeAfter;
  let bound: number = isHeading(own) ? own.attrs.level : Number.POSITIVE_INFINITY;
  let start = $pos.depth ? $pos.before(1) : pos;
  for (let index = $pos.index(0) - 1; index >= 0 && bound > 1; index--) {
    const block = doc.child(index);
    start -= block.nodeSize;
    if (!isHeading(block) || block.attrs.level >= bound) continue;
    if (isFolded(block)) tr.step(new SetAttrsStep(start, { ...block.attrs, opened: FoldState.Open }));
    bound = block.attrs.level;
  }
  if (!tr.docChanged) return;
  view.dispatch(asUpkeep(tr));
  notifyHeadingStateChanged();
}

/** Where the section of the heading at `index` among `parent`'s blocks ends, by its start; null without one. */
function sectionEnd(parent: Node, index: number, start: number): number | null {
  const heading = parent.child(index);
  let end = start + heading.nodeSize;
  let next = index + 1;
  for (; next < parent.childCount; next++) {
    const block = parent.child(next);
    if (isHeading(block) && block.attrs.level <= heading.attrs.level) break;
    end += block.nodeSize;
  }
  return next === index + 1 ? null : end;
}

/** A heading with its section, selected in a transaction, and as content. */
export function selectFoldedSection(
  { doc, tr }: EditorState,
  blockId: string | null,
  heading: Node | null,
): { tr: Transaction; slice: Slice } | null {
  const find = (isMeant: (block: Node) => boolean) =>
    doc.children.findIndex(block => isHeading(block) && isMeant(block));
  // The parts of a heading that a rule or a table has parted share its name.
  let index = find(block => block === heading);
  if (index < 0 && blockId) index = find(({ attrs }) => attrs.blockId === blockId);
  if (index < 0) return null;
  const start = doc.resolve(0).posAtIndex(index);
  const end = sectionEnd(doc, index, start);
  if (end === null) return null;
  const selection = new TextSelection(doc.resolve(start), doc.resolve(end));
  return { tr: tr.setSelection(selection), slice: doc.slice(start, end) };
}

/** What is dropped on a folded heading goes behind its hidden section. */
export function dropPointAfterFoldedSection(
  $pos: ResolvedPos,
): { insertPos: number; insertTo: number } | null {
  let index = $pos.index(0);
  let start = $pos.depth ? $pos.before(1) : $pos.posAtIndex(index, 0);
  const inside = $pos.depth > 0 && isHeading($pos.node(1)) && isFolded($pos.node(1));
  if (!inside) {
    const before = $pos.depth === 0 ? $pos.nodeBefore : null;
    if (!isHeading(before) || !isFolded(before)) return null;
    index--;
    start -= before.nodeSize;
  }
  const end = sectionEnd($pos.doc, index, start);
  return end === null ? null : { insertPos: end, insertTo: end };
}
