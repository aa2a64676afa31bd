import { useState } from 'react';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import type { DateChipType } from '../../base/dates/dateChips';
import { noteLives } from '../../base/editor/noteLives';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideDateTimePopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { DatetimePopoverState } from '../../base/store/slices/popovers/datetimePopover';
import { useStoreValue } from '../../base/store/useStoreValue';

const two = (value: number) => String(value).padStart(2, '0');

/** The form in which date fields take and give their value: local time, without a zone. */
function fieldValue(timestamp: number): { date: string; time: string } {
  const date = new Date(timestamp);
  return {
    date: `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`,
    time: `${two(date.getHours())}:${two(date.getMinutes())}`,
  };
}

const close = () => {
  dispatchToStore(hideDateTimePopover());
};

function DatePicker({ pos, type, timestamp, task, callback }: DatetimePopoverState) {
  const start = fieldValue(timestamp ?? Date.now());
  const [date, setDate] = useState(start.date);
  const [time, setTime] = useState(type === 'datetime' ? start.time : '');
  const pick = (event: React.FormEvent) => {
    event.preventDefault();
    const picked = new Date(`${date}T${time || '00:00'}`).getTime();
    const pickedType: DateChipType = time ? 'datetime' : 'date';
    if (!Number.isNaN(picked)) callback?.(pickedType, picked, task);
    close();
  };
  const anchor = () => new DOMRect(pos.left, pos.top - document.documentElement.scrollTop - 8, 0, 0);
  return (
    <FloatingPanel
      label={kordoL10n.t('date click')}
      anchor={anchor}
      onClose={close}
      note={{ lives: noteLives }}
    >
      <form className="date-picker" onSubmit={pick}>
        <input
          type="date"
          value={date}
          required
          aria-label={kordoL10n.t('date click')}
          onChange={event => setDate(event.target.value)}
        />
        <input
          type="time"
          value={time}
          aria-label={kordoL10n.t('date click')}
          onChange={event => setTime(event.target.value)}
        />
        <button type="submit">{kordoL10n.t('date popover ok')}</button>
      </form>
    </FloatingPanel>
  );
}

/** Where a desktop user picks the date of a chip, and a time if there is one. */
export function DatePopover() {
  const popover = useStoreValue(state => state.datetimePopover);
  return popover.show && <DatePicker key={`${popover.pos.left} ${popover.pos.top}`} {...popover} />;
}
