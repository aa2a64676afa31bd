/*
 * Starts the page as a side effect of loading the module: it exports nothing, and the calls at the
 * end run once, from top to bottom. Logging is set up before the notifier is connected, and the
 * `VQ` global stands before messages from the framing page are received. Mirroring and the input
 * helpers come last.
 */
import { endShortTraces } from './entry/shortTraces';
import '../../common/ui/tokens.css';
import './note.css';
import { endWordsWithFocus } from '../../common/dom/endWordsWithFocus';
import { keepDoubleClicks } from '../../common/dom/keepDoubleClicks';
import { refuseStrayDrops } from '../../common/dom/refuseStrayDrops';
import { localStore } from '../../common/storage/localStore';
import { commandOperations, fromWindow, receiveCalls } from '../../common/trust/windowMessages';
import { trackNotification } from '../base/analytics/analyticsTracker';
import { pageCommands } from '../base/editor/pageCommands';
import { HostNotifier } from '../base/host/hostNotifier';
import { setupLogging } from '../base/log/logging';
import { nativeLog } from '../base/log/nativeLog';
import { installDeveloperGlobals } from './entry/developerGlobals';
import { entryObject } from './entry/entryObject';
import { startMirroring } from './parentPage';

/**
 * Goes to `receiveCalls` together with `pageCommands`: two names of this page's own, then the
 * shared ones.
 */
const operations = ['initializeKordo', 'toggleFlatten', ...commandOperations];

/**
 * Lets the page that frames this one drive it by messages. No other window is listened to.
 */
function receiveFrameMessages(): void {
  // An unframed window is its own parent, so there is no page to listen to.
  if (window.parent === window) return;
  receiveCalls(
    fromWindow(() => window.parent),
    operations,
    pageCommands,
  );
}

endShortTraces();
localStore.setItem('websocketDebug', 'false');
setupLogging();
installDeveloperGlobals();
HostNotifier.connect({
  record: (name, info) => nativeLog.logNotificationRecord(name, info),
  report: trackNotification,
});
Object.assign(globalThis, { VQ: entryObject });
receiveFrameMessages();
startMirroring();
keepDoubleClicks();
endWordsWithFocus();
refuseStrayDrops();
