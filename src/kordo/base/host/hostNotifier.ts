import type { InfoOf } from '../../../common/host/hostSender';
import { notifyHost } from '../../../common/host/notifyHost';
import { getLogger } from '../../../common/log/loggers';
import type { KordoNotifications } from './KordoNotifications';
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
  /** This page is a preview in another one. */
  isForParent = false;

  /** The host log and analytics send through here themselves, so they are handed in. */
  connect(hooks: NotificationHooks): void {
    this.hooks = { ...this.hooks, ...hooks };
  }

  /** True when a host object took it. */
  send<Name extends string, Info extends InfoOf<KordoNotifications, Name>>(name: Name, info?: Info): boolean;
  send(name: string, info: object = {}): boolean {
    if (!unrecorded.includes(name)) this.hooks.record?.(name, info);
    const { isForParent, hooks } = this;
    return notifyHost({ log: getLogger(), filterLogObject, report: hooks.report, isForParent }, name, info);
  }
}

export const HostNotifier = new Notifier();
