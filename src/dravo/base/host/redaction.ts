import { createLogFilter, whole } from '../../../common/host/redaction';

/**
 * What never reaches a log: the text of notes, titles, pass phrases, and what gives access. "ec_" is a
 * command's value, "arg_" a query's argument, "qcv_" its answer and "noti_" a notification.
 */
export const filterLogObject = createLogFilter({
  setup: ['context', 'context-info'],
  connector: ['connector.authToken', 'connector.businessAuthToken'],

  ...whole(
    'ec',
    'inserthtml inserttext createlink crypt updatetoken title noteheader summary search find accentuate',
  ),
  ...whole(
    'ec',
    'aiformatresult task lookup comment context context-info info graph linkinfo findBlock activateapp',
  ),
  ...whole(
    'ec',
    'applytemplate createtemplate printpreview printmode snapshot snapshotStart exportWord annotate',
  ),
  ...whole('ec', 'prepaste insertdrawing resolveFormDialog'),
  ec_authtoken: ['token'],
  ec_cacheddata: ['data'],
  ec_content: ['content'],
  ec_paste: ['value', 'values'],
  ec_pasteplain: ['value', 'values'],
  ec_resources: ['filename', 'vqml'],

  ...whole(
    'arg',
    'crypt search find findBlock summary paste pasteplain createlink exportWord snapshot task comment',
  ),
  arg_content: ['cryptInfo'],

  ...whole(
    'qcv',
    'crypt title summary aiformatrequest search find findBlock createlink unlink exportWord snapshot',
  ),
  ...whole('qcv', 'task comment context context-info info printpreview'),
  qcv_content: ['value', 'cryptInfo'],
  qcv_copy: ['plain', 'html'],
  qcv_cut: ['plain', 'html'],
  qcv_plainContent: ['content'],
  qcv_stats: ['firstLine'],

  ...whole(
    'noti',
    'task lookup comment snapshotData snapshotReady openLink linkclick getLinkInfo activateapp',
  ),
  ...whole('noti', 'removeBiDirectionalLink showOptions showFormDialog showConfirmAlert'),
  noti_encrypt: ['plainText'],
  noti_decrypt: ['plainText'],
  noti_saveInCache: ['data'],
});
