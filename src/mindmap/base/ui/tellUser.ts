import { isDesktopClient } from '../platform';
import { Toast } from './Toast';

interface Teller {
  platform?: string;
  dispatch(event: string, info: object): void;
}

/** Shows a message: on desktops in the page, elsewhere by the host. */
export function tellUser(teller: Teller, info: string): void {
  if (isDesktopClient(teller.platform)) Toast.info(info);
  else teller.dispatch('notify', { info });
}
