import { deployment } from '../../../common/deployment';
import { localStore } from '../../../common/storage/localStore';

/** Where the editor's pages lie. An Android app serves them under the service's own address. */
export const editorBaseUrl = (client?: string): string =>
  localStore.getItem('DEBUG_WJ_PATH') ||
  (client === 'android' ? `https://${deployment.serviceHost}/access_wj_local` : '..');
