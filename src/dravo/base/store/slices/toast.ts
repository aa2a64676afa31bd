/*
 * Holds one toast at most: creating one builds a new map without the former.
 */
import type { ToastEntry } from '../../../../common/ui/toast/ToastList';
import { pageSlice } from '../pageSlice';

export const toast = pageSlice<{ toasts: Record<string, ToastEntry> }>(() => ({ toasts: {} }), {
  CREATE_TOAST: (_, record: ToastEntry) => ({ toasts: { [record.id]: record } }),
  CLEANUP_TOAST: () => ({ toasts: {} }),
});
