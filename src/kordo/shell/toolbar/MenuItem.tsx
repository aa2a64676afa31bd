import type { ReactNode } from 'react';
import { TipTarget, type TipTargetProps } from '../../../common/ui/tooltip/TipTarget';
import { kordoL10n } from '../../base/l10n/localizer';

export interface MenuItemProps extends Omit<TipTargetProps, 'tip' | 'quiet'> {
  children?: ReactNode;
  /** The text key of the tooltip. */
  label?: string;
  /** The active item has no tooltip, unless `allwaysShow` is set. */
  selected?: boolean;
  allwaysShow?: boolean;
  /** Only the content is drawn. */
  disable?: boolean;
  doAction?: unknown;
}

/** What toolbars and menus wrap around their buttons. */
export function MenuItem({
  children,
  label,
  selected = false,
  allwaysShow = false,
  disable = false,
  doAction: _,
  ...rest
}: MenuItemProps) {
  if (disable) return children;
  return (
    <TipTarget {...rest} tip={label && kordoL10n.t(label)} quiet={selected && !allwaysShow}>
      {children}
    </TipTarget>
  );
}
