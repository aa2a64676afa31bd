import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';

/** A drawing of the page, or what the host names: a picture, or a drawing that it has put into the page. */
export function ScenarioIcon({ icon, size = 18 }: { icon: IconSymbol | string; size?: number }) {
  if (typeof icon !== 'string') return <Icon icon={icon} size={size} />;
  if (icon.startsWith('data:image')) return <img src={icon} width={size} height={size} alt="" />;
  return <Icon icon={{ id: icon, viewBox: '0 0 24 24' }} size={size} />;
}
