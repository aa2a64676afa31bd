import { PopupCacheStatus, PopupData } from '../../base/guide/guideData';
import { showGuide } from '../../base/guide/showGuide';
import { appStore } from '../store/appStore';
import { track } from '../store/report';

/** Shows the outline's tips that the user hasn't seen, by what the host knows of them. */
export function receivePopupInfo(_name: string, value?: string): boolean {
  const { platform, eventManager } = appStore.getState();
  const wasShown = document.querySelector('.popup');
  const answer = showGuide({
    value,
    tips: PopupData.outlineData,
    initial: PopupCacheStatus.outlineCache,
    platform,
    dispatch(event, info) {
      // Counted below, and only when there was something to show.
      if (event !== 'mindMappingAnalytics') eventManager?.dispatch(event, info);
    },
    targetOf: id => document.getElementById(id),
  });
  if (!wasShown && document.querySelector('.popup')) track('popup', 'show', 'outline_mode');
  return answer;
}
