import type { MenuRecord } from '../../../common/ui/menu/menuTypes';
import type { ToastEntry } from '../../../common/ui/toast/ToastList';
import { noteLives } from '../editor/noteLives';
import { pageCommands } from '../host/pageCommands';
import { createMenu, createToast } from './actions';
import { dispatch } from './pageStore';

/** Opens a menu of the page's own, and gives its id; it closes by itself, or with the note. */
export const showMenu = (menu: Omit<MenuRecord, 'id' | 'enabled'>): string => dispatch(createMenu(menu));

async function hostShowsToasts(): Promise<boolean> {
  try {
    return (await pageCommands().query('platform-version-for', 'actionNotification')) === '1';
  } catch {
    return false;
  }
}

/** A short message about the open note: in the host's own form where it has one. */
export async function showToast(options: Omit<ToastEntry, 'id'> = {}): Promise<unknown> {
  const { actionText, actionCallback, timeout } = options;
  const type = options.type || String(Math.random());
  const messageText = options.messageText || '';
  if (!(await noteLives.current.inTime(hostShowsToasts())))
    return dispatch(createToast({ ...options, type, messageText }));
  return pageCommands().run('platform-use', {
    type: 'actionNotification',
    payload: { type, messageText, actionText, timeout },
    callback: (answer?: { result?: string }) => answer?.result === 'action' && actionCallback?.(),
  });
}
