/*
 * Draws the gallery's two kinds of button: a text button with a filled or unfilled look, and an
 * icon button that needs a label because it shows no text.
 */
import type { MouseEvent, ReactNode } from 'react';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { SpriteIcon } from '../../looks/SpriteIcon';
import { classNames } from './classNames';
import classes from './controls.module.css';

/**
 * The values are positions in the style list below, so both must keep the same order: 2 picks the
 * unfilled primary look.
 */
export const ButtonType = { PRIMARY: 0, NORMAL: 1, UNFILLED_PRIMARY: 2, UNFILLED_NORMAL: 3 } as const;

const styles = [classes.primary, classes.normal, classes.unfilledPrimary, classes.unfilledNormal];

interface ButtonProps {
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void;
  extraClass?: string;
}

interface GalleryButtonProps extends ButtonProps {
  type?: (typeof ButtonType)[keyof typeof ButtonType];
  disabled?: boolean;
  id?: string;
  children: ReactNode;
}

/**
 * The look is taken out of the attributes so that its number can't replace the native button type.
 */
export function GalleryButton({ type = ButtonType.PRIMARY, extraClass, ...attributes }: GalleryButtonProps) {
  return (
    <button type="button" className={classNames(classes.button, styles[type], extraClass)} {...attributes} />
  );
}

/** Its name shows when the pointer rests on it. */
export function IconButton({
  svg,
  label,
  onClick,
  extraClass,
}: ButtonProps & { svg: IconSymbol; label: string }) {
  return (
    <button
      type="button"
      className={classNames(classes.iconButton, extraClass)}
      aria-label={label}
      data-tip={label}
      onClick={onClick}
    >
      <SpriteIcon svg={svg} size={22} />
    </button>
  );
}
