import { type EditorState, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isEmptyParagraph } from '../../base/lists/paragraphs';
import { markerGroupAround } from '../../base/schema/markerGroupFinder';

/** Whether the caret stands in or before a block, so that an empty paragraph can follow it. */
export const canPlaceInsertBlock = ({ selection: { $anchor } }: EditorState): boolean =>
  $anchor.depth > 0 || !!$anchor.nodeAfter;

/**
 * Gives the insert menu its place: an empty paragraph with the caret, after the block at the caret. An empty
 * paragraph is that place itself, and a passage of a book note stays in one piece.
 */
export function placeInsertBlock(view: EditorView, scrollIntoView = false): boolean {
  const { state } = view;
  if (!canPlaceInsertBlock(state)) return false;
  const { tr, schema, doc } = state;
  const { $anchor } = state.selection;
  const block = $anchor.depth ? $anchor.node(1) : $anchor.nodeAfter!;
  const start = $anchor.depth ? $anchor.before(1) : $anchor.pos;
  const isEmpty = isEmptyParagraph(block);
  if (block.type.name === 'codeblock') view.focus();

  const group = markerGroupAround(doc.resolve(start + (block.isLeaf ? 0 : 1)));
  const place = group?.to ?? (isEmpty ? start : start + block.nodeSize);
  const next = doc.nodeAt(place);
  const hasPlace = group ? isEmptyParagraph(next) : isEmpty;
  if (!hasPlace) tr.insert(place, schema.nodes.p.create());
  tr.setSelection(TextSelection.create(tr.doc, place + 1));
  if (scrollIntoView) tr.scrollIntoView();
  tr.setMeta(pluginKeys.insertMenu, {
    placeHolderPos: platform.getIsMobile() ? null : place,
    menuOpened: false,
    blockPos: null,
    trigger: 'button',
  });
  view.dispatch(asUndoStep(tr));
  return true;
}
