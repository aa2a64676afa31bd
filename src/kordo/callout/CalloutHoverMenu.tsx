/*
 * Builds the hover menu of one callout: colours, copy, delete and what commentMenuItem adds. It
 * keeps no state; node and place come from CalloutView, which renders it anew when the block is
 * drawn. Edits go through calloutActions, and the changed node then comes back as a prop.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import { kordoL10n } from '../base/l10n/localizer';
import { copyByPlatform } from '../base/page/browsers';
import type { BlockPlace } from '../base/views/blockActions';
import { commentMenuItem } from '../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../base/widgets/chrome/hoverMenuIcons';
import { beginAt } from '../base/writer/beginAt';
import { CalloutColorMenu } from './CalloutColorMenu';
import { colorCallout, copyCallout, deleteCallout } from './calloutActions';
import { calloutColorOf } from './calloutColors';

interface CalloutHoverMenuProps {
  place: BlockPlace;
  node: Node;
  pos: ResolvedPos;
  box: HTMLElement;
  selected: boolean;
  isDark: boolean;
  /** The pointer is over the callout. */
  enterCallout: boolean;
  /** Hears when the list of colours opens and closes. */
  changeHoverMenuIsShow(isShown: boolean): void;
}

/**
 * The rest props, enterCallout and changeHoverMenuIsShow, go to the colour menu as they are.
 */
export function CalloutHoverMenu({
  place,
  node,
  pos,
  box,
  selected,
  isDark,
  ...pointer
}: CalloutHoverMenuProps) {
  const { view } = place;
  // The dark mode is passed on here because the swatches show the colours themselves.
  const { colors, current } = calloutColorOf(node.attrs.bgColorId, isDark);
  const choose = (id: string, label: (typeof colors)[number]['label']) => {
    // Picking the current colour changes no attribute, but beginAt and the focus still follow.
    if (id !== current.id) colorCallout(place, { id, label });
    beginAt(place);
    view.focus();
  };
  const menus: HoverMenuItem[] = [
    {
      id: 'colorSet',
      component: (
        <CalloutColorMenu
          selectedId={current.id}
          subMenu={colors.map(color => ({ ...color, action: () => choose(color.id, color.label) }))}
          label={kordoL10n.t('Callout Background')}
          {...pointer}
        />
      ),
    },
    {
      id: 'copy',
      tip: kordoL10n.t('convert menu copy'),
      icon: hoverMenuIcons.copy,
      action: () => copyCallout(place, copyByPlatform),
    },
    {
      id: 'del',
      tip: kordoL10n.t('convert menu del'),
      icon: hoverMenuIcons.del,
      action() {
        deleteCallout(place);
        // The click may have moved the focus to a button, so the editor takes it back.
        view.focus();
      },
    },
    ...commentMenuItem(place),
  ];
  const className = `calloutHoverMenuWrap ${pointer.enterCallout ? 'isActive' : ''}`;
  return <HoverMenu menus={menus} pos={pos} el={box} selected={selected} className={className} />;
}
