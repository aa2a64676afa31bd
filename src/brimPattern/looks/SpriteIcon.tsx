/*
 * Lets callers hand the shared `Icon` its symbol as `svg`, and passes all other attributes through
 * unchanged.
 */
import { Icon, type IconProps } from '../../common/ui/icons/Icon';
import type { IconSymbol } from '../../common/ui/icons/iconSprite';

export type SpriteIconProps = Omit<IconProps, 'icon'> & { svg: IconSymbol };

/** A symbol of the page's sheet. */
export const SpriteIcon = ({ svg, ...attributes }: SpriteIconProps) => <Icon icon={svg} {...attributes} />;
