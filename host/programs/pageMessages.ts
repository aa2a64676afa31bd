import { PlatformCapability } from '../../src/common/host/PlatformCapabilitiesApp';
import type { HostContext } from './program';

/** What the app does at a page's notifications. */
export type Listeners<Notifications, Operations = unknown> = {
  [Name in keyof Notifications]?: (info: Notifications[Name], host: HostContext<Operations>) => unknown;
};

export function hear<Notifications, Operations>(
  listeners: Listeners<Notifications, Operations>,
  name: string,
  info: unknown,
  host: HostContext<Operations>,
): void {
  if (Object.hasOwn(listeners, name)) listeners[name as keyof Notifications]?.(info as never, host);
}

/** The dialog that a notification asks for, of those that this app draws. */
export const dialogOf = (name: string) =>
  Object.values(PlatformCapability).find(
    dialog => dialog.request === name && dialog !== PlatformCapability.datePicker,
  );

/** A page answers with JSON text, or with nothing. */
export const readAnswer = <Answer>(answer: unknown): Partial<Answer> =>
  JSON.parse((answer as string) || '{}') ?? {};
