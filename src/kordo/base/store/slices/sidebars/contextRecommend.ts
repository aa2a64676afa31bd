/*
 * Holds two independent records, the recommendations and the information that explains them.
 * Setting one replaces it whole, folding changes only its expanded member, and cleaning makes it
 * null. The setters copy the payload, so the stored record is not the caller's own object.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface ContextItem {
  sourceId: string;
  /** "note", "news", "people", "company", or another. */
  kind: string;
  author: string;
  thumbnail: string;
  link: string;
  title: string;
  date: string;
  text: string;
  canShare: boolean;
}

/** What the host sent for the recommendation panel, and whether the panel is open. */
export interface ContextRecord {
  expanded?: boolean;
  contextSectionLabel?: string;
  hideIndicatorLabelWhenExpanded?: string;
  hideIndicatorLabelWhenCollapsed?: string;
  firstLaunchInfo?: Record<string, string> | null;
  chatButtonLabel?: string;
  shareButtonLabel?: string;
  toastNotificationHeaderLabel?: string;
  toastNotificationFooterLabel?: string;
  items?: ContextItem[];
}

/** What explains the recommendations. */
export interface ContextInfoRecord {
  expanded?: boolean;
  headline?: string;
  infoSections?: { type: 'note' | 'article' | 'person'; title: string; text: string }[];
  buttonLabel?: string;
  hideOnButtonClick?: boolean;
}

/**
 * Null means there is no record, which is not the same as a folded panel: that one has a record
 * with expanded false.
 */
export interface ContextRecommendState {
  contextRecommendData: ContextRecord | null;
  contextInfoData: ContextInfoRecord | null;
}

export const SET_CONTEXT_RECOMMEND = 'SET_CONTEXT_RECOMMEND';
export const SET_CONTEXT_INFO = 'SET_CONTEXT_INFO';
export const CLEAN_CONTEXT_RECOMMEND = 'CLEAN_CONTEXT_RECOMMEND';
export const CLEAN_CONTEXT_INFO = 'CLEAN_CONTEXT_INFO';
export const FOLD_CONTEXT_RECOMMEND = 'FOLD_CONTEXT_RECOMMEND';
export const FOLD_CONTEXT_INFO = 'FOLD_CONTEXT_INFO';
export const HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO = 'HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO';

export const setContextRecommend = (payload: ContextRecord) => action(SET_CONTEXT_RECOMMEND, payload);
export const setContextInfo = (payload: ContextInfoRecord) => action(SET_CONTEXT_INFO, payload);
export const cleanContextRecommend = () => action(CLEAN_CONTEXT_RECOMMEND);
export const cleanContextInfo = () => action(CLEAN_CONTEXT_INFO);
/**
 * The argument is the state to end in, despite the name: foldContextRecommend(true) opens the
 * panel and false closes it.
 */
export const foldContextRecommend = (expanded: boolean) => action(FOLD_CONTEXT_RECOMMEND, { expanded });
export const foldContextInfo = (expanded: boolean) => action(FOLD_CONTEXT_INFO, { expanded });
export const hideContextFirstLoadInfo = () => action(HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO);

const initialState: ContextRecommendState = { contextRecommendData: null, contextInfoData: null };

export const contextRecommend: Reducer<ContextRecommendState> = editorSlice(() => initialState, {
  // No default for expanded here, unlike the information below: if the payload lacks it, it is
  // undefined even when the panel was open before.
  [SET_CONTEXT_RECOMMEND]: (state, payload) => ({ ...state, contextRecommendData: { ...payload } }),
  // The default comes first so that the payload can overrule it: { headline } is stored as
  // expanded, { headline, expanded: false } as folded.
  [SET_CONTEXT_INFO]: (state, payload) => ({ ...state, contextInfoData: { expanded: true, ...payload } }),
  [CLEAN_CONTEXT_RECOMMEND]: state => ({ ...state, contextRecommendData: null }),
  [CLEAN_CONTEXT_INFO]: state => ({ ...state, contextInfoData: null }),
  // Spreading null adds nothing, so folding with no record stores { expanded } alone. From then on
  // the data is no longer null, and a check for null does not tell that items are there.
  [FOLD_CONTEXT_RECOMMEND]: (state, { expanded }) => ({
    ...state,
    contextRecommendData: { ...state.contextRecommendData, expanded },
  }),
  [FOLD_CONTEXT_INFO]: (state, { expanded }) => ({
    ...state,
    contextInfoData: { ...state.contextInfoData, expanded },
  }),
  // Drops only the first-launch information and keeps items and labels. With no record it leaves {
  // firstLaunchInfo: null }, again not null itself.
  [HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO]: state => ({
    ...state,
    contextRecommendData: { ...state.contextRecommendData, firstLaunchInfo: null },
  }),
  [RESET_CONTEXT]: () => initialState,
});
