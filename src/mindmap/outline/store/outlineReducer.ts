import { merge } from '../../../common/store/slice';
import { countNodeAmount, findNodeById } from '../tree/findNodeById';
import { GLOBAL_OPERATION_ACTIONS as Global } from './actionTypes';
import { capabilitiesOf } from './capabilities';
import { globalHandlers } from './globalHandlers';
import { withTextClosed } from './history';
import { nodeHandlers } from './nodeHandlers';
import type { OutlineAction } from './OutlineAction';
import { initialState, type OutlineState, treeOfNote } from './OutlineState';

const handlers = { ...globalHandlers, ...nodeHandlers };

/** Only what is shown and may be changed is being edited. */
function withSoundEditing(state: OutlineState): OutlineState {
  const { editNodeId, editFocus, data } = state;
  if (!editNodeId) return state;
  const node = findNodeById(editNodeId, data);
  const isThere = editFocus === 'image' ? node?.relatedImage : node;
  return isThere && !state.readonly ? state : merge(state, { editNodeId: '' });
}

/** The outline's whole state. What follows from the tree and the node being written is kept in step. */
export function outlineReducer(
  state: OutlineState = initialState(),
  { type, payload }: OutlineAction,
): OutlineState {
  if (!Object.hasOwn(handlers, type)) return state;
  let next = handlers[type](state, payload as never);
  if (type === Global.CLEANUP_DATA) return next;
  // The one door of all changes: only the host's own tree gets into a read-only note.
  if (state.readonly && treeOfNote(next) !== treeOfNote(state) && type !== Global.INITIAL_DATA) return state;

  const isTreeSame = next.data === state.data;
  const isEditingSame = () => next.editNodeId === state.editNodeId && next.editFocus === state.editFocus;
  if (isTreeSame && isEditingSame() && next.readonly === state.readonly) return next;
  next = withSoundEditing(next);
  if (!isEditingSame()) next = withTextClosed(next);
  const isEditing = Boolean(next.editNodeId);
  return {
    ...next,
    nodeAmount: isTreeSame ? next.nodeAmount : countNodeAmount(next.data) - (next.isStandalone ? 0 : 1),
    toolbar: {
      ...capabilitiesOf(next.data, next.editNodeId),
      couldAddNodeIcon: isEditing,
      couldInsertSomething: isEditing,
      couldAddLink: isEditing,
      couldAI: isEditing,
    },
  };
}
