import type { Notify, SetupConfig } from '../../../common/host/mediator/MediatorApp';

type Call = (name: string, value?: any, extra?: any) => any;

/** The page's command object as the editor itself uses it; the host calls the same one. */
export interface PageCommands {
  activeApp: string | null;
  /** The host's last setup payload. */
  config?: SetupConfig;
  execCommand: Call;
  queryCommandEnabled: Call;
  queryCommandValue: Call;
  run: Call;
  query: (name: string, ...args: unknown[]) => Promise<any>;
  activate: (name: string) => unknown;
  isEnabled: (name: string) => boolean;
  /** Others can open a note by its public address only. */
  convertCorvantaLinkToPublicLink: (href: string) => string;
  notify: Notify;
  notifyAsync: Notify;
}

export const pageCommands = (): PageCommands => (globalThis as unknown as { VQ: PageCommands }).VQ;
