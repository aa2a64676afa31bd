/*
 * Asks the gateway for the user's limit and count, with an auth header or else with cookies, and
 * answers true when the request or its parsing fails.
 */
import { serviceAddress } from './getServiceBaseUrl';
import { type AIRequest, appTypes } from './requestAI';

const unlimited = -10000;

/** Whether the user has requests left today. Who can't be asked doesn't refuse. */
export async function hasRequestsLeft({
  auth = '',
  hostName,
  platform = 'zentova',
}: Pick<AIRequest, 'auth' | 'hostName' | 'platform'>): Promise<boolean> {
  const path = `/third/ai-gateway/user-request-counter?app_type=${appTypes[platform]}`;
  try {
    const answer = await fetch(
      serviceAddress(path, hostName),
      auth ? { headers: { auth }, mode: 'cors', credentials: 'omit' } : { credentials: 'include' },
    );
    const { data } = await answer.json();
    // With a limit of 20, a counter of 19 passes and 20 doesn't. The unlimited mark is negative,
    // so it must be tested before the subtraction.
    return !data || data.limit === unlimited || data.limit - data.counter > 0;
  } catch {
    return true;
  }
}
