import { useState } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { InlineNameInput } from '../resources/InlineNameInput';
import { resourceIcons } from '../resources/resourceIcons';
import type { AudioMark } from './audioMarks';
import { formatAudioTime } from './formatAudioTime';

/** Taller lists fold. */
const foldHeight = 137;

interface MarkListProps {
  marks: readonly AudioMark[];
  /** The time of the mark that is being written. */
  editing: number | null;
  active: number | null;
  editable: boolean;
  isOpen: boolean;
  onToggle: () => void;
  onJump: (mark: AudioMark) => void;
  onEdit: (time: number) => void;
  onDone: (time: number, text: string) => void;
  onDelete: (time: number) => void;
}

/** What the writer noted at places of the recording. */
export function MarkList(props: MarkListProps) {
  const { marks, editing, active, editable, isOpen, onToggle, onJump, onEdit, onDone, onDelete } = props;
  const [isTall, setTall] = useState(false);
  const isMobile = platform.getIsMobile();
  const t = (key: string) => kordoL10n.t(key);
  if (!marks.length) return null;
  // The one that is being written stands on top.
  const shown = [...marks].sort((a, b) => Number(b.time === editing) - Number(a.time === editing));
  const jump = (mark: AudioMark) => {
    if (isMobile && !editable) return;
    onJump(mark);
    if (isMobile) onEdit(mark.time);
  };
  return (
    <div className={isOpen || isMobile ? 'audio-marks' : 'audio-marks folded'}>
      <ul ref={list => setTall((list?.scrollHeight ?? 0) > foldHeight)}>
        {shown.map(mark => (
          <li key={mark.time} className={mark.time === active ? 'active' : ''}>
            <time>{formatAudioTime(mark.time)}</time>
            {mark.time === editing ? (
              <>
                <InlineNameInput
                  value={mark.text}
                  placeholder={t('audio mark input placeholder')}
                  label={t('audio mark')}
                  onInputDone={text => onDone(mark.time, text)}
                  onBlur={text => onDone(mark.time, text)}
                />
                {!isMobile && <button type="button">{t('audio mark button text')}</button>}
              </>
            ) : (
              <>
                <button type="button" className="text" onClick={() => jump(mark)}>
                  {mark.text}
                </button>
                {editable && !isMobile && (
                  <button type="button" aria-label={t('ImagePopover.Edit')} onClick={() => onEdit(mark.time)}>
                    <Icon icon={resourceIcons.edit} size={16} />
                  </button>
                )}
                {editable && (
                  <button
                    type="button"
                    aria-label={t('file menu delete')}
                    onClick={() => onDelete(mark.time)}
                  >
                    <Icon icon={hoverMenuIcons.del} size={16} />
                  </button>
                )}
              </>
            )}
          </li>
        ))}
      </ul>
      {isTall && editable && !isMobile && (
        <button
          type="button"
          className="fold"
          aria-expanded={isOpen}
          aria-label={t('audio mark')}
          onClick={onToggle}
        >
          {isOpen ? '▴' : '▾'}
        </button>
      )}
    </div>
  );
}
