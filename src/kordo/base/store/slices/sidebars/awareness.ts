import { action, type Reducer, replace } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface CollaboratorCursor {
  anchor: number;
  head: number;
  color: string;
  name: string;
  /** In page coordinates. */
  coords: { left: number; height: number; top: number };
}

/** Cursors by client id. Whoever changes it stores a new map. */
export type AwarenessState = ReadonlyMap<number, CollaboratorCursor>;

export const SET_AWARENESS_DATA = 'SET_AWARENESS_DATA';
/** Handled by no slice. */
export const SET_COLOR = 'SET_COLOR';

export const setAwarenessData = (payload: AwarenessState) => action(SET_AWARENESS_DATA, payload);

const initialState: AwarenessState = new Map();

export const awareness: Reducer<AwarenessState> = editorSlice(() => initialState, {
  [SET_AWARENESS_DATA]: replace,
  [RESET_CONTEXT]: () => initialState,
});
