import type { CSSProperties, ReactNode } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../../common/ui/icons/iconSprite';
import type { ControlData } from '../ToolbarButton';
import classes from './submenu.module.css';

interface SubmenuItemProps extends ControlData {
  icon?: IconSymbol;
  /** The tick's place stays free while it is false; without it there is none. */
  ticked?: boolean;
  /** It leads elsewhere. */
  arrow?: boolean;
  disabled?: boolean;
  style?: CSSProperties;
  onClick?: () => void;
  children: ReactNode;
}

/** One line of a submenu. Like the toolbar's buttons it carries what it does in its attributes. */
export function SubmenuItem({
  icon,
  ticked,
  arrow,
  disabled,
  style,
  onClick,
  children,
  ...data
}: SubmenuItemProps) {
  const role =
    ticked === undefined ? { role: 'menuitem' } : { role: 'menuitemradio', 'aria-checked': ticked };
  return (
    <button
      type="button"
      {...role}
      aria-disabled={disabled}
      tabIndex={-1}
      className={classes.item}
      onClick={
        onClick &&
        (event => {
          event.stopPropagation();
          onClick();
        })
      }
      {...data}
    >
      {ticked !== undefined && (
        <span className={classes.tick}>{ticked && <Icon icon={commonIcons.check} size={14} />}</span>
      )}
      {icon && <Icon icon={icon} size={18} />}
      <span className={classes.label} style={style}>
        {children}
      </span>
      {arrow && <Icon icon={commonIcons.chevronRight} size={12} />}
    </button>
  );
}
