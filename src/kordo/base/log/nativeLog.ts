import { removed } from '../../../common/host/redaction';
import { HostLog } from '../../../common/log/HostLog';
import { normalizeCommandName } from '../commands/normalizeCommandName';
import { HostNotifier } from '../host/hostNotifier';
import { filterLogObject } from '../host/redaction';

export const nativeLog = new HostLog({
  prefix: 'k:',
  send: info => HostNotifier.send('saveLog', info),
  filter: filterLogObject,
  normalizeCommandName,
  // The host knows the note by its guid; its title is the writer's own text.
  summarizeSetup: ({ guid, title, contentClass }) => ({ guid, title: title && removed, contentClass }),
});
