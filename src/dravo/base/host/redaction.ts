import { createLogFilter, whole } from '../../../common/host/redaction';

/** What never reaches a log, beside what no program logs. */
export const filterLogObject = createLogFilter({
  setup: ['context', 'context-info', 'find'],
  ...whole('ec', 'crypt noteheader task lookup comment info activateapp createtemplate printpreview'),
  ...whole('ec', 'printmode snapshot snapshotStart exportWord annotate prepaste insertdrawing'),
  ec_pasteplain: ['value', 'values'],
  ...whole('qcv', 'crypt search find findBlock createlink unlink snapshot task comment context context-info'),
  ...whole('qcv', 'info printpreview'),
  ...whole('noti', 'task lookup comment linkclick getLinkInfo activateapp annotate showOptions'),
});
