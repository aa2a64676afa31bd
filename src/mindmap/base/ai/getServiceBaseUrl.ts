import { deployment } from './deployment';

/** Where the user's AI and account services answer. */
export function getServiceBaseUrl(hostName = ''): string {
  const host = hostName || window.location.host || deployment('service-host');
  return `https://${host.replace(/^static\.(?=.)/, '')}`;
}
