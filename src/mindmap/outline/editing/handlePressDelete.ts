/*
 * Decides whether Backspace changes the tree or the block before the editor deletes any text. The
 * cases come in a fixed order: icons on a desktop client, then a list that turns into a paragraph,
 * then the node itself, deleted if empty or else joined to the one above. True means the key is
 * used up.
 */
import { type Element, Range } from 'slate';
import { isDesktopClient } from '../../base/platform';
import { isListType, setLineType } from '../../base/richText/lists';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { deleteNodeIcon } from '../store/actions';
import { appStore } from '../store/appStore';
import { checkChildrenExist, findNodeById } from '../tree/findNodeById';
import { isAtStart, isTextEmpty } from './caretPlaces';
import { handleBackspaceContentNotEmpty, handleDeleteNode } from './nodeChanges';

function isAtListStart(editor: RichTextEditor): boolean {
  const { selection } = editor;
  if (!selection || Range.isExpanded(selection) || selection.anchor.offset > 0) return false;
  // At offset 0, path [0, 0, 0] is a list's very start, but [0, 1, 0] is its second item and gives
  // false.
  const [block, item, text] = selection.anchor.path;
  return item === 0 && text === 0 && isListType((editor.children[block] as Element).type);
}

/** What Backspace does at the start of a text. False leaves the key to the editor. */
export function handlePressDelete(id: string, editor: RichTextEditor): boolean {
  const { platform, selectedGroup, data } = appStore.getState();
  const node = findNodeById(id, data);
  if (!node) return false;
  const isStart = isAtStart(editor);
  if (isStart && node.icons?.length && isDesktopClient(platform)) {
    appStore.dispatch(deleteNodeIcon(id));
    return true;
  }
  if (isAtListStart(editor)) {
    setLineType(editor, 'paragraph');
    return true;
  }
  if (!isStart || selectedGroup.size > 0 || id === data.id || checkChildrenExist(node)) return false;
  if (isTextEmpty(editor)) return handleDeleteNode(id, { keepsRemark: true });
  const { relatedUrl, relatedImage } = node;
  // A link or an image keeps the node from being joined.
  return !relatedUrl?.url && !relatedImage?.hash && handleBackspaceContentNotEmpty(id, editor);
}
