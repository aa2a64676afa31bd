/*
 * Draws the icon with the given name, or logs a warning and shows the word error when there is
 * none.
 */
import type { SVGProps } from 'react';
import { getLogger } from '../../../common/log/loggers';
import { Icon } from '../../../common/ui/icons/Icon';
import { smartTableIcons } from './smartTableIcons';

export function SmartTableTypeIcon({ icon, ...attributes }: { icon: string } & SVGProps<SVGSVGElement>) {
  // Inherited names such as toString don't count as icons.
  if (Object.hasOwn(smartTableIcons, icon)) return <Icon icon={smartTableIcons[icon]} {...attributes} />;
  getLogger('smarttable').warn('智能表格图标类型无效:', `./${icon}.svg`);
  return <span>error</span>;
}
