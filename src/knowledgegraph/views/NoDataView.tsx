/*
 * Shows the picture and text for a graph without notes, reports that this state was seen, and
 * opens a help article when the button is clicked.
 */
import { useEffect } from 'react';
import { analyticsNames, trackSubTypeEvent } from '../base/analytics';
import { type GraphSubType, GraphType } from '../base/graphTypes';
import { desktopHelpArticle, mobileHelpArticle } from '../base/helpArticles';
import { notify } from '../base/notify';
import { texts } from '../texts/texts';
import { LooseNotes } from './illustrations';
import { StatusView } from './StatusView';

interface NoDataViewProps {
  subType?: GraphSubType | null;
  darkmode: boolean;
  type?: GraphType;
}

/** There are no notes to show yet. */
export function NoDataView({ subType, darkmode, type }: NoDataViewProps) {
  // Depends on subType alone: a change of mode or language does not count as another showing, a
  // changed subtype does.
  useEffect(() => trackSubTypeEvent(subType, analyticsNames.label.showEmptyState), [subType]);
  // A type that is left out falls to the mobile article, as does every type but these two.
  const isDesktop = type === GraphType.Knowledge || type === GraphType.Bidi;
  return (
    <StatusView
      isFront
      isDark={darkmode}
      picture={<LooseNotes />}
      text={[texts.t('Common.noData.desc.part1'), texts.t('Common.noData.desc.part2')]}
      button={texts.t('Common.noData.btn')}
      onClick={() => {
        trackSubTypeEvent(subType, analyticsNames.label.clickExplore);
        notify('openLink', { href: isDesktop ? desktopHelpArticle : mobileHelpArticle });
      }}
    />
  );
}
