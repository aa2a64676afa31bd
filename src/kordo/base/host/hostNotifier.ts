import { appChannels } from '../../../common/host/appChannels';
import { deliver } from '../../../common/host/hostSender';
import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { filterLogObject } from './redaction';

export interface NotificationHooks {
  /** Writes the host log record. */
  record?: (name: string, info: object) => void;
  /** Tells analytics. */
  report?: (name: string, info: object) => void;
}

/** These two carry records of other notifications and would feed themselves. */
const unrecorded = ['saveLog', 'analytics'];

class Notifier {
  private hooks: NotificationHooks = {};

  /** The host log and analytics send through here themselves, so they are handed in. */
  connect(hooks: NotificationHooks): void {
    this.hooks = { ...this.hooks, ...hooks };
  }

  /**
   * Sends a notification to the native host, or to the parent window when the page has no host.
   * True when a host object took it.
   */
  send(name: string, info: object = {}): boolean {
    if (!unrecorded.includes(name)) this.hooks.record?.(name, info);
    const logger = getLogger();
    // Some notifications go out at every key press: nothing is spelt out that nobody reads.
    if (logger.getLevel() <= logger.levels.INFO && localStore.getItem('wj_logNotify') !== 'false') {
      const shown = JSON.stringify(filterLogObject(`noti_${name}`, info), null, 2);
      logger.info(`NOTIFICATION : ${name} : ${shown}\n\n\n`);
    }
    const versioned = info as { version?: string };
    versioned.version ||= '1.0';
    this.hooks.report?.(name, info);
    if (deliver(appChannels, name, info)) return true;
    window.parent.postMessage({ name, info: JSON.stringify(info) }, '*');
    return false;
  }
}

export const HostNotifier = new Notifier();
