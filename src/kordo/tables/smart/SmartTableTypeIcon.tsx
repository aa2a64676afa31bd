import type { SVGProps } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { getLogger } from '../../base/log/logging';
import { smartTableIcons } from './smartTableIcons';

export function SmartTableTypeIcon({ icon, ...attributes }: { icon: string } & SVGProps<SVGSVGElement>) {
  if (Object.hasOwn(smartTableIcons, icon)) return <Icon icon={smartTableIcons[icon]} {...attributes} />;
  getLogger('smarttable').warn('智能表格图标类型无效:', `./${icon}.svg`);
  return <span>error</span>;
}
