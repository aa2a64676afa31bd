/*
 * Turns a toolbar command into one conversion of the block at the selection. The selection is
 * first reduced to a position and, for a caret or a text range, to the block around it. That
 * block's type then decides whether the command runs as it is, for list changes, unwrapping and
 * wrapping, or whether 'convertblock' gets the position and the wanted type.
 */
import type { Node } from 'prosemirror-model';
import { AllSelection, NodeSelection, type Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { tellBlock } from '../../base/document/toldBlocks';
import { pageCommands } from '../../base/editor/pageCommands';
import { isListKind } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { isTableCell } from '../../base/tables/tableFinders';

interface Target {
  pos: number;
  /**
   * Absent for a selected node or the whole note, so neither a list change nor unwrapping applies
   * to them.
   */
  block?: Node;
}

/** A table stays one: what follows it is meant. */
function firstBlockWithText(doc: Node): number {
  let found: number | undefined;
  doc.descendants((node, pos) => {
    if (hasRole(node, 'table')) return false;
    if (found !== undefined || node.type.name === 'todolist' || !node.textContent) return found === undefined;
    found = pos;
    return false;
  });
  return found ?? 0;
}

/** The block that stands directly in the note or in a table cell, or the innermost that is more than a line. */
function blockAround({ $from }: Selection): Target {
  for (let depth = $from.depth; depth > 0; depth--) {
    const block = $from.node(depth);
    const parent = $from.node(depth - 1);
    if (isTableCell(block)) break;
    // A paragraph inside a list item is passed over and the item is returned; one directly in the
    // note or a cell is returned itself.
    if (block.type.name !== 'p' || parent.type.name === 'doc' || isTableCell(parent))
      return { pos: $from.before(depth), block };
  }
  return { pos: $from.pos };
}

function targetOf(selection: Selection, doc: Node): Target {
  if (selection instanceof NodeSelection) return { pos: selection.from };
  if (selection instanceof AllSelection) return { pos: firstBlockWithText(doc) };
  return blockAround(selection);
}

/** Makes another kind of block of the one at the caret. */
export function convertBlockFromToolbar(command: string, value: string | undefined, view: EditorView): void {
  const { selection, doc } = view.state;
  const { pos, block } = targetOf(selection, doc);
  // 'insertorderedlist' comes with 'ol' and gives 'ol'; 'codeblock' without a value names its own
  // type.
  const blockType = value || command;
  const current = block?.type.name;
  const isListChange = current === 'li' && isListKind(blockType);
  const unwraps = current === 'blockquote' && blockType === 'blockquote';
  const wraps = blockType === 'codeblock' && current !== 'codeblock' && !selection.empty;
  if (isListChange || unwraps || wraps) pageCommands().execCommand(command, null);
  else pageCommands().execCommand('convertblock', { pos: tellBlock(view, pos), blockType });
}
