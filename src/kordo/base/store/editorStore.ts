import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { createPageStore } from '../../../common/store/createPageStore';
import type { EditorAction } from './editorSlice';
import { type StoreState, slices } from './slices';

export type { StoreState } from './slices';

/** Keeps the developers' switch in storage, so that it can be found and turned on there. */
function keepSwitch(key: string): void {
  if (!localStore.getItem(key)) localStore.setItem(key, JSON.stringify(false));
}

/** The page's one store of interface state. */
export const editorStore = createPageStore<StoreState, EditorAction>(slices, error =>
  getLogger().error(error),
);

export const dispatchToStore = editorStore.dispatch;

keepSwitch('rdxLog');
try {
  if (localStore.getItem('env') === 'dev') Object.assign(window.top ?? window, { store: editorStore });
} catch {
  // In a frame of another origin there is nothing to inspect.
}
