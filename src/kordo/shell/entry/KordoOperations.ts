import type { DialogReply } from '../../../common/host/PlatformCapabilitiesApp';
import type { hostRoutes } from '../../../common/host/Router';
import type { CommandName } from '../../base/commands/commandNames';
import type { InitConfig } from '../../base/config/initConfig';
import type { SetupOption } from '../editor/setupOption';
import type { ClientCommand } from './ClientManagerApp';

/** The editor's own, those of some clients, and the answers to what the page has asked. */
type HostCommand = CommandName | ClientCommand | DialogReply | keyof typeof hostRoutes.routesFromHost;

/** `VQ` as a host calls it. */
export interface KordoOperations {
  initializeKordo(config: InitConfig): boolean;
  setup(option: SetupOption): true;
  cleanup(): true;
  execCommand(name: HostCommand, value?: unknown): unknown;
  queryCommandValue(name: CommandName, argument?: unknown): unknown;
}
