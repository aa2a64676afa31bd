/*
 * Handles the actions that concern the whole outline: loading and clearing it, its settings, the
 * status of the open text, undo and redo, and pasting. Handlers take the state and a payload and
 * return the next state, leaving the one they got untouched. Plain settings go through merge. A
 * paste goes through withTree, which records it as one step, while step moves between the past and
 * future lists.
 */
import { merge } from '../../../common/store/slice';
import { insertNodes } from '../tree/treeEdits';
import { GLOBAL_OPERATION_ACTIONS as Global } from './actionTypes';
import { step, withTree } from './history';
import type { Handlers } from './OutlineAction';
import { initialState, treeOfNote } from './OutlineState';

/** What concerns the outline as a whole. */
export const globalHandlers: Handlers<Global> = {
  // The payload is spread last, so a field reset here still takes the payload's value if the
  // payload names it.
  [Global.INITIAL_DATA]: (state, fields) => ({
    ...state,
    // Steps and selections of the tree before would lead back into it.
    unchangedData: undefined,
    past: [],
    future: [],
    editNodeId: '',
    selectedGroup: new Set(),
    isAllNodesSelected: false,
    ...fields,
  }),
  [Global.INITIAL_COMMANDS]: merge,
  [Global.CLEANUP_DATA]: initialState,
  [Global.CHANGE_THEME]: merge,
  [Global.CHANGE_MARGIN]: merge,
  [Global.CHANGE_IMGBASE64]: (state, imgBase64) => merge(state, { imgBase64 }),
  [Global.CHANGE_READONLY_STATUS](state, readonly) {
    if (readonly === state.readonly) return state;
    // Folding in a read-only note changes data and keeps the tree from before in unchangedData, so
    // the switch starts from treeOfNote and clears that field.
    const next = { ...state, readonly, data: treeOfNote(state), unchangedData: undefined };
    // Writing resumes at the place that INTERRUPT_WRITING remembered. If there is none, spreading
    // undefined adds nothing.
    return readonly ? next : { ...next, ...state.interrupted, interrupted: undefined };
  },
  [Global.FULLSCREEN]: state => merge(state, { isFullscreen: true }),
  [Global.EXIT_FULLSCREEN]: state => merge(state, { isFullscreen: false }),
  [Global.UPDATE_USER]: (state, user) => ({ ...state, user: { ...state.user, ...user } }),
  [Global.UPDATE_EDITOR]: (state, text) => ({ ...state, text: { ...text, isWritten: false, writings: 0 } }),
  // A call with changed html and then one with the stored html leave isWritten false, but writings
  // has still risen by 2.
  [Global.CHANGE_TEXT_STATUS](state, html) {
    const { text } = state;
    if (!text) return state;
    const { stored, writings } = text;
    return { ...state, text: { ...text, isWritten: html !== stored, writings: writings + 1 } };
  },
  [Global.UPDATE_AI_CONFIG]: (state, config) => ({ ...state, aiConfig: { ...state.aiConfig, ...config } }),
  [Global.OPEN_NODE_ICON_SELECTOR]: (state, isOpenNodeIconSelector) =>
    merge(state, { isOpenNodeIconSelector }),
  [Global.UPDATE_RESOURCES_WITH_BASE]: (state, resourcesBaseUrlList) => ({ ...state, resourcesBaseUrlList }),
  [Global.SHOW_HIGHLIGHT_BAR]: state => ({
    ...state,
    highlightBar: { ...state.highlightBar, visible: true },
  }),
  [Global.HIDE_HIGHLIGHT_BAR]: state => ({
    ...state,
    highlightBar: { visible: false, searches: state.highlightBar.searches + 1 },
  }),
  // This doesn't go through withTree, so dropping the flag records no step to undo.
  [Global.DELETE_INITIAL_CREATION_FLAG](state) {
    const { initCreated, ...data } = state.data;
    return initCreated === undefined ? state : { ...state, data };
  },
  [Global.UNDO]: state => step(state, 'past', 'future'),
  [Global.REDO]: state => step(state, 'future', 'past'),
  [Global.PASTE]: (state, { parentNodeId, data, position }) =>
    withTree(state, insertNodes(state.data, parentNodeId, position, data)),
};
