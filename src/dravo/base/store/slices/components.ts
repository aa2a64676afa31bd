import { sliceReducer } from '../../../../common/store/slice';

interface Components {
  counter: { show: boolean; count: number };
}

export const components = sliceReducer<Components>(() => ({ counter: { show: false, count: 0 } }), {
  UPDATE_COMPONENT: (state, { name, data }: { name: keyof Components; data: object }) => ({
    ...state,
    [name]: { ...state[name], ...data },
  }),
});
