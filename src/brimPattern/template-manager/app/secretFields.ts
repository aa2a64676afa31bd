import type { RedactionTable } from '../../../common/host/redaction';

/** What of the host's calls and of the notifications never reaches a log: tokens, and texts of notes. */
export const secretFields: RedactionTable = {
  setup: ['note.resources', 'realtime', 'aiConfig', 'rte.aiConfig', 'artificialIntelligence'],
  ec_paste: [],
  qcv_copy: [],
  qcv_cut: [],
  noti_applyTemplate: ['content'],
  noti_updateTemplate: ['formElements'],
  noti_deleteTemplate: ['bodyText'],
  noti_shareTemplate: ['title'],
};
