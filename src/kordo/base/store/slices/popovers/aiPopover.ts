/*
 * Holds the state of the AI popover: its place and status, the conversation's answers, the prompt
 * lists and the request quota. Opening and general updates merge a partial state, while narrower
 * actions each write one field or a small group. Closing takes back only the fields of
 * `closedState`; the lists and the quota stay for the next opening.
 */
import { action, merge, type Reducer, set } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import type { AIPrompt, AIWriteRecord } from './aiRecords';

export interface AIPopoverState {
  show: boolean;
  mode: string;
  /**
   * Null while the popover has no position, as at the start and after closing.
   */
  pos: number | null;
  status: string;
  scenarioName: string | null;
  scenarioOther: Record<string, unknown> | null;
  requestId: string | null;
  aiWriteRecordList: AIWriteRecord[];
  showAlert: boolean;
  currPage: number;
  /** From request id to what the user said of the answer. */
  likeMap: Record<string, number>;
  historyList: AIPrompt[];
  presetList: AIPrompt[];
  orderedScenarioList: unknown[];
  /** Requests made, and allowed, in the gateway's period; a negative limit is none. */
  counter: number;
  limit: number;
  durationUnit: string;
}

export const SHOW_AI_POPOVER = 'SHOW_AI_POPOVER';
export const HIDE_AI_POPOVER = 'HIDE_AI_POPOVER';
export const UPDATE_AI_POPOVER = 'UPDATE_AI_POPOVER';
export const UPDATE_AI_POPOVER_POS = 'UPDATE_AI_POPOVER_POS';
export const UPDATE_AI_POPOVER_SCENE = 'UPDATE_AI_POPOVER_SCENE';
export const UPDATE_AI_POPOVER_STATUS = 'UPDATE_AI_POPOVER_STATUS';
export const UPDATE_AI_POPOVER_ALTER = 'UPDATE_AI_POPOVER_ALTER';
export const UPDATE_AI_POPOVER_WRITE_RECORD_LIST = 'UPDATE_AI_POPOVER_WRITE_RECORD_LIST';
export const UPDATE_AI_POPOVER_LIKE = 'UPDATE_AI_POPOVER_LIKE';

/**
 * The record is spread last, so its fields win, even over `show`. Fields that it leaves out keep
 * what the state already has.
 */
export const showAIPopover = (record?: Partial<AIPopoverState>) =>
  action(SHOW_AI_POPOVER, { show: true, ...record });
export const hideAIPopover = () => action(HIDE_AI_POPOVER);
export const updateAIPopover = (payload: Partial<AIPopoverState>) => action(UPDATE_AI_POPOVER, payload);
export const updateAIPopoverPos = (payload: number | null) => action(UPDATE_AI_POPOVER_POS, payload);
export const updateAIPopoverScene = (payload: string | null) => action(UPDATE_AI_POPOVER_SCENE, payload);
/**
 * Called with no argument, it takes the status back to `initial`, the same value that closing
 * sets.
 */
export const updateAIPopoverStatus = (payload = 'initial') => action(UPDATE_AI_POPOVER_STATUS, payload);
export const updateAIPopoverAlert = (payload = false) => action(UPDATE_AI_POPOVER_ALTER, payload);
/**
 * Without a list it empties the conversation, and without a page the current page stays.
 */
export const updateAIPopoverWriteRecodeList = (list: AIWriteRecord[] = [], page?: number) =>
  action(UPDATE_AI_POPOVER_WRITE_RECORD_LIST, { list, page });
export const updateAIPopoverLike = (requestId: string, like: number) =>
  action(UPDATE_AI_POPOVER_LIKE, { requestId, like });

/** What closing the popover forgets. */
const closedState = {
  show: false,
  mode: 'plain',
  pos: null,
  status: 'initial',
  scenarioName: null,
  scenarioOther: null,
  requestId: null,
  aiWriteRecordList: [],
  showAlert: false,
  currPage: 1,
  likeMap: {},
};

/**
 * Built on `closedState`, so a popover never opened and one just closed agree in those fields. The
 * list and map objects in there are shared, so nothing may change them in place.
 */
const initialState: AIPopoverState = {
  ...closedState,
  historyList: [],
  presetList: [],
  orderedScenarioList: [],
  counter: 0,
  limit: 100,
  durationUnit: 'NOTHING',
};

export const aiPopover: Reducer<AIPopoverState> = editorSlice(() => initialState, {
  [SHOW_AI_POPOVER]: merge,
  // The action carries no payload, so the patch comes from here. Merging instead of going back to
  // `initialState` is what keeps `historyList`, `presetList`, `counter` and `limit`.
  [HIDE_AI_POPOVER]: state => merge(state, closedState),
  [UPDATE_AI_POPOVER]: merge,
  [UPDATE_AI_POPOVER_POS]: set('pos'),
  [UPDATE_AI_POPOVER_SCENE]: set('scenarioName'),
  [UPDATE_AI_POPOVER_STATUS]: set('status'),
  [UPDATE_AI_POPOVER_ALTER]: set('showAlert'),
  // The list is replaced, not appended to, so callers send all records that should remain. The
  // type check lets a page of 0 through, which a plain truth test would take for missing.
  [UPDATE_AI_POPOVER_WRITE_RECORD_LIST]: (state, { list, page }) => ({
    ...state,
    aiWriteRecordList: list,
    currPage: typeof page === 'number' ? page : state.currPage,
  }),
  // One verdict is kept per request: a second one for the same id overwrites the first, and those
  // for other requests stay.
  [UPDATE_AI_POPOVER_LIKE]: (state, { requestId, like }) => ({
    ...state,
    likeMap: { ...state.likeMap, [requestId]: like },
  }),
});
