/*
 * Builds the reducer and the action creators of a graph page's state from tables, so that both
 * agree on type names and members. `createPageSlice` is called once for each page with that page's
 * prefix, which keeps their action types apart. `update` writes a value under the member that the
 * table names, and the handler for the same type copies it from there into the state.
 */
import { type Reducer, type StoreAction, sliceReducer } from '../../common/store/slice';
import type { GraphData, GraphEdge, GraphSubType } from '../base/graphTypes';

export type TitlesMap = Record<string, string>;

/** What the host's commands have set. The two-way link page uses the first members only. */
export interface GraphPageState {
  hasSetupdone: boolean;
  graphData: GraphData | null;
  /** "zh_CN", "en", or nothing before setup. */
  locale: string;
  darkmode: boolean;
  /** A fresh number for each order to clear the selection. */
  clearInstruction: number;
  /**
   * Null at the start in the full graph's slice, absent in the two-way link slice.
   */
  propareToUpdateEdges?: GraphEdge[] | null;
  titlesMap?: TitlesMap | null;
  graphTypeForMobile?: GraphSubType | null;
}

/** Action suffix, the action's member that carries the value, and the field that takes it. */
const sharedActions = {
  UPDATE_GRAPHDATA: ['data', 'graphData'],
  UPDATE_LOCALE: ['locale', 'locale'],
  UPDATE_DARKMODE: ['darkmode', 'darkmode'],
  UPDATE_CLEAR_INSTRUCTION: ['data', 'clearInstruction'],
} as const;

const fullGraphActions = {
  UPDATE_GRAPH_EDGE: ['edges', 'propareToUpdateEdges'],
  UPDATE_TITLES_MAP: ['titlesMap', 'titlesMap'],
  UPDATE_GRAPH_TYPE_FOR_MOBILE: ['data', 'graphTypeForMobile'],
} as const;

const allActions = { ...sharedActions, ...fullGraphActions };
type Actions = typeof allActions;

export interface PageSlice {
  reducer: Reducer<GraphPageState>;
  setupDone(): StoreAction;
  update<Suffix extends keyof Actions>(
    suffix: Suffix,
    value: GraphPageState[Actions[Suffix][1]],
  ): StoreAction;
}

function createPageSlice(
  prefix: string,
  actions: Partial<Actions>,
  ownFields: Partial<GraphPageState>,
): PageSlice {
  const initial: GraphPageState = {
    hasSetupdone: false,
    graphData: null,
    locale: '',
    darkmode: false,
    clearInstruction: 0,
    ...ownFields,
  };
  // With the full graph's prefix, UPDATE_LOCALE becomes MOBILE_GRAPH_PAGE_UPDATE_LOCALE, whose
  // handler copies `action.locale` to `state.locale`.
  const handlers = Object.entries(actions).map(([suffix, [member, field]]) => [
    prefix + suffix,
    (state: GraphPageState, _payload: unknown, action: StoreAction) => ({
      ...state,
      [field]: action[member],
    }),
  ]);
  return {
    reducer: sliceReducer(() => initial, {
      ...Object.fromEntries(handlers),
      [`${prefix}SETUPDONE`]: state => ({ ...state, hasSetupdone: true }),
    }),
    setupDone: () => ({ type: `${prefix}SETUPDONE` }),
    // The member comes from `allActions`, whichever slice this is; the reducer has handlers only
    // for the slice's own `actions`.
    update: (suffix, value) => ({ type: prefix + suffix, [allActions[suffix][0]]: value }),
  };
}

export const fullGraphSlice = createPageSlice('MOBILE_GRAPH_PAGE_', allActions, {
  propareToUpdateEdges: null,
  titlesMap: null,
  graphTypeForMobile: null,
});

export const twoWayLinkSlice = createPageSlice('MOBILE_SIMPLE_PAGE_', sharedActions, {});
