import type { CapabilityName, UseRequest } from '../../../common/host/PlatformCapabilitiesApp';

/** The command object of the page around the manager. */
export interface PageCommands {
  run(name: string, ...args: unknown[]): boolean;
  query(name: string, ...args: unknown[]): Promise<string | null | undefined>;
  execCommand(name: string, value?: unknown): unknown;
  queryCommandValue(name: string): unknown;
}

export const pageCommands = () => (globalThis as unknown as { VQ?: PageCommands }).VQ;

/** Which form of a native dialog the host offers, if any. */
export async function hostVersionOf(capability: CapabilityName): Promise<string | null> {
  try {
    return (await pageCommands()?.query('platform-version-for', capability)) ?? null;
  } catch {
    return null;
  }
}

/** Has the host show a native dialog. */
export function askHost(
  type: CapabilityName,
  payload: Record<string, unknown>,
  callback: UseRequest['callback'],
): void {
  pageCommands()?.run('platform-use', { type, payload, callback });
}
