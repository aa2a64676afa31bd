/*
 * Keeps the state that both graph pages share, apart from what the host sets. One table of
 * suffixes and fields drives both sides: `commonAction` builds an action from a suffix, and the
 * reducer gets one handler for each entry, which puts the action's `data` into the matching field.
 */
import { merge, type Reducer, type StoreAction, sliceReducer } from '../../common/store/slice';
import { GraphType } from '../base/graphTypes';

/** What the painter tells the rest of the page; the same in both pages. */
export interface CommonGraphState {
  linkInfo: unknown;
  isShowPop: boolean;
  nodeInternalUrl: string | null;
  /** Where the tapped node is on the screen. */
  positionInfo: { x: number; y: number } | null;
  isShowMore: boolean;
  clickedNodeGuid: string;
  graphType: GraphType;
}

/**
 * A new entry needs its field in `CommonGraphState` and in the initial state below; `as const`
 * lets `commonAction` check the type of `data` for each suffix.
 */
const fields = {
  UPDATE_LINK_INFO: 'linkInfo',
  UPDATE_IS_SHOW_POP: 'isShowPop',
  UPDATE_NODE_INTERNAL_URL: 'nodeInternalUrl',
  UPDATE_POSITIONINFO: 'positionInfo',
  UPDATE_IS_SHOW_MORE: 'isShowMore',
  UPDATE_CLICKED_NODE_GUID: 'clickedNodeGuid',
  UPDATE_GRAPH_TYPE: 'graphType',
} as const;

const typeOf = (suffix: string) => `GLOBAL_${suffix}`;

export function commonAction<Suffix extends keyof typeof fields>(
  suffix: Suffix,
  data: CommonGraphState[(typeof fields)[Suffix]],
): StoreAction {
  return { type: typeOf(suffix), data };
}

export const commonReducer: Reducer<CommonGraphState> = sliceReducer<CommonGraphState>(
  () => ({
    linkInfo: null,
    isShowPop: false,
    nodeInternalUrl: null,
    positionInfo: null,
    isShowMore: false,
    clickedNodeGuid: '',
    graphType: GraphType.Knowledge,
  }),
  Object.fromEntries(
    Object.entries(fields).map(([suffix, field]) => [
      typeOf(suffix),
      (state: CommonGraphState, _payload: unknown, action: StoreAction) =>
        merge(state, { [field]: action.data }),
    ]),
  ),
);
