/*
 * Lists the marks of a recording and puts a text field in place of the row whose memo is being
 * written. The marks object is the state that the rows share: it tells which mark is edited and
 * which region is current, and the rows call back into it to jump, edit, save and remove. On
 * desktop a tall list can be folded; whether it is open is held by the caller, which is asked for
 * a change through onToggle.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { goOnWriting } from '../../base/writer/goOnWriting';
import { InlineNameInput } from '../resources/InlineNameInput';
import { ResourceButton } from '../resources/resourceButtons';
import type { AudioMark } from './audioMarks';
import { formatAudioTime } from './formatAudioTime';
import type { AudioMarks } from './useAudioMarks';

/** Taller lists fold. */
const foldHeight = 137;

interface RowProps {
  mark: AudioMark;
  marks: AudioMarks;
}

function MemoField({ mark, marks }: RowProps) {
  // Serves both the end of input and the loss of focus. It names the mark of this row, so the text
  // doesn't depend on where the playhead is by then.
  const finish = (text: string) => marks.finish(mark, text);
  return (
    <li>
      <time>{formatAudioTime(mark.time)}</time>
      <InlineNameInput
        block={marks.block}
        value={mark.text}
        placeholder={kordoL10n.t('audio mark input placeholder')}
        label={kordoL10n.t('audio mark')}
        onSave={text => marks.write(mark, text)}
        onInputDone={finish}
        onBlur={finish}
        reopen={() => marks.edit(mark)}
      />
      {/* The field is written once it has lost the focus. */}
      {!platform.getIsMobile() && (
        <button
          type="button"
          className="done"
          onMouseDown={event => {
            // Keeps the press from putting the focus on this button, so that goOnWriting decides
            // where it goes.
            event.preventDefault();
            goOnWriting(marks.block);
          }}
        >
          {kordoL10n.t('audio mark button text')}
        </button>
      )}
    </li>
  );
}

/**
 * On mobile there is no pencil, so a tap on the text both jumps and opens the memo, and without
 * write access it does nothing. On desktop a reader can jump too.
 */
function MarkRow({ mark, marks, editable }: RowProps & { editable: boolean }) {
  const { time, text } = mark;
  const isMobile = platform.getIsMobile();
  const jump = () => {
    if (isMobile && !editable) return;
    marks.jumpTo(time);
    if (isMobile) marks.edit(mark);
  };
  // Lit for the region at the playhead or the one under the pointer on the wave, so two rows can
  // be lit at once.
  return (
    <li className={time === marks.currentRegion || time === marks.hoverRegionTime ? 'active' : undefined}>
      <button type="button" className="text" onClick={jump}>
        <time>{formatAudioTime(time)}</time>
        <span className={text ? undefined : 'empty'}>{text || kordoL10n.t('audio mark without memo')}</span>
      </button>
      {editable && !isMobile && (
        <ResourceButton
          icon={commonIcons.pencil}
          label="ImagePopover.Edit"
          onClick={() => marks.edit(mark)}
        />
      )}
      {editable && (
        <ResourceButton
          icon={commonIcons.trash}
          label="file menu delete"
          onClick={() => marks.remove(time)}
        />
      )}
    </li>
  );
}

interface MarkListProps {
  marks: AudioMarks;
  editable: boolean;
  isOpen: boolean;
  onToggle: () => void;
}

/** What the writer noted at places of the recording. */
export function MarkList({ marks, editable, isOpen, onToggle }: MarkListProps) {
  // The edited row is found by identity and not by time, so editing has to be the very object that
  // stands in rows.
  const { rows, editing, list } = marks;
  const element = useRef<HTMLUListElement>(null);
  // Measured in a layout effect, before the browser paints, so a tall list doesn't show unfolded
  // first.
  const [markListHeight, setHeight] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows make the height.
  useLayoutEffect(() => setHeight(element.current?.scrollHeight ?? 0), [list, editing]);
  // Stands after the hooks, because React needs them to run in the same order at each render.
  if (!rows.length) return null;
  const canFold = !platform.getIsMobile() && markListHeight > foldHeight;
  return (
    <div className={canFold && !isOpen ? 'audio-marks folded' : 'audio-marks'}>
      <ul ref={element}>
        {rows.map(mark =>
          mark === editing ? (
            <MemoField key={mark.time} mark={mark} marks={marks} />
          ) : (
            <MarkRow key={mark.time} mark={mark} marks={marks} editable={editable} />
          ),
        )}
      </ul>
      {canFold && editable && (
        <ResourceButton
          className="fold"
          icon={isOpen ? commonIcons.chevronUp : commonIcons.chevronDown}
          label={isOpen ? 'Collapse' : 'Unfold'}
          aria-expanded={isOpen}
          onClick={onToggle}
        />
      )}
    </div>
  );
}
