import type { Notify } from '../../../common/host/mediator/MediatorApp';
import type { SetupConfig } from '../../../common/host/mediator/SetupConfig';

/** The page's command object as the editor itself uses it; the host calls the same one. */
export interface PageCommands {
  activeApp: string | null;
  /** The host's last setup payload. */
  config?: SetupConfig;
  execCommand: (name: string, value?: unknown, extra?: unknown) => unknown;
  queryCommandEnabled: (name: string, argument?: unknown) => boolean;
  /** What is no text comes as JSON. */
  queryCommandValue: (name: string, argument?: unknown) => string | undefined;
  run: (name: string, ...args: unknown[]) => boolean;
  query: (name: string, ...args: unknown[]) => Promise<unknown>;
  activate: (name: string) => unknown;
  isEnabled: (name: string) => boolean;
  /** Others can open a note by its public address only. */
  convertCorvantaLinkToPublicLink: (href: string) => string;
  notify: Notify;
  notifyAsync: Notify;
}

export const pageCommands = (): PageCommands => (globalThis as unknown as { VQ: PageCommands }).VQ;
