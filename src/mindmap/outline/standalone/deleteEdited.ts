import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { isTextEmpty } from '../editing/caretPlaces';
import { handleDeleteNode, removeNode } from '../editing/nodeChanges';
import { editNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { checkChildrenExist, findNodeById } from '../tree/findNodeById';
import { getNextSiblingNodeBasedOn, getPreviousNodeBasedOn } from '../tree/shownNodes';

const { dispatch, getState } = appStore;

/** Deletes the node; writing goes on at the start of the one below, else at the end of the one above. */
export function deleteEdited(id: string, { keepsRemark = false } = {}): boolean {
  const { data } = getState();
  const next = getNextSiblingNodeBasedOn(data, id);
  if (!next) return handleDeleteNode(id, { keepsRemark });
  removeNode(id, { heirId: keepsRemark ? getPreviousNodeBasedOn(data, id)?.id : undefined });
  dispatch(editNode(next.id, 'start'));
  return true;
}

/** Only an empty node without children goes; texts are never joined. */
export function handlePressDelete(id: string, editor: RichTextEditor): boolean {
  const node = findNodeById(id, getState().data);
  if (!node || !isTextEmpty(editor) || checkChildrenExist(node)) return false;
  return deleteEdited(id, { keepsRemark: true });
}
