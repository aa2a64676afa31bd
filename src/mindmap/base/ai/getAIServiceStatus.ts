import { deployment } from './deployment';

/** Whether AI writing is switched on for the desktop's mind maps. A map never waits long for the answer. */
export async function getAIServiceStatus(): Promise<{ showAI: string }> {
  const address = deployment('ai-switch');
  if (!address) return { showAI: '0' };
  try {
    const answer = await fetch(address, { credentials: 'omit', signal: AbortSignal.timeout(2000) });
    return await answer.json();
  } catch {
    return { showAI: '0' };
  }
}
