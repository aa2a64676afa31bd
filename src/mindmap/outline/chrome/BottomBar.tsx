/*
 * Shows the node count and, where it is allowed, a button for the full screen. A click only sends
 * a request through the event manager. The button changes once the browser reports
 * fullscreenchange, which sets the store's flag and the class on the body, and the flag then comes
 * back through a selector.
 */
import { useEffect } from 'react';
import { useSelector } from 'react-redux';
import { Icon } from '../../../common/ui/icons/Icon';
import { PLATFORM } from '../../base/pageConstants';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { i18n } from '../i18n';
import { exitFullscreen, fullscreen } from '../store/actions';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { track } from '../store/report';
import { fullscreenSelector, nodeAmountSelector, readonlySelector } from '../store/selectors';

function listenFullscreenChange(): void {
  // Asks the document instead of flipping the flag, so leaving with the browser's own Escape key
  // is followed as well.
  const isFull = Boolean(document.fullscreenElement);
  appStore.dispatch(isFull ? fullscreen() : exitFullscreen());
  document.body.classList.toggle('fullscreen', isFull);
}

/** The host carries the change out. */
function toggleFullscreen(): void {
  appStore.getState().eventManager?.dispatch('requestScreenfullChange');
  // Entering is tracked, leaving isn't: while an element fills the screen the condition fails.
  if (document.fullscreenEnabled && !document.fullscreenElement) track('toolbar', 'click_fullscreen_btn');
}

/** How many nodes there are, and the way to the full screen. */
export function BottomBar() {
  const nodeAmount = useSelector(nodeAmountSelector);
  const isFull = useSelector(fullscreenSelector);
  // Needs both the right platform and a map that can be edited; otherwise just the count is shown.
  const canFill = useSelector(
    (state: OutlineState) => state.platform === PLATFORM.ZENTOVA && !readonlySelector(state),
  );

  useEffect(() => {
    if (!document.fullscreenEnabled) return;
    document.addEventListener('fullscreenchange', listenFullscreenChange);
    // React doesn't manage the body's class, so it would outlast the bar if it weren't removed
    // here.
    return () => {
      document.removeEventListener('fullscreenchange', listenFullscreenChange);
      document.body.classList.remove('fullscreen');
    };
  }, []);

  const title = isFull ? '退出全屏编辑' : '全屏编辑';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press leaves the caret in the text.
    <div className="outline__bottom-bar" data-outline-chrome onMouseDown={event => event.preventDefault()}>
      <span>
        {i18n.getString('Toolbar.nodeCount')}: {nodeAmount}
      </span>
      {canFill && (
        <button type="button" title={title} aria-label={title} onClick={toggleFullscreen}>
          <Icon icon={isFull ? mindMapIcons.leaveFullscreen : mindMapIcons.fullscreen} size={14} />
        </button>
      )}
    </div>
  );
}
