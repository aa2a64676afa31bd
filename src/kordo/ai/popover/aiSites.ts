import { deployment } from '../../../common/deployment';
/** Explains what the assistant can do. */
export const guidePage = `${deployment.webSite}/page/ai-guide`;

const webHost = new URL(deployment.webSite).host;

/** Where a user can complain of an answer; a test service has a site of its own. */
export function reportPage(
  requestId: string,
  { serviceHost, userID }: { serviceHost: string; userID: number },
) {
  const stage = /stage(?:-\d{1,2})?/.exec(serviceHost)?.[0];
  const host = stage ? `${stage}-${webHost}` : webHost;
  return `https://${host}/page/ai-report?requestId=${requestId}&from=AI_QOTL_Writing&uid=${btoa(String(userID))}`;
}
