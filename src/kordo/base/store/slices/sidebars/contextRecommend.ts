import { sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

/** What the host sent for a context panel, and whether the panel is open. */
export interface ContextRecord {
  expanded?: boolean;
  firstLaunchInfo?: any;
  [member: string]: any;
}

export interface ContextRecommendState {
  contextRecommendData: ContextRecord | null;
  contextInfoData: ContextRecord | null;
}

export const SET_CONTEXT_RECOMMEND = 'SET_CONTEXT_RECOMMEND';
export const SET_CONTEXT_INFO = 'SET_CONTEXT_INFO';
export const CLEAN_CONTEXT_RECOMMEND = 'CLEAN_CONTEXT_RECOMMEND';
export const CLEAN_CONTEXT_INFO = 'CLEAN_CONTEXT_INFO';
export const FOLD_CONTEXT_RECOMMEND = 'FOLD_CONTEXT_RECOMMEND';
export const FOLD_CONTEXT_INFO = 'FOLD_CONTEXT_INFO';
export const HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO = 'HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO';

export const setContextRecommend = (payload: ContextRecord) => ({ type: SET_CONTEXT_RECOMMEND, payload });
export const setContextInfo = (payload: ContextRecord) => ({ type: SET_CONTEXT_INFO, payload });
export const cleanContextRecommend = () => ({ type: CLEAN_CONTEXT_RECOMMEND });
export const cleanContextInfo = () => ({ type: CLEAN_CONTEXT_INFO });
export const foldContextRecommend = (expanded: boolean) => ({
  type: FOLD_CONTEXT_RECOMMEND,
  payload: { expanded },
});
export const foldContextInfo = (expanded: boolean) => ({ type: FOLD_CONTEXT_INFO, payload: { expanded } });
export const hideContextFirstLoadInfo = () => ({ type: HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO });

const initialState: ContextRecommendState = { contextRecommendData: null, contextInfoData: null };

export const contextRecommend = sliceReducer<ContextRecommendState>(() => initialState, {
  [SET_CONTEXT_RECOMMEND]: (state, payload) => ({ ...state, contextRecommendData: { ...payload } }),
  [SET_CONTEXT_INFO]: (state, payload) => ({ ...state, contextInfoData: { expanded: true, ...payload } }),
  [CLEAN_CONTEXT_RECOMMEND]: state => ({ ...state, contextRecommendData: null }),
  [CLEAN_CONTEXT_INFO]: state => ({ ...state, contextInfoData: null }),
  [FOLD_CONTEXT_RECOMMEND]: (state, { expanded }) => ({
    ...state,
    contextRecommendData: { ...state.contextRecommendData, expanded },
  }),
  [FOLD_CONTEXT_INFO]: (state, { expanded }) => ({
    ...state,
    contextInfoData: { ...state.contextInfoData, expanded },
  }),
  [HIDE_CONTEXT_RECOMMEND_FIRSTLOADINFO]: state => ({
    ...state,
    contextRecommendData: { ...state.contextRecommendData, firstLaunchInfo: null },
  }),
  [RESET_CONTEXT]: () => initialState,
});
