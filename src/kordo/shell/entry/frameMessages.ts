import { commandOperations, fromWindow, receiveCalls } from '../../../common/trust/windowMessages';
import { pageCommands } from '../../base/editor/pageCommands';

const operations = ['initializeKordo', 'toggleFlatten', ...commandOperations];

/**
 * Lets the page that frames this one drive it by messages. No other window is listened to.
 */
export function receiveFrameMessages(): void {
  if (window.parent === window) return;
  receiveCalls(
    fromWindow(() => window.parent),
    operations,
    pageCommands,
  );
}
