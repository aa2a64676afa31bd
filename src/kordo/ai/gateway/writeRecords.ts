import type { AIDescription, AIRequestInfo, AIRequestMeta } from '../../base/store/slices/popovers/aiRecords';

export type { AIRequestMeta, AIWriteRecord } from '../../base/store/slices/popovers/aiRecords';

/** An answer as far as it has been typed. */
export interface AIWriteSnapshot {
  id: number;
  requestInfo?: AIRequestInfo | null;
  dependents: string[];
  originMessageText: string;
  safeMessageText: string;
  questionList: string[];
}

export interface AIWriteRequest {
  scenarioName?: string | null;
  description?: AIDescription;
  /** Types the answer into the note. */
  writeToView?: boolean;
  clearPrevText?: boolean;
  /** Only improves a prompt: it is no part of the conversation. */
  isInputOptimize?: boolean;
  /** Types the answer and keeps a record of it. */
  streamOutput?: boolean;
  dependents?: string[];
  meta?: AIRequestMeta;
}
