/*
 * Starts the template manager's page. Loggers and client features are set first, then a mediator
 * is built around the manager app and put on the global object as TM, where messages from the app
 * can drive it. Where the page has no VQ yet, a second mediator is added that serves
 * platformcapabilities alone. Both share the ready notification and the log filter.
 */
import './app/viewsBesideScript';
import { Mediator } from '../../common/host/mediator/Mediator';
import { createLogFilter } from '../../common/host/redaction';
import { setupLoggers } from '../../common/log/loggers';
import { commandOperations, receiveCalls } from '../../common/trust/windowMessages';
import { isFromApp } from '../gallery/localPages';
import { BackgroundCapabilities } from './app/BackgroundCapabilities';
import { clientFeatures, setFeatures } from './app/features';
import { setActiveApp, setEnabledApp, setUser, updateClient } from './app/managerStore';
import { secretFields } from './app/secretFields';
import { TemplateManagerApp } from './app/TemplateManagerApp';
import { TemplateMediator } from './app/TemplateMediator';
import { componentElement } from './components/componentElement';

const operations = [...commandOperations, 'resolveDeleteTemplate', 'resolveUpdateTemplate'];

/** Lets the app drive the manager by messages. What an editor in the same page takes never gets here. */
const receiveFrameMessages = (commands: object) => receiveCalls(isFromApp, operations, () => commands);

const page = globalThis as unknown as { TM: Mediator; VQ?: unknown };

setupLoggers({
  rootName: 'TM',
  // The seconds and their s are padded to eight characters: 12.5 is written as three spaces and
  // 12.5s, so names line up.
  prefix: (seconds, name) => ` [${`${seconds}s`.padStart(8)}] [${name}]`,
});

setFeatures(clientFeatures[process.env.CLIENT!] ?? {});

const shared = { readyNotification: 'templatemanager.ready', filterLogObject: createLogFilter(secretFields) };

const TM = new TemplateMediator({
  ...shared,
  name: 'TM',
  apps: { templatemanager: { getApp: async () => new TemplateManagerApp(), bundled: true } },
  record: {
    activeApp: setActiveApp,
    user: setUser,
    teamEdition: () => updateClient({ isSabrotel: true }),
    enabledApp: (name, enabled) => setEnabledApp({ [name]: enabled }),
  },
});
page.TM = TM;
document.addEventListener('DOMContentLoaded', componentElement);
receiveFrameMessages(TM);

// The editors have a command object of their own; the gallery has none.
if (!page.VQ) {
  // What this mediator learns goes nowhere, so it can't overwrite the active app or user that TM
  // records.
  const ignore = () => {};
  const VQ: Mediator = new Mediator({
    ...shared,
    name: 'VQ',
    apps: {
      platformcapabilities: {
        // VQ is named inside its own initializer. The arrow reads it only when a notification is
        // sent; reading it while the constructor still runs would throw.
        getApp: async () => new BackgroundCapabilities((name, info) => VQ.notify(name, info)),
        bundled: true,
      },
    },
    record: { activeApp: ignore, user: ignore, teamEdition: ignore, enabledApp: ignore },
  });
  page.VQ = VQ;
}
