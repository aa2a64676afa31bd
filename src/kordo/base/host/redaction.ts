import { createLogFilter } from '../../../common/host/redaction';

/**
 * What never reaches a log. Beside the host's own payloads these are the answers that hold note
 * text, and the shared documents, which are the note in another form.
 */
export const filterLogObject = createLogFilter({
  setup: [
    'html',
    'vqml',
    'title',
    'rte.html',
    'rte.vqml',
    'user.authToken',
    'user.businessAuthToken',
    'template.html',
    'note.title',
    'realtime.yDocLocal',
    'realtime.yDocRemote',
    'realtime.commentYDocLocal',
  ],
  connector: ['connector.authToken', 'connector.businessAuthToken'],
  ec_authtoken: ['token'],
  ec_content: ['content'],
  ec_inserthtml: [],
  ec_inserttext: [],
  ec_paste: ['value'],
  ec_rtecontent: [],
  ec_updatetoken: [],
  ec_crypt: ['decrypt.plainText'],
  qcv_content: ['value', 'cryptInfo', 'yDoc', 'commentYDoc'],
  qcv_copy: ['plain', 'html'],
  qcv_cut: ['plain', 'html'],
  qcv_plainContent: ['content'],
  qcv_stats: ['firstLine'],
  noti_encrypt: ['plainText'],
});
