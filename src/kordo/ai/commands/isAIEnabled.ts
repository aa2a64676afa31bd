import { HostNotifier } from '../../base/host/hostNotifier';
import { aiConfig } from '../context/scenarios';

/** Whether the assistant may write. A host that has switched it off hears that it was wanted. */
export function isAIEnabled(): boolean {
  const { helpMeWriteEnabled, clientEnabled } = aiConfig();
  if (!helpMeWriteEnabled) return false;
  if (clientEnabled === false) {
    HostNotifier.send('aiClientDisabled');
    return false;
  }
  return true;
}
