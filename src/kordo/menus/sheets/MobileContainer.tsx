/*
 * Shows the bottom sheet that the store describes under `mobileContainer.menus`. Turning its state
 * to `on` mounts the sheet, which stays mounted after the state changes until the sheet reports
 * that it has closed. Its content is fetched by name from a registry and gets props computed from
 * the store's state. The page's scroll lock, the opener's callbacks and the notices to the host
 * follow the end of opening and the end of closing.
 */
import { type ComponentType, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { useOpenEdit } from '../../../common/note/useNote';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { hideMobileContainer } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import type { MobileSheet } from '../../base/store/slices/sidebars/mobileContainer';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { MobileComponentKey } from '../../base/widgets/MobileComponentKeys';
import { mobileMenuRegistry } from '../../base/widgets/sheet/mobileMenuRegistry';
import { useShownPart } from '../../base/widgets/sheet/useShownPart';
import { MobileBottomSheet } from './MobileBottomSheet';

interface SheetContent {
  name: string;
  Content?: ComponentType<{ client: string }>;
}

/** Nothing while it is being fetched. One that is unknown or fails to come leaves the sheet empty. */
function useContent(name: string): SheetContent | undefined {
  const [loaded, setLoaded] = useState<SheetContent>();
  useEffect(() => {
    // Cleared when the name changes or the sheet goes, so that a slow fetch can't replace the
    // content of a later name.
    let isCurrent = true;
    // An unknown name gives undefined and a failed fetch is logged and gives undefined too, so
    // both end as loaded without `Content`, which also ends the waiting.
    void Promise.resolve(mobileMenuRegistry[name as MobileComponentKey]?.())
      .catch(error => void getLogger('sheets').error(errorText(error)))
      .then(Content => isCurrent && setLoaded({ name, Content } as SheetContent));
    return () => {
      isCurrent = false;
    };
  }, [name]);
  // After a change from one name to another, the old content is still in the state. Without this
  // check it would be drawn with the new menu's props.
  return loaded?.name === name ? loaded : undefined;
}

const hide = (change?: Partial<MobileSheet>) => void dispatchToStore(hideMobileContainer(change));
const tell = (visible: boolean) => HostNotifier.send('editorMobileMenuVisibleChange', { visible });
const lockPage = (isLocked: boolean) => {
  document.documentElement.style.overflowY = isLocked ? 'hidden' : '';
};

function OpenSheet({ onGone }: { onGone: () => void }) {
  // The whole state, because `mapStateToProps` may read any part of it.
  const state = useStoreValue(whole => whole);
  const { menus } = state.mobileContainer;
  const content = useContent(menus.name);
  const place = useShownPart();
  // Measured once, on mounting: a padding of 120 with the page scrolled by 50 gives 70, and
  // scrolled by 200 gives 0 instead of a negative offset.
  const [top] = useState(() =>
    Math.max(0, Number(state.editorInfo.paddingTop ?? 0) - document.documentElement.scrollTop),
  );

  const leave = (change?: Partial<MobileSheet>) => {
    // Not called again once the state has left `on`, even if the sheet is still closing.
    if (menus.state === 'on') menus.onLeave?.();
    hide(change);
  };
  // What the opener would do at the end was meant for its own note.
  useOpenEdit(noteLives, { close: () => leave({ onCloseEnd: undefined }) });
  // Covers a sheet that is unmounted before it has closed: the page would otherwise stay
  // unscrollable.
  useEffect(() => () => lockPage(false), []);

  return (
    <div className="mobileContainer_sheet" style={place}>
      <MobileBottomSheet
        type={menus.type}
        title={menus.title}
        fromModule={menus.fromModule}
        leftButtonConfig={menus.leftButtonConfig}
        rightButtonConfig={menus.rightButtonConfig}
        state={menus.state}
        top={top}
        isWaiting={!content}
        onPullDown={leave}
        onOpenEnd={() => {
          lockPage(true);
          menus.onOpenEnd?.(editorStore.getState());
          tell(true);
        }}
        onCloseEnd={() => {
          lockPage(false);
          onGone();
          menus.onCloseEnd?.(editorStore.getState());
          tell(false);
        }}
      >
        {content?.Content && (
          <content.Content client={platform.getClient()} {...menus.mapStateToProps(state)} />
        )}
      </MobileBottomSheet>
    </div>
  );
}

/** The sheet in which phones show the pickers and menus of the note's blocks. */
export function MobileContainer() {
  const isOn = useStoreValue(({ mobileContainer }) => mobileContainer.menus.state === 'on');
  const [isVisible, setVisible] = useState(false);
  // Setting state while rendering makes React render again at once; the `!isVisible` guard ends
  // that after one round. Nothing here sets it back when `isOn` falls: `onGone` does.
  if (isOn && !isVisible) setVisible(true);
  const layer = document.querySelector('vq-components') ?? document.body;
  return isVisible && createPortal(<OpenSheet onGone={() => setVisible(false)} />, layer);
}
