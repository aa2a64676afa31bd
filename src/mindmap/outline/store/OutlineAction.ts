import type * as actions from './actions';
import type { OutlineState } from './OutlineState';

export type OutlineAction = ReturnType<(typeof actions)[keyof typeof actions]>;

/** One handler for each of those types, with the payload that the type's creator makes. */
export type Handlers<Type extends OutlineAction['type']> = {
  [Each in Type]: (
    state: OutlineState,
    payload: Extract<OutlineAction, { type: Each }>['payload'],
  ) => OutlineState;
};
