import { useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../../common/ui/popover/FloatingPanel';
import { kordoL10n } from '../../../base/l10n/localizer';
import { cleanupPopup } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { anchorOf } from './anchorOf';
import { useReturnFocus } from './useReturnFocus';

export interface TimePickerRecord {
  id: string;
  clientX?: number;
  clientY?: number;
  $triggerDom?: Element;
  needSetTime?: boolean;
  timestamp?: number;
  onClose: (time: number) => void;
}

/** A local time as the browser's own fields write it. */
export function fieldValue(time: number, withTime: boolean): string {
  const local = new Date(time - new Date(time).getTimezoneOffset() * 60_000).toISOString();
  return local.slice(0, withTime ? 16 : 10);
}

/** Picks a day, and the time of day where the column shows it. */
export function TimePicker({ popup }: { popup: TimePickerRecord }) {
  useReturnFocus();
  const { needSetTime = false, timestamp = Date.now() } = popup;
  const [value, setValue] = useState(() => fieldValue(timestamp, needSetTime));
  const close = () => {
    dispatchToStore(cleanupPopup(popup.id));
  };
  const label = kordoL10n.t('TablepopupConstant:date title');
  return (
    <FloatingPanel label={label} anchor={anchorOf(popup)} onClose={close}>
      <form
        className={form.form}
        onSubmit={event => {
          event.preventDefault();
          // A day alone keeps the time of day that the cell has.
          const time = needSetTime ? value : `${value}T${fieldValue(timestamp, true).slice(11)}`;
          const picked = new Date(time).getTime();
          if (Number.isNaN(picked)) return;
          popup.onClose(picked);
          close();
        }}
      >
        <input
          // biome-ignore lint/a11y/noAutofocus: the popup is opened to fill in this field.
          autoFocus
          className={form.input}
          type={needSetTime ? 'datetime-local' : 'date'}
          aria-label={label}
          value={value}
          required
          onChange={event => setValue(event.target.value)}
        />
        <div className={form.actions}>
          <button type="button" className={form.button} onClick={close}>
            {kordoL10n.t('Cancel')}
          </button>
          <button type="submit" className={`${form.button} ${form.primary}`}>
            {kordoL10n.t('Ok')}
          </button>
        </div>
      </form>
    </FloatingPanel>
  );
}

const popupsIn = (state: StoreState) => state.timepicker.popups;

export function TimePickerContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as unknown as TimePickerRecord[];
  return popups.map(popup => <TimePicker key={popup.id} popup={popup} />);
}
