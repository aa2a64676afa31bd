import { type SVGProps, useInsertionEffect } from 'react';
import { type IconSymbol, provideSymbol } from './iconSprite';

export interface IconProps extends SVGProps<SVGSVGElement> {
  icon: IconSymbol;
  /** Pixels, or any CSS length. */
  size?: number | string;
}

/** Beside a text it is only decoration; a button that has nothing else needs a name of its own. */
export function Icon({ icon, size = 20, ...attributes }: IconProps) {
  useInsertionEffect(() => provideSymbol(icon.id), [icon.id]);
  return (
    <svg
      viewBox={icon.viewBox}
      width={size}
      height={size}
      aria-hidden="true"
      focusable="false"
      {...attributes}
    >
      <use href={`#${icon.id}`} />
    </svg>
  );
}
