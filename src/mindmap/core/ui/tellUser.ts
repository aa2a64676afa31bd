import { isDesktopClient } from '../platform';
import type { TreeLayout } from '../TreeLayout';
import { Toast } from './Toast';

/** Shows a message: on desktops in the page, elsewhere by the host. */
export function tellUser(layout: Pick<TreeLayout, 'platform' | 'dispatch'>, info: string): void {
  if (isDesktopClient(layout.platform)) Toast.info(info);
  else layout.dispatch('notify', { info });
}
