/*
 * Starts the page: it sets up logging, builds the mediator `VQ` with its apps, puts it on the
 * global object and switches on the page-wide listeners. Apps are given as functions and built
 * when the mediator asks for them. What the mediator tells goes through `onNotify` to the native
 * log and to analytics, and what it records goes to the page's store. The order counts, as several
 * callbacks read `VQ` and can run only once it is assigned.
 */
import '../../common/ui/tokens.css';
import './note.css';
import { endWordsWithFocus } from '../../common/dom/endWordsWithFocus';
import { keepDoubleClicks } from '../../common/dom/keepDoubleClicks';
import { tapsPlaceCaret } from '../../common/dom/tapsPlaceCaret';
import { pasteFields } from '../../common/host/hostCalls';
import type { AppDescriptor, MediatorApp } from '../../common/host/mediator/MediatorApp';
import { PlatformCapabilitiesApp } from '../../common/host/PlatformCapabilitiesApp';
import { formatLogValue } from '../../common/log/HostLog';
import { getLogger, setupLoggers } from '../../common/log/loggers';
import { analytics } from '../base/analytics/analytics';
import { filterLogObject } from '../base/host/redaction';
import { logPrefix } from '../base/log/logPrefix';
import { nativeLog } from '../base/log/nativeLog';
import { setActiveApp, setEnabledApp, setIsSabrotel, setUserInfo } from '../base/store/actions';
import { dispatch } from '../base/store/pageStore';
import { AnnotationsApp } from './apps/AnnotationsApp';
import { BackgroundApp } from './apps/BackgroundApp';
import { DravoApp } from './apps/DravoApp';
import { EditorChooserApp } from './apps/EditorChooserApp';
import { TemplateManagerApp } from './apps/TemplateManagerApp';
import { mountComponents } from './components/mountComponents';
import { DravoMediator } from './DravoMediator';

// The callbacks look `VQ` up when a line is logged. It is a constant assigned further down, and
// reading it sooner throws. The prefix counts in seconds, to the millisecond: 1234.4 ms becomes
// 1.234.
setupLoggers({
  rootName: '',
  // The editor's loggers count from the start of the page too.
  prefix: (_, name, loud) =>
    logPrefix(Math.round(performance.now()) / 1000, name || VQ.activeApp || 'dravo', loud),
  // The prefix is left off for the native side, while `keep` below takes the whole line.
  mirror: (level, [_prefix, ...words]) => nativeLog.mirrorConsole(level, words),
  keep: line => VQ.logs?.add({ level: {}, formattedText: line.map(formatLogValue).join(' ') }),
});

/** The host's native dialogs. */
class CapabilitiesApp extends PlatformCapabilitiesApp<{ platform?: Record<string, unknown> }> {
  readonly config = { platform: true };

  activate(): boolean {
    return false;
  }

  deactivate(): void {}
}

/**
 * Every call of getApp builds a new app, so whoever calls it has to hold on to the one it gets.
 */
const bundled = (create: () => MediatorApp): AppDescriptor => ({
  getApp: async () => create(),
  bundled: true,
});

export const VQ: DravoMediator = new DravoMediator({
  name: 'VQ',
  readyNotification: 'ready',
  filterLogObject,
  textCommands: new Map<string, readonly string[]>([
    ['inserttext', []],
    ['inserthtml', []],
    ['title', []],
    ['paste', pasteFields],
    ['pasteplain', pasteFields],
  ]),
  // By it the host takes a picture's size away.
  nullCommands: ['resources'],
  // Notifications named `analytics` are kept out of the native log but are still tracked.
  onNotify(name, info) {
    if (name !== 'analytics') nativeLog.logNotificationRecord(name, info);
    analytics.trackNotification(name, info);
  },
  apps: {
    wj: bundled(() => new EditorChooserApp()),
    dravo: bundled(() => new DravoApp()),
    platformcapabilities: bundled(
      () =>
        new CapabilitiesApp({
          log: getLogger('platformcapabilitiesapp'),
          notify: (name, info) => VQ.notify(name, info),
          declared: ({ platform = {} }) => platform,
        }),
    ),
    templatemanager: bundled(() => new TemplateManagerApp()),
    annotations: bundled(() => new AnnotationsApp()),
    background: bundled(() => new BackgroundApp()),
  },
  record: {
    activeApp: name => void dispatch(setActiveApp(name)),
    // `Object` turns null or undefined into an empty object, so the store gets an object even when
    // there is no user.
    user: user => void dispatch(setUserInfo(Object(user))),
    // Sets the flag and never clears it; nothing here passes false.
    teamEdition: () => void dispatch(setIsSabrotel(true)),
    enabledApp: (name, enabled) => void dispatch(setEnabledApp(name, enabled)),
  },
});

(globalThis as unknown as { VQ: DravoMediator }).VQ = VQ;
// The script has to run before this event, because a listener added after it isn't called and the
// components would not be mounted.
document.addEventListener('DOMContentLoaded', () => mountComponents(VQ));
keepDoubleClicks();
endWordsWithFocus({ textsReturn: true });
tapsPlaceCaret();
