import { useEffect, useRef, useState } from 'react';
import type { GraphData, GraphEdge, GraphType, GraphViewSettings } from '../data/graphTypes';
import type { TitlesMap } from '../store/pageSlice';
import { GraphDrawing } from './GraphDrawing';
import styles from './graph.module.css';
import type { GraphViewAction } from './graphViewState';

export interface GraphCanvasProps extends GraphViewSettings {
  type: GraphType;
  darkmode: boolean;
  propareToUpdateEdges?: GraphEdge[] | null;
  titlesMap?: TitlesMap | null;
  /** A fresh number clears the selection. */
  clearInstruction?: number;
  handleCanvasReady?: () => void;
}

interface SharedProps {
  /** Parsed. */
  data: GraphData | null;
  isGraphReady: boolean;
  zoomLevel: number;
  dispatch: (action: GraphViewAction) => void;
}

/** Where the graph is drawn. It only tells the drawing what has changed. */
export function GraphCanvas(props: GraphCanvasProps & SharedProps) {
  const { type, data, isGraphReady, zoomLevel, dispatch, darkmode, propareToUpdateEdges, titlesMap } = props;
  const { clearInstruction, keywords, enableBiDirectionLink, enableUnrelatedNote, enableRecommend } = props;
  const container = useRef<HTMLDivElement>(null);
  const drawing = useRef<GraphDrawing>(null);
  const [failure, fail] = useState<unknown>();
  const latest = useRef(props);
  latest.current = props;
  // Thrown here it reaches the page's error view.
  if (failure) throw failure;

  // biome-ignore lint/correctness/useExhaustiveDependencies: one drawing for the view's whole life
  useEffect(() => {
    drawing.current = new GraphDrawing({
      type,
      container: container.current!,
      dispatch,
      settings: () => settingsOf(latest.current),
      isDark: () => latest.current.darkmode,
      fail,
    });
    latest.current.handleCanvasReady?.();
    return () => drawing.current?.destroy();
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: its change is the order itself
  useEffect(() => drawing.current!.clearSelection(), [clearInstruction]);

  useEffect(() => {
    if (data) drawing.current!.setData(data);
  }, [data]);

  useEffect(() => {
    if (propareToUpdateEdges) drawing.current!.updateEdges(propareToUpdateEdges);
  }, [propareToUpdateEdges]);

  useEffect(() => drawing.current!.setReady(isGraphReady), [isGraphReady]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the drawing reads the settings itself
  useEffect(() => drawing.current!.updateSettings(), [keywords, enableBiDirectionLink, enableUnrelatedNote]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the drawing reads the settings itself
  useEffect(() => drawing.current!.updateRecommended(), [enableRecommend]);

  useEffect(() => drawing.current!.zoom(zoomLevel), [zoomLevel]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the drawing reads the mode itself
  useEffect(() => drawing.current!.updateTheme(), [darkmode]);

  useEffect(() => {
    if (titlesMap) drawing.current!.updateTitles(titlesMap);
  }, [titlesMap]);

  return <div id="canvas_wrapper" className={styles.canvas} ref={container} />;
}

function settingsOf(props: GraphViewSettings): GraphViewSettings {
  const { keywords, enableRecommend, enableBiDirectionLink, enableUnrelatedNote, isAuthorized } = props;
  return { keywords, enableRecommend, enableBiDirectionLink, enableUnrelatedNote, isAuthorized };
}
