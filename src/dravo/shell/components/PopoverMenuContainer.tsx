import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { ElementPopover } from '../../../common/ui/popover/ElementPopover';
import { windowRect } from '../../base/dom/zoom';
import { store } from '../../base/store/pageStore';
import type { PopoverMenuState } from '../../base/store/slices/popoverMenu';

const icons = {
  'action-edit': commonIcons.pencil,
  'action-preview': commonIcons.fullScreen,
  'action-more-options': commonIcons.more,
};

// The definitions come once, and the slice may have been replaced before anything is drawn.
let definitions: NonNullable<PopoverMenuState['popoverDefinitions']> = {};
store.subscribe(() => {
  definitions = store.getState().popoverMenu.popoverDefinitions ?? definitions;
});

/** Shows the popover that was asked for above its element. */
export function PopoverMenuContainer({ showPopover, targetElement, settings }: PopoverMenuState) {
  return (
    <div className="popovermenucontainer">
      {Object.entries(definitions).map(([name, actions]) => (
        <ElementPopover
          key={name}
          target={name === showPopover ? targetElement : null}
          rectOf={windowRect}
          actions={actions.map(({ id, icon, label }) => ({
            id,
            label,
            icon: icons[icon],
            ...settings?.[id],
          }))}
        />
      ))}
    </div>
  );
}
