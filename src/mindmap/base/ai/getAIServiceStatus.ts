import { deployment } from '../../../common/deployment';
import { isStaging } from './isStaging';

const switchPath = '/configfiles/json/com.morvelin.web/default/QZFrontEnd.AI';
const longestWait = 2000;
const off = { showAI: '0' };

/** Whether AI writing is switched on for the desktop's mind maps. A map never waits long for the answer. */
export async function getAIServiceStatus(): Promise<{ showAI: string }> {
  const host = isStaging(location.host) ? deployment.stagingConfigHost : deployment.configHost;
  if (!host) return off;
  const waiting = new AbortController();
  const timer = setTimeout(() => waiting.abort(), longestWait);
  try {
    const answer = await fetch(`https://${host}${switchPath}`, {
      credentials: 'omit',
      signal: waiting.signal,
    });
    return (await answer.json()) ?? off;
  } catch {
    return off;
  } finally {
    clearTimeout(timer);
  }
}

/** For trials: `showAI=true` in the address of the page, or of the one that frames it. */
export function addressAsksForAI(): boolean {
  let { search } = location;
  try {
    search ||= window.parent.location.search;
  } catch {
    // A parent from elsewhere keeps its address to itself.
  }
  return new URLSearchParams(search).get('showAI') === 'true';
}
