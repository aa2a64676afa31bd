/*
 * Holds the one current toast. Dispatching createToast stores the record under a fresh id and
 * returns that id, which an update must carry; a newer toast pushes out the older one without any
 * cleanup.
 */
import type { CSSProperties } from 'react';
import { action, type DeferredAction, type Reducer } from '../../../../../common/store/slice';
import { uniqueKey } from '../../../../../common/store/uniqueKey';
import { editorSlice } from '../../editorSlice';

export interface ToastRecord {
  /** "error", "success", "warning"; any other kind is plain. */
  type?: string;
  messageText?: string;
  actionText?: string;
  actionCallback?: () => void;
  /** In seconds. */
  timeout?: number;
  style?: CSSProperties;
  [member: string]: unknown;
}

export interface Toast extends ToastRecord {
  id: string;
}

export interface ToastState {
  /** The one current toast, by its id. */
  toasts: Record<string, Toast>;
}

export const CREATE_TOAST = 'CREATE_TOAST';
export const UPDATE_TOAST = 'UPDATE_TOAST';
export const CLEANUP_TOAST = 'CLEANUP_TOAST';

export const toastCreated = (toast: Toast) => action(CREATE_TOAST, { toast });
export const createToast =
  (record: ToastRecord = {}): DeferredAction<string> =>
  dispatch => {
    const id = uniqueKey();
    // The id comes after the spread because a record may have any member, and an id of its own
    // would otherwise win.
    dispatch(toastCreated({ ...record, id }));
    return id;
  };
export const updateToast = (toast: Toast) => action(UPDATE_TOAST, { toast });
export const cleanupToast = (id?: string) => action(CLEANUP_TOAST, { id });

const initialState: ToastState = { toasts: {} };

/**
 * Nothing of the earlier toast is kept, so an update has to bring its text, action and timeout
 * again.
 */
const store = (_state: ToastState, { toast }: { toast: Toast }) => ({ toasts: { [toast.id]: toast } });

export const toast: Reducer<ToastState> = editorSlice(() => initialState, {
  [CREATE_TOAST]: store,
  [UPDATE_TOAST]: store,
  // The id in the action is not looked at: whichever toast is current goes.
  [CLEANUP_TOAST]: () => initialState,
});
