/*
 * Passes its props on to `NumberField`, adding chevrons as step arrows and a class for dark mode.
 */
import { NumberField, type NumberFieldProps } from '../../../../common/ui/controls/NumberField';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';

/**
 * The two arrow handlers are left out of the props because they are set here.
 */
export interface NumberInputProps extends Omit<NumberFieldProps, 'upHandler' | 'downHandler'> {
  darkModeEnabled?: boolean;
}

/**
 * Both view boxes are 20 units high, but the lower arrow's starts at 4 and so shows 4 to 24
 * instead of 0 to 20, which moves its drawing up.
 */
const arrow = (icon: (typeof commonIcons)['chevronUp'], viewBox: string) => (
  <Icon icon={icon} viewBox={viewBox} size={12} className="inputNumberArrow" />
);

export function NumberInput({ darkModeEnabled, className = '', ...control }: NumberInputProps) {
  return (
    <NumberField
      {...control}
      className={`${className} ${darkModeEnabled ? 'darkMode' : ''}`.trim()}
      upHandler={arrow(commonIcons.chevronUp, '0 0 24 20')}
      downHandler={arrow(commonIcons.chevronDown, '0 4 24 20')}
    />
  );
}
