/*
 * Draws a meeting's card, with its name, time span and code, in the frame and menu that service
 * cards share.
 */
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { meetingValueCodec } from '../../base/schema/meetingValueCodec';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { CardFrame, serviceCardMenu } from './serviceCard';

const icon = defineIcon(
  'card-meeting',
  '<rect x="3.500" y="7" width="11.500" height="10" rx="1.5"/><path d="M15 11l5.500-3v8L15 13z"/>',
);

export function MeetingCard(block: NodeViewProps) {
  const { name, startTime, endTime, meetingCode } = block.node.attrs;
  // Decodes for display only, so the attributes keep their stored form. A value that decodes to
  // null or undefined shows as nothing, not as the word "undefined" between the labels.
  const shown = (value: unknown) => meetingValueCodec.decode(value) ?? '';
  return (
    <CardFrame
      block={block}
      innerClass="wemeet-inner-container"
      menu={() => serviceCardMenu(block, 'wemeet-simplecopy', 'wemeet-delete')}
    >
      <div className="service-card-title">{name ?? ''}</div>
      <div>{`会议时间: ${shown(startTime)} - ${shown(endTime)}`}</div>
      <div>
        {`会议号：${shown(meetingCode)}`} <Icon icon={icon} size={18} />
      </div>
    </CardFrame>
  );
}
