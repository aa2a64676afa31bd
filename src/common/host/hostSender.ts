import { errorText } from '../log/errorText';

/**
 * One way out of the page: hands the notification to its host object and says true, or false when
 * the page has no such object.
 */
export type HostChannel = (name: string, info: unknown) => boolean;

/** What a notification must carry: what the program's table says, if a host reads this one. */
export type InfoOf<Notifications, Name> = Name extends keyof Notifications ? Notifications[Name] : object;

type HostObjects = Record<string, Record<string, unknown> | undefined>;

/** A host object's method, if it is there. What it throws stays here. */
export function hostMethod(object: string, method: string): ((...args: unknown[]) => unknown) | undefined {
  const host = (globalThis as unknown as HostObjects)[object];
  const found = host?.[method];
  if (typeof found !== 'function') return;
  return (...args) => {
    try {
      // Injected objects need their own `this`.
      return found.apply(host, args);
    } catch (error) {
      // The page goes on, whatever the host makes of it. The loggers would tell the host of it, again.
      console.error(`${object}.${method} failed:`, errorText(error));
    }
  };
}

/** A host object's method that takes the notification's name and its info as JSON text. */
export function jsonChannel(object: string, method: string): HostChannel {
  return (name, info) => {
    const call = hostMethod(object, method);
    call?.(name, JSON.stringify(info));
    return call !== undefined;
  };
}

/** As `jsonChannel`, for a method that takes the arguments that `toArguments` makes. */
export function hostChannel(
  object: string,
  method: string,
  toArguments: (name: string, info: unknown) => unknown[],
): HostChannel {
  return (name, info) => {
    const call = hostMethod(object, method);
    call?.(...toArguments(name, info));
    return call !== undefined;
  };
}

/**
 * Offers a notification to the channels in their order; the first that has its host object takes
 * it. Host objects are looked up at every send, since a host may inject them late.
 */
export function deliver(channels: readonly HostChannel[], name: string, info: unknown): boolean {
  return channels.some(channel => channel(name, info));
}
