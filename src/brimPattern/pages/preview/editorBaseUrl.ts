import { deployment } from '../../../common/deployment';
import { localStore } from '../../../common/storage/localStore';

const serviceOrigin = `https://${deployment.serviceHost}`;

/** Where the editor's pages lie. An Android app serves them under the service's own address. */
export function editorBaseUrl(client?: string): string {
  const developers = localStore.getItem('DEBUG_WJ_PATH');
  if (developers) return developers;
  // Opened from the same folder or server as the editor, the page finds it beside itself.
  const isServedByApp = client === 'android' && location.origin === serviceOrigin;
  return isServedByApp ? `${serviceOrigin}/access_wj_local` : '..';
}
