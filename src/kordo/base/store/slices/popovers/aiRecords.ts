export enum AIWriteStatus {
  UnStart = 0,
  Requesting = 1,
  Writing = 2,
  Complete = 3,
}

/** What the gateway gets to work on, free in form. */
export interface AIDescription {
  input?: string;
  context?: string;
  continueAfter?: string;
  [field: string]: unknown;
}

/** Where a request stands in its conversation. It comes back with every event of the writer. */
export interface AIRequestMeta {
  /** Of the popover, when the request was sent. */
  status?: string;
  originRequestId?: string | null;
  originScenarioName?: string | null;
  /** The same was asked before. */
  reload?: boolean;
}

/** What an answer was asked with. */
export interface AIRequestInfo {
  scenarioName?: string | null;
  description?: AIDescription;
  requestId?: string | null;
  meta?: AIRequestMeta;
  /** The gateway's code, when the answer failed. */
  errorCode?: number;
}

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
  meta?: AIRequestMeta;
}

/** An entry of the gateway's lists of earlier and saved prompts. */
export interface AIPrompt {
  guid?: string;
  [field: string]: unknown;
}
