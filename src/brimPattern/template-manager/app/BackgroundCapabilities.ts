/*
 * Hands the `platform` section of the setup config to the shared capabilities app as what the host
 * declares, and refuses to become the active app.
 */
import type { MediatorApp, Notify } from '../../../common/host/mediator/MediatorApp';
import { PlatformCapabilitiesApp } from '../../../common/host/PlatformCapabilitiesApp';
import { getLogger } from '../../../common/log/loggers';

interface Config {
  platform?: Record<string, unknown>;
}

/** The host's native dialogs, for a page whose command object offers nothing else. */
export class BackgroundCapabilities extends PlatformCapabilitiesApp<Config> implements MediatorApp {
  readonly config = { platform: 1 };

  constructor(notify: Notify) {
    super({
      log: getLogger('platformcapabilitiesapp'),
      notify,
      // Without that section the host counts as declaring nothing.
      declared: ({ platform = {} }) => platform,
    });
  }

  activate(): boolean {
    return false;
  }

  deactivate(): void {}
}
