import { createLogFilter } from '../../common/host/redaction';
import { getLogger } from '../../common/log/loggers';

export const log = getLogger('mindmap');

/** What never reaches a log, beside what no program logs, by the name of a notification, command or payload. */
export const redact = createLogFilter({
  setup: ['user'],
  configs: ['user'],
  exportImageFinish: ['result'],
  content: [],
  'rte.content': [],
  paste: [],
  batchUpdateNodes: [],
  find: [],
  resources: [],
  setResourcesBaseUrlList: [],
  updateUserInfo: [],
});
