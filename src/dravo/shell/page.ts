import '../../common/ui/tokens.css';
import './note.css';
import type { AppDescriptor, MediatorApp } from '../../common/host/mediator/MediatorApp';
import { PlatformCapabilitiesApp } from '../../common/host/PlatformCapabilitiesApp';
import { getLogger, setupLoggers } from '../../common/log/loggers';
import { filterLogObject } from '../base/host/redaction';
import { templateManager } from '../base/host/templateManager';
import { nativeLog } from '../base/log/nativeLog';
import { setActiveApp, setEnabledApp, setIsSabrotel, setUserInfo } from '../base/store/actions';
import { dispatch } from '../base/store/pageStore';
import { BackgroundApp } from './apps/BackgroundApp';
import { DravoApp } from './apps/DravoApp';
import { EditorChooserApp } from './apps/EditorChooserApp';
import { mountComponents } from './components/mountComponents';
import { DravoMediator } from './DravoMediator';

setupLoggers({
  rootName: 'dravo',
  prefix: (seconds, name) => ` [${`${seconds}s`.padStart(8)}] [${name}]`,
  mirror: (level, args) => nativeLog.mirrorConsole(level, args),
});

/** The host's native dialogs. */
class CapabilitiesApp extends PlatformCapabilitiesApp<{ platform?: Record<string, unknown> }> {
  readonly config = { platform: true };

  activate(): boolean {
    return false;
  }

  deactivate(): void {}
}

const bundled = (create: () => MediatorApp): AppDescriptor => ({
  getApp: async () => create(),
  bundled: true,
});

const VQ: DravoMediator = new DravoMediator({
  name: 'VQ',
  readyNotification: 'ready',
  filterLogObject,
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
    templatemanager: bundled(() => templateManager),
    background: bundled(() => new BackgroundApp()),
  },
  record: {
    activeApp: name => void dispatch(setActiveApp(name)),
    user: user => void dispatch(setUserInfo(Object(user))),
    teamEdition: () => void dispatch(setIsSabrotel(true)),
    enabledApp: (name, enabled) => void dispatch(setEnabledApp(name, enabled)),
  },
});

(globalThis as unknown as { VQ: DravoMediator }).VQ = VQ;
document.addEventListener('DOMContentLoaded', () => mountComponents(VQ));
