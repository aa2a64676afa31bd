import { isDesktopClient } from '../platform';
import { createGuideCard } from './guideCard';
import { type GuideStatus, type GuideTip, type GuideTips, VERSION } from './guideData';

export interface GuideOptions {
  /** What the host knows, as JSON text by version; nothing for a new user. */
  value: string | undefined;
  tips: GuideTips;
  /** What holds when the host knows nothing. */
  initial: GuideStatus;
  platform: string | undefined;
  dispatch(event: string, info: object): void;
  /** The element that a tip's card goes into. */
  targetOf(id: string): Element | null | undefined;
}

/** Shows the tips that the user hasn't seen, the last one first, and tells the host of each that is dismissed. */
export function showGuide({ value, tips, initial, platform, dispatch, targetOf }: GuideOptions): boolean {
  try {
    const status: GuideStatus = (value && JSON.parse(value)[VERSION]) || initial;
    const waiting = tips.directivityData.filter(({ id }) => status.directivityStatus[id] === true);
    const others = tips.randomData.filter(({ id }) => status.randomStatus[id] === true);
    if (document.querySelector('.popup')) return true;
    dispatch('mindMappingAnalytics', { category: 'mindmap_editor', action: 'popup', label: 'show' });
    if (!isDesktopClient(platform)) return true;

    const dismiss = (list: Record<string, boolean>, id: string) => {
      list[id] = false;
      setTimeout(() => dispatch('updatePopupStatus', { [VERSION]: status }));
      showNext();
    };
    const show = (
      tip: GuideTip,
      list: Record<string, boolean>,
      place: Element | null | undefined,
      className: string,
    ) => {
      if (!place) throw new Error(`nothing to point at for ${tip.id}`);
      const card = createGuideCard({ ...tip, picture: tip.url(platform ?? '') }, `popup ${className}`, () => {
        card.remove();
        dismiss(list, tip.id);
      });
      place.append(card);
    };
    const style = platform === 'mac' ? 'popupMac' : 'popupWin';
    const showNext = () => {
      const tip = waiting.pop();
      if (tip) {
        show(tip, status.directivityStatus, targetOf(tip.id), `directivityPopupContainer ${style}`);
        return;
      }
      const other = others.pop();
      if (other) show(other, status.randomStatus, document.body, `randomPopupContainer ${style}`);
    };
    showNext();
    return true;
  } catch {
    return false;
  }
}
