/*
 * Draws a capsule around its children in the colours of a palette entry or of a given pair,
 * exchanged for a dark variant in dark mode and faded when disabled.
 */
import type { ReactNode } from 'react';
import {
  type ColourPair,
  capsulePalette,
  getDarkmodeStyle,
  getNextStyleIndex,
  getStyleIndex,
} from '../../../base/widgets/forms/capsulePalette';
import classes from './forms.module.css';

export interface JellyColorStylesProps {
  /** An index of the palette, or a pair of one's own. */
  color: number | ColourPair;
  darkmodeEnabled?: boolean;
  disabled?: boolean;
  className?: string;
  children?: ReactNode;
}

/** The coloured capsule of an option. */
export function JellyColorStyles({
  color,
  darkmodeEnabled,
  disabled,
  className = '',
  children,
}: JellyColorStylesProps) {
  // An index outside the palette gives undefined; no colours are then set inline and the style
  // sheet decides.
  const pair = typeof color === 'number' ? capsulePalette[color]?.normal : color;
  // The dark pair is looked up by the text colour alone. Unless the lookup returns an object, the
  // light pair stays in use.
  const dark = darkmodeEnabled && pair ? getDarkmodeStyle(pair.color) : undefined;
  const { color: text, backgroundColor } = typeof dark === 'object' ? dark : (pair ?? {});
  return (
    <span
      className={`jelly ${classes.jelly} ${className}`}
      style={{ color: text, backgroundColor, opacity: disabled ? 0.4 : 1 }}
    >
      {children}
    </span>
  );
}

// Hung on the component so that its users reach the palette and its helpers without a second
// import.
JellyColorStyles.STYLE = capsulePalette;
JellyColorStyles.getStyleIndex = getStyleIndex;
JellyColorStyles.getNextStyleIndex = getNextStyleIndex;
JellyColorStyles.getDarkmodeStyle = getDarkmodeStyle;
