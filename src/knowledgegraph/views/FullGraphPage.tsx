/*
 * Connects the page's store to the graph: it reads the page state, applies locale and dark mode,
 * and passes the rest to `GraphContainer` as props. Once setup is done without any data,
 * `NoDataView` takes the container's place.
 */
import { useEffect } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { analyticsNames, trackEvent } from '../base/analytics';
import { type GraphData, GraphSubType, GraphType } from '../base/graphTypes';
import { commonAction } from '../store/commonSlice';
import type { GraphState } from '../store/globalStore';
import { GraphContainer } from './GraphContainer';
import { NoDataView } from './NoDataView';
import { usePageLook } from './usePageLook';

/**
 * An object whose `nodes` list is empty still has keys, so it doesn't count as empty here.
 */
const isEmptyRecord = (data: GraphData | null | undefined) => !data || Object.keys(data).length === 0;

/** The graph of all notes and their links. */
export function FullGraphPage() {
  const page = useSelector((state: GraphState) => state.page);
  const { hasSetupdone, graphData, locale, darkmode, graphTypeForMobile } = page;
  const dispatch = useDispatch();
  usePageLook(locale, darkmode);
  // Dispatched from an effect, since a store must not change while React renders.
  useEffect(() => {
    dispatch(commonAction('UPDATE_GRAPH_TYPE', GraphType.MobileKnowledge));
  }, [dispatch]);

  // Before setup, missing data only means that it hasn't come yet, so the container is shown with
  // null.
  if (hasSetupdone && isEmptyRecord(graphData)) return <NoDataView darkmode={darkmode} />;
  return (
    <GraphContainer
      data={graphData}
      type={GraphType.MobileKnowledge}
      subType={graphTypeForMobile}
      propareToUpdateEdges={page.propareToUpdateEdges}
      titlesMap={page.titlesMap}
      darkmode={darkmode}
      clearInstruction={page.clearInstruction}
      handleCanvasReady={() => {
        const { category, action, label } = analyticsNames;
        // Without a subtype, as at the start, the view is counted as the note link view.
        if (graphTypeForMobile === GraphSubType.KnowledgeAtlas)
          trackEvent({
            category: category.knowledgeAtlas,
            action: action.graphView,
            label: label.smartRecView,
          });
        else trackEvent({ category: category.bidi, action: action.graphView, label: label.noteLinkView });
      }}
    />
  );
}
