import type { RedactionTable } from '../../../common/host/redaction';

/** What of the host's calls never reaches a log, beside what no program logs. */
export const secretFields: RedactionTable = {
  setup: ['note.resources', 'realtime', 'aiConfig', 'rte.aiConfig', 'artificialIntelligence'],
  ec_paste: [],
};
