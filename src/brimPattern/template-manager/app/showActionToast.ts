import type { ToastEntry } from '../../../common/ui/toast/ToastList';
import { createToast } from './managerStore';
import { askHost, hostVersionOf } from './pageCapabilities';

/** Shows a short message with an action: by the host where it can, else as the manager's own toast. */
export async function showActionToast(options: Omit<ToastEntry, 'id'>): Promise<void> {
  const { type = String(Math.random()), messageText = '', actionText, actionCallback, timeout } = options;
  if ((await hostVersionOf('actionNotification')) !== '1') {
    createToast({ ...options, type, messageText });
    return;
  }
  askHost('actionNotification', { type, messageText, actionText, timeout }, answer => {
    if (answer?.result === 'action') actionCallback?.();
  });
}
