import { sliceReducer } from '../../../../common/store/slice';
import type { ToastEntry } from '../../../../common/ui/toast/ToastList';

export const toast = sliceReducer<{ toasts: Record<string, ToastEntry> }>(() => ({ toasts: {} }), {
  CREATE_TOAST: (_, record: ToastEntry) => ({ toasts: { [record.id]: record } }),
  CLEANUP_TOAST: () => ({ toasts: {} }),
});
