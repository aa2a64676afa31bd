import { type Action, type ActionsMadeBy, sliceMaker } from '../../../common/store/slice';
import type * as actions from './actions';

/** All that can be dispatched: what the creators make, and one action that has none. */
export type EditorAction =
  | ActionsMadeBy<typeof actions>
  | Action<typeof actions.UPDATE_BOOKMARK_POPOVER, Partial<actions.BookmarkPopoverState>>;

/** A handler gets the payload that the action's creator gives. The slice names its type: `Reducer<State>`. */
export const editorSlice = sliceMaker<EditorAction>();
