import { deployment } from '../../../common/deployment';
import { serviceOrigin } from '../../../common/trust/addresses';

/** Where the user's AI and account services answer; empty when no host is known. */
export function getServiceBaseUrl(hostName = ''): string {
  const host = hostName || window.location.host || deployment.serviceHost;
  return serviceOrigin(host.replace(/^(https?:\/\/)?static\.(?=.)/, '$1')) ?? '';
}

/** Without a host the path itself would be taken for one, and get what the request holds. */
export function serviceAddress(path: string, hostName = ''): string {
  const base = getServiceBaseUrl(hostName);
  if (!base) throw new Error('no service host is known');
  return base + path;
}
