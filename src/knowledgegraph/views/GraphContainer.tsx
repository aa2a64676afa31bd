import { type ComponentType, useEffect, useMemo, useReducer } from 'react';
import {
  type GraphData,
  type GraphSubType,
  GraphType,
  isMobileType,
  isTwoWayLinkType,
} from '../base/graphTypes';
import { desktopHelpArticle, mobileHelpArticle } from '../base/helpArticles';
import { notify } from '../base/notify';
import { parseGraphData } from '../data/parseGraphData';
import { graphViewReducer, initialGraphViewState } from '../render/graphViewState';
import { scaleToLevel, twoWayLinkScale } from '../render/scale';
import { texts } from '../texts/texts';
import { GraphCanvas } from './GraphCanvas';
import type { GraphCanvasProps } from './GraphDrawing';
import styles from './graph.module.css';
import { NothingFound } from './illustrations';
import { LoadingView } from './LoadingView';
import { NoDataView } from './NoDataView';
import { StatusView } from './StatusView';
import { ZoomSlider } from './ZoomSlider';

/** The graph has notes, but none that the settings let through. */
function EmptyResultView({ type }: { type: GraphType }) {
  const href = type === GraphType.Knowledge ? desktopHelpArticle : mobileHelpArticle;
  return (
    <StatusView
      picture={<NothingFound />}
      text={[texts.t('Common.empty.desc.part1'), texts.t('Common.empty.desc.part2')]}
      button={texts.t('Common.empty.btn')}
      onClick={() => notify('openLink', { href })}
    />
  );
}

export interface GraphContainerProps extends GraphCanvasProps {
  data: GraphData | null;
  subType?: GraphSubType | null;
  onGraphChange?: (isGraphReady: boolean) => void;
  /** Shown in place of everything else. */
  SubComponent?: ComponentType;
}

/** More notes than this take a while after the layout too. */
const hugeCount = 500;

const failures = new WeakMap<GraphData, unknown>();

/** A rendering that fails is tried again, but the host is to hear of a bad record once. */
function parseOnce(data: GraphData | null): GraphData | null {
  if (!data) return null;
  if (failures.has(data)) throw failures.get(data);
  try {
    return parseGraphData(data);
  } catch (error) {
    failures.set(data, error);
    throw error;
  }
}

/** Parses the data and chooses what shows: the graph, its loading, or why there is none. */
export function GraphContainer({
  data,
  subType,
  onGraphChange,
  SubComponent,
  ...canvas
}: GraphContainerProps) {
  const { type, darkmode } = canvas;
  const [state, dispatch] = useReducer(graphViewReducer, initialGraphViewState);
  const { isGraphReady, isEmpty, progress } = state;
  const parsed = useMemo(() => parseOnce(data), [data]);
  const count = parsed?.nodes?.length ?? 0;
  const isTwoWayLink = isTwoWayLinkType(type);

  useEffect(() => {
    if (isTwoWayLink) dispatch({ type: 'zoomChange', payload: { zoomLevel: scaleToLevel(twoWayLinkScale) } });
  }, [isTwoWayLink]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once for each change
  useEffect(() => onGraphChange?.(isGraphReady), [isGraphReady]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once for each change
  useEffect(() => {
    if (count === 0) onGraphChange?.(true);
  }, [parsed]);

  if (SubComponent) return <SubComponent />;
  if (!parsed) return isTwoWayLink ? null : <LoadingView progress={progress} darkmode={darkmode} />;
  if (count === 0 && isTwoWayLink) return null;
  return (
    <>
      {count === 0 && <NoDataView subType={subType} darkmode={darkmode} type={type} />}
      {count > 0 && !isGraphReady && (
        <LoadingView progress={progress} darkmode={darkmode} isHugeData={count > hugeCount} />
      )}
      <div className={styles.graph} style={{ visibility: isGraphReady ? 'visible' : 'hidden' }}>
        <GraphCanvas
          {...canvas}
          data={parsed}
          isGraphReady={isGraphReady}
          zoomLevel={state.zoomLevel}
          dispatch={dispatch}
        />
        {!isMobileType(type) && <ZoomSlider level={state.zoomLevelOnlyForSlider} dispatch={dispatch} />}
        {isEmpty && !isTwoWayLink && <EmptyResultView type={type} />}
      </div>
    </>
  );
}
