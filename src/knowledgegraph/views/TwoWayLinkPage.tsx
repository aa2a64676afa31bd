/*
 * Shows one note's linked notes, with a hint on top while there are none. Everything comes from
 * the store's page state, which goes on to GraphContainer. The hint depends on the number of notes
 * in the record, not on its edges, so a record with one note has both a canvas and the hint.
 */
import { useEffect } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { analyticsNames, trackEvent } from '../base/analytics';
import { GraphType } from '../base/graphTypes';
import { mobileHelpArticle } from '../base/helpArticles';
import { notify } from '../base/notify';
import { commonAction } from '../store/commonSlice';
import type { GraphState } from '../store/globalStore';
import { texts } from '../texts/texts';
import { GraphContainer } from './GraphContainer';
import styles from './graph.module.css';
import { usePageLook } from './usePageLook';

function track(label: string): void {
  const { category, action } = analyticsNames;
  trackEvent({ category: category.bidiNote, action: action.noteLinkView, label });
}

/** The two-way links of one note. */
export function TwoWayLinkPage() {
  const page = useSelector((state: GraphState) => state.page);
  const { hasSetupdone, graphData, locale, darkmode, clearInstruction } = page;
  const dispatch = useDispatch();
  usePageLook(locale, darkmode);
  useEffect(() => {
    // Done in an effect because the store must not be changed while rendering.
    dispatch(commonAction('UPDATE_GRAPH_TYPE', GraphType.MobileBidi));
  }, [dispatch]);

  // The note itself is no link.
  const hasNoLinks = (graphData?.nodes?.length ?? 0) <= 1;
  // biome-ignore lint/correctness/useExhaustiveDependencies: counted for each new record
  useEffect(() => {
    // Without a record the count is 0, so this also reports once before setup, while the page is
    // still blank.
    if (hasNoLinks) track(analyticsNames.label.showEmptyState);
  }, [graphData]);

  // Has to stay below the hooks, which React needs to be called in the same order in every
  // rendering.
  if (!hasSetupdone) return null;
  return (
    <>
      <GraphContainer
        data={graphData}
        type={GraphType.MobileBidi}
        darkmode={darkmode}
        clearInstruction={clearInstruction}
      />
      {hasNoLinks && (
        <div className={styles.noLinks}>
          <p>{texts.t('Simple.main.noData.desc')}</p>
          <button
            type="button"
            className={styles.button}
            onClick={() => {
              track(analyticsNames.label.clickExplore);
              notify('openLink', { href: mobileHelpArticle });
            }}
          >
            {texts.t('Simple.main.noData.btn')}
          </button>
        </div>
      )}
    </>
  );
}
