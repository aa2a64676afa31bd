/*
 * Sets up one shared log whose entries go to the host as `saveLog` messages.
 */
import { appChannels } from '../../../common/host/appChannels';
import { deliver } from '../../../common/host/hostSender';
import { removed } from '../../../common/host/redaction';
import { HostLog } from '../../../common/log/HostLog';
import { plainName } from '../host/plainName';
import { filterLogObject } from '../host/redaction';

/** The host's own log, which desktop clients keep. */
export const nativeLog = new HostLog({
  prefix: 'd:',
  // Written after the spread, this `version` wins over any in `info`.
  send: info => deliver(appChannels, 'saveLog', { ...info, version: '1.0' }),
  filter: filterLogObject,
  normalizeCommandName: plainName,
  // `Object` lets a null or undefined note through without throwing; an empty title stays empty,
  // any other becomes `removed`.
  summarizeSetup: ({ note }) => {
    const { guid, title, contentClass } = Object(note);
    return { guid, title: title && removed, contentClass };
  },
});
