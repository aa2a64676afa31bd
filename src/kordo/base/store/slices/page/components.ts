/*
 * Keeps the state of such widgets under one action type, which names the widget and carries a
 * patch for it. The two counter creators each send one field, so showing the counter and counting
 * do not disturb each other.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

/** States of the widgets that load when they are first shown, by widget name. */
export interface ComponentsState {
  counter: { show: boolean; count: number };
}

export const UPDATE_COMPONENT = 'UPDATE_COMPONENT';
export const showCounter = (show: boolean) => action(UPDATE_COMPONENT, { name: 'counter', data: { show } });
export const updateCounter = (count: number) =>
  action(UPDATE_COMPONENT, { name: 'counter', data: { count } });

const initialState: ComponentsState = { counter: { show: false, count: 0 } };

export const components: Reducer<ComponentsState> = editorSlice(() => initialState, {
  // With `{ show: true, count: 5 }`, a patch of `{ count: 6 }` gives `{ show: true, count: 6 }`.
  [UPDATE_COMPONENT]: (state, { name, data }: { name: keyof ComponentsState; data: object }) => ({
    ...state,
    [name]: { ...state[name], ...data },
  }),
});
