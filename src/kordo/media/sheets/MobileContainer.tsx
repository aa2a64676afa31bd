/*
 * Shows on phones a bottom sheet whose content and handlers come from the store's
 * `mobileContainer.menus`. The store switches it on or off, while local state keeps it mounted
 * until its closing has ended. The content component is loaded by name and fed from the store, and
 * the host is told once the sheet has opened or closed.
 */
import { type ComponentType, useEffect, useState } from 'react';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { editorStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { MobileComponentKey } from '../../base/widgets/MobileComponentKeys';
import { BottomSheet } from '../../base/widgets/sheet/BottomSheet';
import { sheetComponents } from '../../base/widgets/sheetComponents';

function SheetContent({
  name,
  mapStateToProps,
}: {
  name: string;
  mapStateToProps: (state: StoreState) => object;
}) {
  const [Content, setContent] = useState<ComponentType<any>>();
  const state = useStoreValue(whole => whole);
  useEffect(() => {
    let isCurrent = true;
    // A component that arrives after the name has changed or the sheet has gone is dropped through
    // `isCurrent`.
    sheetComponents[name as MobileComponentKey]?.().then(loaded => {
      // React calls a function given to a state setter, so the component is wrapped in one to be
      // stored rather than run.
      if (isCurrent) setContent(() => loaded);
    });
    return () => {
      isCurrent = false;
    };
  }, [name]);
  return Content && <Content client={platform.getClient()} {...mapStateToProps(state)} />;
}

/** The sheet in which phones show the pickers and menus of the note's blocks. */
export function MobileContainer() {
  const menus = useStoreValue(({ mobileContainer }) => mobileContainer.menus);
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const [isVisible, setVisible] = useState(false);
  const [top, setTop] = useState(0);
  // A note that stops being editable closes the sheet too.
  const isOn = menus.state === 'on' && editable;

  useEffect(() => {
    if (!isOn) return;
    const { paddingTop } = editorStore.getState().editorInfo;
    // The part of the padding not yet scrolled away: 100 with 30 scrolled gives 70, with 150
    // scrolled 0.
    setTop(Math.max(0, Number(paddingTop ?? 0) - document.documentElement.scrollTop));
    setVisible(true);
  }, [isOn]);

  if (!isVisible) return null;
  const tell = (visible: boolean) => HostNotifier.send('editorMobileMenuVisibleChange', { visible });
  return (
    <div className="mobileContainer_sheet">
      <BottomSheet
        type={menus.type}
        title={menus.title}
        fromModule={menus.fromModule}
        leftButtonConfig={menus.leftButtonConfig}
        rightButtonConfig={menus.rightButtonConfig}
        isOpen={isOn}
        top={top}
        onOpenEnd={() => {
          // Keeps the page behind from scrolling until `onCloseEnd` lifts this.
          document.documentElement.style.overflowY = 'hidden';
          menus.onOpenEnd?.(editorStore.getState());
          tell(true);
        }}
        onCloseEnd={() => {
          document.documentElement.style.overflowY = '';
          // Only now does the sheet unmount: doing so when `isOn` turns false would cut off its
          // closing.
          setVisible(false);
          menus.onCloseEnd?.();
          tell(false);
        }}
      >
        <SheetContent name={menus.name} mapStateToProps={menus.mapStateToProps} />
      </BottomSheet>
    </div>
  );
}
