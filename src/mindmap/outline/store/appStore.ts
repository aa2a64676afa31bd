import { applyMiddleware, legacy_createStore, type Middleware } from 'redux';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { catchUpSelection } from '../../base/richText/typing/catchUpSelection';
import { hasFormerTexts } from '../../base/richText/typing/formerTexts';
import { placeOf, type WritingPlace } from '../../base/richText/writingPlace';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import { unsavedChanges } from '../../base/unsavedChanges';
import { findNodeById } from '../tree/findNodeById';
import { neighboursOf } from '../tree/shownNodes';
import { editNode, updateNodeContent } from './actions';
import { GLOBAL_OPERATION_ACTIONS as Global, NODE_OPERATION_ACTIONS as Node } from './actionTypes';
import type { OutlineAction } from './OutlineAction';
import { type OutlineState, treeOfNote } from './OutlineState';
import { outlineReducer } from './outlineReducer';
import { toolbarStatusOf } from './toolbarStatus';
import { writtenSteps } from './writtenText';

/** These neither change the tree nor end the writing, or do just that on purpose. */
const besideText = new Set<string>([
  ...[Node.UPDATE_NODE_CONTENT, Global.UPDATE_EDITOR, Global.CHANGE_TEXT_STATUS],
  ...[Global.INITIAL_COMMANDS, Global.INITIAL_DATA, Global.CLEANUP_DATA],
  ...[Global.CHANGE_THEME, Global.CHANGE_MARGIN, Global.FULLSCREEN, Global.EXIT_FULLSCREEN],
  ...[Global.UPDATE_USER, Global.UPDATE_AI_CONFIG, Global.UPDATE_RESOURCES_WITH_BASE],
  ...[Global.CHANGE_IMGBASE64, Global.DELETE_INITIAL_CREATION_FLAG, Global.OPEN_NODE_ICON_SELECTOR],
]);

/** What has been written goes into the tree first, as a step of its own: no change loses it. */
const takeTextIn: Middleware<object, OutlineState> = store => next => action => {
  const state = store.getState();
  const editor = besideText.has((action as OutlineAction).type) ? undefined : state.text?.editor;
  if (editor) {
    for (const value of writtenSteps(state)) store.dispatch(updateNodeContent(state.editNodeId, value));
    // The tree has these steps now.
    if (hasFormerTexts(editor)) editor.history = { undos: [], redos: [] };
  }
  return next(action);
};

/** What keys have undone in the text is redone there, whoever asks. */
const redoText: Middleware<object, OutlineState> = store => next => action => {
  const { text } = store.getState();
  const isInText = (action as OutlineAction).type === Global.REDO && text?.editor.history.redos.length;
  return isInText ? text.editor.redo() : next(action);
};

/** Where somebody was writing in a tree when it became another. */
const places = new WeakMap<MindMapRoot, Place>();
type Place = [id: string, place: WritingPlace];

/** Undo and redo lead back there: the next letter comes where it would have come then. */
const goBack: Middleware<object, OutlineState> = store => next => action => {
  const { type } = action as OutlineAction;
  const { data, editNodeId, text } = store.getState();
  const place = type === Global.CHANGE_TEXT_STATUS ? undefined : placeOf(text?.editor);
  const result = next(action);
  const state = store.getState();
  if (state.data === data) return result;
  const here: Place | undefined = place && [editNodeId, { ...place, marks: null }];
  if (here) places.set(data, here);
  // A step from a time when nobody was writing leads nowhere else.
  const isBack = type === Global.UNDO || type === Global.REDO;
  const [id, former] = (isBack && (places.get(state.data) ?? here)) || [];
  if (state.editNodeId && id && findNodeById(id, state.data))
    store.dispatch(editNode(id, { ...former!, isStep: true }));
  return result;
};

function insertedNodeOf(action: OutlineAction, { data, editNodeId }: OutlineState): string | undefined {
  if (action.type === Node.INSERT_ADJACENT_NODE && action.payload.position === 'before')
    return neighboursOf(data, action.payload.baseNodeId).previousSibling?.id;
  const insertions: string[] = [
    Node.INSERT_ADJACENT_NODE,
    Node.APPEND_CHILD_NODE,
    Node.BATCH_APPEND_CHILD_NODE,
  ];
  return insertions.includes(action.type) ? editNodeId : undefined;
}

/** Whatever is drawn anew puts the page's caret where the editor believes it: it asks the page first. */
const keepCaret: Middleware<object, OutlineState> = store => next => action => {
  const { text } = store.getState();
  if (text) catchUpSelection(text.editor);
  return next(action);
};

/** The text's own steps are older than one that the tree has taken since: that one is undone first. */
const keepOrder: Middleware<object, OutlineState> = store => next => action => {
  const { past } = store.getState();
  const result = next(action);
  const state = store.getState();
  const isOwnText = (action as OutlineAction).type === Node.UPDATE_NODE_CONTENT;
  if (state.text && state.past !== past && !isOwnText) state.text.editor.history = { undos: [], redos: [] };
  return result;
};

/** The page follows the count and the node being edited, and the host learns what a new node can do. */
const announce: Middleware<object, OutlineState> = store => next => action => {
  const before = store.getState();
  const result = next(action);
  const state = store.getState();
  const { eventManager, editNodeId } = state;
  (globalThis as { nodeAmount?: number }).nodeAmount = state.nodeAmount;
  const inserted = state.data !== before.data && insertedNodeOf(action as OutlineAction, state);
  if (inserted) eventManager?.dispatch('toolbarStatus', toolbarStatusOf(state, inserted));
  if (editNodeId && editNodeId !== before.editNodeId)
    before.eventManager?.dispatch('editedNodeChanged', editNodeId);
  return result;
};

/** These two bring the host's tree or take it away: that is nothing that the user has done. */
const notByUser = new Set<string>([Global.INITIAL_DATA, Global.CLEANUP_DATA]);

function reduceAndNote(state: OutlineState | undefined, action: OutlineAction): OutlineState {
  const next = outlineReducer(state, action);
  if (!state || notByUser.has(action.type)) return next;
  // The tree may never hear of words that the host has been given and that are then taken back.
  if (action.type === Global.CHANGE_TEXT_STATUS) unsavedChanges.note(state.editNodeId, 'name', 'html');
  const [before, after] = [state, next].map(treeOfNote);
  if (before !== after) unsavedChanges.noteChange(walkTree(before), after);
  return next;
}

/** The outline's state: one for the page, whichever outline it shows. */
export const appStore = legacy_createStore(
  reduceAndNote,
  applyMiddleware(keepCaret, redoText, takeTextIn, goBack, keepOrder, announce),
);

/** The editor of the node that is being written. */
export const openEditor = (): RichTextEditor | undefined => appStore.getState().text?.editor;
