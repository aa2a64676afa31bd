import type { Node } from 'prosemirror-model';
import { NodeSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { platform } from '../config/platform';
import { pluginKeys } from '../editor/pluginKeys';
import { copyByPlatform } from '../page/browsers';
import { stayInCell } from '../tables/stayInCell';
import { beginAt } from '../writer/beginAt';
import { lendSelection } from '../writer/lendSelection';
import { ChangeAttrStep } from './ChangeAttrStep';

/** A block as its menus know it. The note changes while they are open: it is looked up when something is chosen. */
export interface BlockPlace {
  readonly view: EditorView;
  readonly getPos: () => number | undefined;
}

/** Nothing once the block has left the note. */
export function blockAt({ view, getPos }: BlockPlace): { pos: number; node: Node } | null {
  const pos = getPos();
  const node = pos === undefined ? null : view.state.doc.nodeAt(pos);
  return pos !== undefined && node?.isBlock ? { pos, node } : null;
}

/** For a handle or a menu: who writes on after that doesn't mean to replace the block. */
export function selectBlock(place: BlockPlace): boolean {
  const found = blockAt(place);
  if (!found) return false;
  const { tr, doc } = place.view.state;
  place.view.dispatch(tr.setSelection(NodeSelection.create(doc, found.pos)));
  return true;
}

/** Who has opened a block, or plays it, and writes on doesn't ask for it to be replaced. */
export function spareBlock(view: EditorView): void {
  if (pluginKeys.chosenBlock.getState(view.state))
    view.dispatch(view.state.tr.setMeta(pluginKeys.chosenBlock, false));
}

/** The page's selection is copied, which else follows the note's only while somebody writes there. */
export function copyBlock(place: BlockPlace, copy: () => void = copyByPlatform): void {
  const { view } = place;
  beginAt(place);
  const field = fieldInUse();
  const isWriting = !!field || view.dom.contains(document.activeElement);
  lendSelection(view, view.state.selection, field);
  if (!selectBlock(place)) return;
  // A note that is only read has no focus: it owns the page's selection while that lies in it.
  if (!view.editable) getSelection()?.collapse(view.dom, 0);
  view.focus();
  copy();
  // No phone brings up its keyboard for this.
  if (platform.getIsMobile() && !isWriting) view.dom.blur();
}

export function deleteBlock(place: BlockPlace): void {
  const { view } = place;
  const found = blockAt(place);
  if (!found || !view.editable) return;
  // Who has only read so far goes on here, and isn't led away by taking it back.
  if (document.activeElement === document.body) selectBlock(place);
  const tr = view.state.tr.delete(found.pos, found.pos + found.node.nodeSize);
  view.dispatch(stayInCell(tr, view.state));
}

/** Changes some attributes of a node. Undo takes back these alone. */
export function changeAttrs(tr: Transaction, pos: number, change: Node['attrs']): Transaction {
  const before = tr.doc.nodeAt(pos)!.attrs;
  for (const [name, value] of Object.entries(change))
    if (value !== before[name]) tr.step(new ChangeAttrStep(pos, name, before[name], value));
  return tr;
}

/** Changes some attributes of the block; the others stay as the note has them now. False when it couldn't. */
export function setBlockAttrs(place: BlockPlace, change: Node['attrs']): boolean {
  const { view } = place;
  const found = blockAt(place);
  if (!found || !view.editable) return false;
  view.dispatch(changeAttrs(view.state.tr, found.pos, change));
  return true;
}
