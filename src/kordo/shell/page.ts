import { localStore } from '../../common/storage/localStore';
import '../../common/ui/tokens.css';
import './note.css';
import { trackNotification } from '../base/analytics/analyticsTracker';
import { HostNotifier } from '../base/host/hostNotifier';
import { setupLogging } from '../base/log/logging';
import { nativeLog } from '../base/log/nativeLog';
import { installDeveloperGlobals } from './entry/developerGlobals';
import { entryObject } from './entry/entryObject';
import { receiveFrameMessages } from './entry/frameMessages';
import { startMirroring } from './parentPage';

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
