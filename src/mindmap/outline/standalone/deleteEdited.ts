import { Editor, Transforms } from 'slate';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { isTextEmpty } from '../editing/caretPlaces';
import { dropText } from '../editing/openText';
import { deleteNode, editNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { findNodeById } from '../tree/findNodeById';
import {
  elementOfNode,
  getNextSiblingNodeBasedOn,
  getPreviousNodeBasedOn,
  parentNodeOf,
} from '../tree/shownNodes';

const { dispatch, getState } = appStore;

/** Deletes the node; writing goes on at the start of the one below, else at the end of the one above. */
export function deleteEdited(id: string): boolean {
  const element = elementOfNode(id);
  const parent = parentNodeOf(element);
  if (!parent) return false;
  const next = getNextSiblingNodeBasedOn(element)?.id;
  const previous = getPreviousNodeBasedOn(element)?.id ?? '';
  dropText();
  dispatch(deleteNode(id, parent.id));
  dispatch(editNode(next ?? previous));
  if (next)
    setTimeout(() => {
      const { editor } = getState();
      if (editor) Transforms.select(editor, Editor.start(editor, []));
    });
  return true;
}

/** Only an empty node without shown children goes; texts are never joined. */
export function pressBackspace(id: string, editor: RichTextEditor): boolean {
  const { data, selectedGroup } = getState();
  const hasChildren = Boolean(findNodeById(id, data)?.children?.length);
  if (!isTextEmpty(editor) || hasChildren || selectedGroup.size > 0 || id === data.id) return false;
  return deleteEdited(id);
}
