import { deepEqual } from '../../../common/data/deepEqual';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { shownOrAbove } from '../../base/tree/walkTree';
import type { OutlineState } from './OutlineState';

const historyLimit = 100;

/** A changed tree is never changed again, so keeping it is all that a step back needs. */
export function withTree(state: OutlineState, data: MindMapRoot, isUndoable = true): OutlineState {
  // A node that was dropped where it stood leaves no step behind. Unchanged branches are the same objects.
  if (deepEqual(data, state.data)) return state;
  const past = isUndoable ? [...state.past.slice(1 - historyLimit), state.data] : state.past;
  return { ...state, data, past, future: isUndoable ? [] : state.future };
}

/** The editor's text no longer counts; if the node is still being written, its text is read anew. */
export const withTextClosed = (state: OutlineState): OutlineState => ({
  ...state,
  text: undefined,
  closedTexts: state.closedTexts + 1,
});

/** Goes to the latest tree of one list. Writing goes on where it was, or above it. */
export function step(state: OutlineState, from: 'past' | 'future', to: 'past' | 'future'): OutlineState {
  const data = state[from].at(-1);
  if (!data) return state;
  return {
    ...withTextClosed(state),
    data,
    [from]: state[from].slice(0, -1),
    [to]: [...state[to], state.data],
    editNodeId: shownOrAbove(state.editNodeId, state.data, data) ?? '',
    selectedGroup: new Set(),
    isAllNodesSelected: false,
  };
}
