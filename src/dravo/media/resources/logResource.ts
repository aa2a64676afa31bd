import { getLogger } from '../../../common/log/loggers';
import type { Editor } from '../../base/editor/Editor';

/** One record of what happened to a file of the note. */
export function logResource(
  { config }: Editor,
  hash: string | undefined,
  action: string,
  channel = 'resources',
): void {
  getLogger(channel).info(
    JSON.stringify({
      client: `wj_${config.client}`,
      note_guid: config.note.guid,
      resource_hash: hash,
      action,
    }),
  );
}
