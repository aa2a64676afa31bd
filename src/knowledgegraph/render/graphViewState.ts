export interface GraphViewState {
  /** The zoom level last asked for by the slider or its buttons, 0 to 100. */
  zoomLevel: number;
  /** The drawing is laid out, painted and scaled. */
  isGraphReady: boolean;
  isEmpty: boolean;
  /** The level that the slider shows, which gestures change too. */
  zoomLevelOnlyForSlider: number;
  /** Of the layout, 0 to 1. */
  progress: number;
}

export type GraphViewAction =
  | { type: 'zoomIn' | 'zoomOut' }
  | { type: 'zoomChange'; payload: Pick<GraphViewState, 'zoomLevel'> }
  | { type: 'graphReadyChange'; payload: Pick<GraphViewState, 'isGraphReady'> }
  | { type: 'isEmptyChange'; payload: Pick<GraphViewState, 'isEmpty'> }
  | { type: 'changeZoomLevelOnlyForSlider'; payload: Pick<GraphViewState, 'zoomLevelOnlyForSlider'> }
  | { type: 'progressChange'; payload: Pick<GraphViewState, 'progress'> };

const step = 10;

export const initialGraphViewState: GraphViewState = {
  zoomLevel: 50,
  isGraphReady: false,
  isEmpty: false,
  zoomLevelOnlyForSlider: 50,
  progress: 0,
};

export function graphViewReducer(state: GraphViewState, action: GraphViewAction): GraphViewState {
  switch (action.type) {
    case 'zoomIn':
      return { ...state, zoomLevel: Math.min(state.zoomLevel + step, 100) };
    case 'zoomOut':
      return { ...state, zoomLevel: Math.max(state.zoomLevel - step, 0) };
    case 'zoomChange':
    case 'graphReadyChange':
    case 'isEmptyChange':
    case 'changeZoomLevelOnlyForSlider':
    case 'progressChange':
      return { ...state, ...action.payload };
    default:
      return state;
  }
}
