import type { AIDescription, AIRequestInfo } from '../answer/answerTypes';
import type { AIWriteStatus } from './aiConstants';

/** One answer of the conversation. */
export interface AIWriteRecord {
  requestInfo?: AIRequestInfo | null;
  /** The requests that it continues. */
  dependents: string[];
  originMessageText: string;
  /** The same, with what the gateway blocks masked. */
  safeMessageText: string;
  questionList: string[];
  status: AIWriteStatus;
  meta?: any;
}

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
  /** Comes back with every event. */
  meta?: any;
}
