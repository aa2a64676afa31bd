/*
 * Draws the list of recommended cards below the note, with a heading that folds it, an optional
 * first-launch notice and a popup for cards that arrive out of sight. Everything comes from
 * contextRecommendData in the store. Folding and dismissing go back through store actions, and the
 * host is told of both, so the panel itself keeps only the popup's state.
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { HostNotifier } from '../../base/host/hostNotifier';
import { type ContextRecord, foldContextRecommend, hideContextFirstLoadInfo } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { ContextCard } from './ContextCard';
import './contextPanels.css';

const module = 'context';

function FirstLaunch({ info }: { info: Record<string, string> }) {
  // Both answers travel as openLink messages with a word in place of an address. Only 'dismiss'
  // also takes the notice out of the store; after 'learnMore' it stays.
  const answer = (href: string) => (event: MouseEvent) => {
    event.stopPropagation();
    HostNotifier.send('openLink', { href, module, kind: 'firstLaunch', sharing: false });
    if (href === 'dismiss') dispatchToStore(hideContextFirstLoadInfo());
  };
  return (
    <div className="vq-context-first-launch">
      <strong>{info.headline}</strong>
      <p>{info.subHeadline}</p>
      <button type="button" onClick={answer('learnMore')}>
        {info.learnMoreLinkLabel}
      </button>
      <button type="button" onClick={answer('dismiss')}>
        {info.dismissButtonLabel}
      </button>
    </div>
  );
}

/** New cards below the fold announce themselves for a while. */
function useArrival(data: ContextRecord) {
  const [isShown, show] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the data is an arrival.
  useEffect(() => {
    const root = document.getElementById('vq-context-recommend-root');
    // Compares where the panel starts with the window's height, without regard to scrolling. In a
    // window 800 high, a panel at 1500 announces itself and one at 600 doesn't.
    const isBelow = root && root.offsetTop > document.documentElement.clientHeight;
    if (isBelow) {
      show(true);
      timer.current = setTimeout(() => show(false), 5500);
    }
    // Runs before the next arrival and on unmount, so an old timer can't cut a newer popup short.
    return () => clearTimeout(timer.current);
  }, [data]);
  // Pressing the popup stops the countdown, so it can't vanish under the finger; letting go hides
  // it at once.
  return { isShown, hold: () => clearTimeout(timer.current), hide: () => show(false) };
}

function Panel({ data }: { data: ContextRecord }) {
  const arrival = useArrival(data);
  const items = data.items ?? [];
  const toggle = () => {
    // Worked out once, so that store and host get the same value. A missing expanded counts as
    // folded, and the first click opens the list.
    const expanded = !data.expanded;
    dispatchToStore(foldContextRecommend(expanded));
    HostNotifier.send('contextExpanded', { module, expanded });
  };
  return (
    <section className="vq-context" id="vq-context">
      <header>
        <h2 className="vq-context-label">{data.contextSectionLabel}</h2>
        <button
          type="button"
          aria-expanded={Boolean(data.expanded)}
          className={data.expanded ? 'vq-context-hide-label' : 'vq-context-show-label'}
          onClick={toggle}
        >
          {data.expanded ? data.hideIndicatorLabelWhenExpanded : data.hideIndicatorLabelWhenCollapsed}
        </button>
      </header>
      {data.firstLaunchInfo && Object.keys(data.firstLaunchInfo).length > 0 && (
        <FirstLaunch info={data.firstLaunchInfo} />
      )}
      <div className="vq-context-items" hidden={!data.expanded}>
        {items.map(item => (
          <ContextCard
            key={item.link}
            item={item}
            shareLabel={item.kind === 'people' ? data.chatButtonLabel : data.shareButtonLabel}
          />
        ))}
      </div>
      {arrival.isShown && (
        <div
          className="vq-context-popup"
          role="status"
          onPointerDown={arrival.hold}
          onPointerUp={arrival.hide}
        >
          <small>{data.toastNotificationHeaderLabel ?? 'FIX HEADER'}</small>
          <div className={items[0]?.kind}>{items[0]?.title}</div>
          <small>{data.toastNotificationFooterLabel ?? 'FIX HEADER'}</small>
          <Icon icon={commonIcons.chevronDown} size={16} />
        </div>
      )}
    </section>
  );
}

/** Notes, news and people that have to do with the note, as the host finds them. */
export function ContextRecommendPanel() {
  // Panel is mounted only once there is data, so its arrival effect also runs for the very first
  // cards.
  const data = useStoreValue(state => state.contextRecommend.contextRecommendData);
  return data && <Panel data={data} />;
}
