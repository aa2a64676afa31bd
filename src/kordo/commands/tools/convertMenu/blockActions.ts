/*
 * Builds the actions of one block's menu. Each action is a closure over the node and position
 * given at creation but reads the view's state when it runs, so the two must still fit the
 * document by then. Copying and conversion to a list first move the selection to the block,
 * because what they call next works from it; other conversions go to convertBlock.
 */
import type { Node } from 'prosemirror-model';
import { NodeSelection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { getEditorInstance } from '../../../base/editor/editorInstance';
import { copyByPlatform } from '../../../base/utils/browserUtils';
import { markerGroupAround, markerKindOf } from '../markers/markerGroups';
import { convertBlock, lists } from './convertBlock';

const listCommands: { [type: string]: string } = {
  ul: 'insertunorderedlist',
  ol: 'insertorderedlist',
  todolist: 'inserttodolist',
};
const isList = (node: Node | null) => !!node && node.type.name in listCommands;

/** The nested list after an item belongs to it. */
function nestedListAfter({ state }: EditorView, node: Node, pos: number): Node | null {
  const after = state.doc.resolve(pos + node.nodeSize).nodeAfter;
  return (node.type.name === 'li' || isList(node)) && isList(after) ? after : null;
}

export function copyBlockAction(view: EditorView, node: Node, _blockType: string, pos: number) {
  return () => {
    const { tr, doc } = view.state;
    // A nested list counts as part of the item: an item at 10 of size 6 followed by a list of size
    // 12 ends at 28.
    const end = pos + node.nodeSize + (nestedListAfter(view, node, pos)?.nodeSize ?? 0);
    // Node types are selectable unless their spec says false, so an unset value counts as yes.
    const selectable = node.type.spec.selectable !== false;
    tr.setSelection(
      selectable ? NodeSelection.create(doc, pos) : TextSelection.between(doc.resolve(pos), doc.resolve(end)),
    );
    // The selection has to be in place before the copy, which is given no range of its own.
    view.dispatch(tr);
    copyByPlatform();
  };
}

export function deleteBlockAction(view: EditorView, node: Node, _blockType: string, pos: number) {
  return () => {
    const { tr, doc } = view.state;
    // A paragraph with a marker goes together with its whole group; pos + 1 resolves to a place
    // inside the block, as the group lookup expects.
    const group = markerKindOf(node) ? markerGroupAround(doc.resolve(pos + 1)) : null;
    const nested = nestedListAfter(view, node, pos);
    if (group) tr.delete(group.from, group.to);
    // The only item of a list takes the list with it.
    else tr.deleteRange(pos, pos + node.nodeSize + (nested?.nodeSize ?? 0));
    view.dispatch(asUndoStep(tr));
    view.focus();
  };
}

/** What a block's menu does: copy, delete, and turn it into another kind. */
export function blockActions(view: EditorView, node: Node, blockType: string, pos: number) {
  return {
    copy: copyBlockAction(view, node, blockType, pos),
    del: deleteBlockAction(view, node, blockType, pos),
    convert(target: string) {
      const list = listCommands[target];
      // The list commands make lists of paragraphs, and other lists of lists.
      if (!list || !['p', 'li', ...lists].includes(node.type.name))
        return convertBlock(view, node, blockType, pos, target);
      const { tr, doc } = view.state;
      // One step in from both borders, so that the selection lies within the block and the list
      // command finds its paragraphs.
      const $start = doc.resolve(pos + 1);
      const $end = doc.resolve(pos + node.nodeSize - 1);
      view.dispatch(tr.setSelection(TextSelection.between($start, $end)));
      return getEditorInstance()?.execCommand(list);
    },
  };
}
