/*
 * Keeps the state of small parts by name. An update changes only the given fields of the named
 * one.
 */
import { pageSlice } from '../pageSlice';

interface Components {
  counter: { show: boolean; count: number };
}

export const components = pageSlice<Components>(() => ({ counter: { show: false, count: 0 } }), {
  UPDATE_COMPONENT: (state, { name, data }: { name: keyof Components; data: object }) => ({
    ...state,
    [name]: { ...state[name], ...data },
  }),
});
