import type { Node } from 'prosemirror-model';
import {
  AllSelection,
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { codeBlockAround, codeBlockFor, isInCodeBlckTool } from '../../base/blocks/codeBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { eventBus } from '../../base/config/eventBus';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { selectForReader } from '../../base/editor/selectForReader';
import { asNoChange } from '../../base/editor/sharedMetas';
import { contextMenuTracker } from '../../base/page/contextMenuTracker';
import { anchorChildNode } from '../../base/page/domNodes';
import { findTextInput, isInsideTextInput } from '../../base/page/textFields';
import { hasRole } from '../../base/schema/nodeRoles';

export const selectAllCommand: CommandModule = {
  execCommand({ state: { selection, doc, tr }, dispatch, view }) {
    if (!dispatch) return true;
    const codeBlock = codeBlockAround(selection.$anchor);
    const { activeElement } = document;
    if (isInsideTextInput(activeElement)) (activeElement as HTMLInputElement).select?.();
    // A caret in code that nobody is writing in, as in a note just opened, stands for the note.
    else if (codeBlock !== undefined && activeElement?.closest('.cm-editor'))
      eventBus.trigger('codeblockCtrlA', codeBlock);
    else if (view.editable) dispatch(tr.setSelection(new AllSelection(doc)));
    else selectForReader(view);
    return true;
  },
};

interface SelectionRequest {
  anchor: number;
  head: number;
  type?: string;
  focus?: boolean;
}

function select(tr: Transaction, { anchor, head, type = '' }: SelectionRequest): Transaction {
  const start = Math.min(anchor, head);
  // An end between two blocks goes to the text beside it.
  const text = (from: number, to: number) =>
    tr.setSelection(TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to)));
  if (type && type !== 'node') return text(anchor, head);
  const node = tr.doc.nodeAt(start);
  if (type !== 'node') {
    // The end of a line, where the caret stands most of the time.
    if (!node && tr.doc.resolve(start).parent.isTextblock) return text(anchor, head).scrollIntoView();
    if (!node) return tr;
    if (node.isTextblock) return text(start + 1, Math.max(anchor, head, start + 1)).scrollIntoView();
    if (node.isText) return text(anchor, head).scrollIntoView();
  }
  return tr.setSelection(NodeSelection.create(tr.doc, start)).scrollIntoView();
}

export const selectionCommand: CommandModule<SelectionRequest> = {
  execCommand({ value, state: { tr }, dispatch, view }) {
    if (!dispatch) return true;
    if (!value) return false;
    dispatch(select(tr, value));
    if (value.focus) view.focus();
    return true;
  },
  queryCommandValue: ({
    state: {
      selection: { anchor, head },
    },
  }) => ({ anchor, head }),
};

const noteEnd = (doc: Node) =>
  Selection.findFrom(doc.resolve(doc.content.size), -1, true) ?? Selection.atEnd(doc);

export const selectEndCommand: CommandModule = {
  execCommand({ state: { tr, doc }, dispatch }) {
    dispatch?.(tr.setSelection(noteEnd(doc)).scrollIntoView());
    return true;
  },
};

/** Puts the caret at the note's end and closes the popovers that belong to a selection. */
export function clearSelection(view: EditorView): boolean {
  const { tr, doc } = view.state;
  tr.setSelection(noteEnd(doc));
  const { link, crypt, bookmark, baiduMap } = pluginKeys;
  for (const key of [link, crypt, bookmark, baiduMap]) tr.setMeta(key, { clearSelection: true });
  // Nobody writes there yet: a last section that is folded opens when the focus comes.
  view.dispatch(view.hasFocus() ? tr : asNoChange(tr));
  return true;
}

export const clearSelectionCommand: CommandModule = {
  execCommand: ({ dispatch, view }) => !dispatch || clearSelection(view),
};

export const caretLocationCommand: CommandModule<{ x?: number | string; y?: number | string }> = {
  execCommand({ value, state: { tr, doc }, dispatch, view }) {
    const x = Number.parseInt(String(value?.x), 10);
    const y = Number.parseInt(String(value?.y), 10);
    if (Number.isNaN(x) || Number.isNaN(y)) return false;
    if (!dispatch) return true;
    const found = view.posAtCoords({ left: x, top: y });
    if (found) tr.setSelection(Selection.near(doc.resolve(found.pos), -1));
    dispatch(tr.setMeta(pluginKeys.caretLocation, { coords: { x, y } }));
    return true;
  },
};

function elementAtMouse(): Element | null {
  const { clientX, clientY } = contextMenuTracker.getPos();
  return document.elementFromPoint(clientX ?? -1, clientY ?? -1);
}

/** The place for a caret at the pointer; from a table row or cell it moves into the text beside it. */
function positionAtMouse({ doc }: EditorState, view: EditorView): number | undefined {
  const { clientX, clientY } = contextMenuTracker.getPos();
  if (clientX === null || clientY === null) return;
  let pos = view.posAtCoords({ left: clientX, top: clientY })?.pos;
  if (pos === undefined) return;
  let $pos = doc.resolve(pos);
  if ($pos.parent.type.name === 'tr') {
    pos += $pos.nodeBefore ? -1 : 1;
    $pos = doc.resolve(pos);
  }
  if (hasRole($pos.parent, 'cell')) {
    if ($pos.nodeBefore?.type.name === 'p') pos--;
    else if ($pos.nodeAfter?.type.name === 'p') pos++;
  }
  return pos;
}

export const setRangeInMouseCommand: CommandModule = {
  execCommand({ state, dispatch, view }) {
    const pos = positionAtMouse(state, view);
    if (pos === undefined) return false;
    // The press has put the caret into code itself, where no place of the note is known.
    const code = codeBlockFor(state.selection.$head, false);
    if (code && (view.nodeDOM(code.pos) as Element | null)?.contains(elementAtMouse())) return true;
    if (dispatch) view.dispatch(state.tr.setSelection(Selection.near(state.doc.resolve(pos))));
    return true;
  },
};

/** Whether anything is selected, in the note or in a field of the page. */
export const hasSelectionCommand: CommandModule = {
  queryCommandValue({ state }) {
    const selection = document.getSelection();
    const anchor = anchorChildNode(selection) ?? document.activeElement;
    if (isInCodeBlckTool(selection)) return !!selection?.toString();
    if (isInsideTextInput(anchor)) {
      const field = findTextInput(anchor);
      return !!field && field.selectionStart !== field.selectionEnd;
    }
    return !state.selection.empty;
  },
};
