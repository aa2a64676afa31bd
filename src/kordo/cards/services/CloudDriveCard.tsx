/*
 * Draws the card of a cloud drive file, with its icon, name and size, in the frame and menu that
 * service cards share. An icon address stored with the file wins over the icon chosen by type and
 * name.
 */
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { CardFrame, serviceCardMenu } from './serviceCard';

function decoded(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    // A stray percent sign, as in "a%zz", makes decodeURIComponent throw, which would otherwise
    // break the drawing of the card.
    return address;
  }
}

/** A file that is kept in a cloud drive. */
export function CloudDriveCard(block: NodeViewProps) {
  const { name, size, mime, icon } = block.node.attrs;
  const t = (key: string) => kordoL10n.t(key);
  return (
    <CardFrame
      block={block}
      innerClass="baidu-inner-container"
      menu={() => serviceCardMenu(block, 'baidupan-simplecopy', 'baidupan-delete')}
    >
      <div className="service-card-title">
        {icon ? (
          <img src={decoded(icon)} alt="" width={24} height={24} />
        ) : (
          <Icon icon={fileTypeIcon(mime, name)} size={24} />
        )}
        <span>{name}</span>
      </div>
      <div>{`${t('Baidupan_Text')} · ${size ?? ''}`}</div>
    </CardFrame>
  );
}
