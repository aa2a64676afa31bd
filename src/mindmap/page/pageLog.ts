import { createLogFilter } from '../../common/host/redaction';
import { getLogger } from '../../common/log/loggers';

export const log = getLogger('mindmap');

/** What notes and their writers keep to themselves, by the name of a notification, command or payload. */
export const redact = createLogFilter({
  setup: ['user'],
  configs: ['user', 'auth'],
  titleChanged: ['title'],
  openNodeLink: ['href', 'url'],
  openLink: ['href'],
  previewImage: ['url'],
  exportImageFinish: ['result'],
  toolbarStatus: ['relatedUrl'],
  content: [],
  'rte.content': [],
  paste: [],
  batchUpdateNodes: [],
  find: [],
  createlink: [],
  resources: [],
  setResourcesBaseUrlList: [],
  updateUserInfo: [],
  snapshotStart: ['title'],
});
