import { type ButtonHTMLAttributes, createContext, memo, useContext } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { kordoL10n } from '../../base/l10n/localizer';
import { MenuItem } from './MenuItem';
import classes from './toolbar.module.css';

/**
 * What a control does stands in its attributes, for one handler on the whole toolbar: `data-cmd` with
 * `data-value`, or `data-submenu`, or `data-notify`; `data-event-label` counts the click.
 */
export interface ControlData {
  'data-cmd'?: string;
  'data-value'?: string;
  'data-submenu'?: string;
  'data-notify'?: string;
  'data-event-label'?: string;
  'data-dbl-value'?: string;
  'data-dbl-event-label'?: string;
  /** The open submenu stays open. */
  'data-keepopen'?: 'true';
}

export interface ToolbarButtonProps
  extends ControlData,
    Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'children'> {
  /** The text key of its tooltip and name. */
  label: string;
  icon?: IconSymbol;
  text?: string;
  /** The font that the text is written in. */
  fontFamily?: string;
  /** The colour that it applies, as a bar below the icon. */
  color?: string;
  selected?: boolean;
  /** Its tooltip shows while it is selected too. */
  alwaysTip?: boolean;
  /** It opens a submenu. */
  arrow?: boolean;
}

/** Where the controls' tooltips are drawn when they stand in the page that frames this one. */
export const tooltipContainer = createContext<Element | null>(null);

const joined = (...names: unknown[]) => names.filter(Boolean).join(' ');

/**
 * One control of the toolbar. While disabled it still shows its tooltip. Its properties are plain values, so
 * that a control whose own state stays the same isn't drawn again with the others.
 */
export const ToolbarButton = memo(function ToolbarButton({
  label,
  icon,
  text,
  fontFamily,
  color,
  selected = false,
  disabled = false,
  arrow,
  alwaysTip,
  className,
  ...attributes
}: ToolbarButtonProps) {
  const [name] = kordoL10n.t(label).split(/[:：\n]/);
  return (
    <MenuItem
      label={label}
      selected={selected}
      allwaysShow={alwaysTip}
      container={useContext(tooltipContainer)}
      className={classes.tip}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={name}
        aria-disabled={disabled}
        aria-pressed={attributes['data-cmd'] ? selected : undefined}
        aria-expanded={attributes['data-submenu'] ? selected : undefined}
        className={joined(classes.button, selected && classes.selected, className)}
        {...attributes}
      >
        {icon && <Icon icon={icon} size={20} />}
        {text && (
          <span className={classes.text} style={{ fontFamily }}>
            {text}
          </span>
        )}
        {color && <span className={classes.colorBar} style={{ background: color }} />}
        {arrow && <Icon icon={commonIcons.chevronDown} size={12} className={classes.arrow} />}
      </button>
    </MenuItem>
  );
});

/** A control in two parts: the first acts at once, the arrow opens the choice. */
export function SplitButton({ main, submenu }: { main: ToolbarButtonProps; submenu: ToolbarButtonProps }) {
  return (
    <span className={classes.split}>
      <ToolbarButton {...main} />
      <ToolbarButton {...submenu} className={classes.splitArrow} arrow />
    </span>
  );
}
