import { useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { kordoL10n } from '../../../base/l10n/localizer';
import { cleanupPopup } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import type { PopupEntry } from '../../../base/store/slices/popups/registry';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { PositionedPopup } from './PositionedPopup';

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
function fieldValue(time: number, withTime: boolean): string {
  const local = new Date(time - new Date(time).getTimezoneOffset() * 60_000).toISOString();
  return local.slice(0, withTime ? 16 : 10);
}

const takeFocus = (field: HTMLElement | null) => field?.focus({ preventScroll: true });

/** Picks a day, and the time of day where the column shows it. */
function TimePicker({ popup }: { popup: TimePickerRecord }) {
  const { needSetTime = false, timestamp = Date.now() } = popup;
  const [value, setValue] = useState(() => fieldValue(timestamp, needSetTime));
  const close = () => {
    dispatchToStore(cleanupPopup(popup.id));
  };
  const label = kordoL10n.t('TablepopupConstant:date title');
  return (
    <PositionedPopup
      label={label}
      $triggerDom={popup.$triggerDom}
      xPosition={popup.clientX}
      yPosition={popup.clientY}
      onDismiss={close}
    >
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
          ref={takeFocus}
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
    </PositionedPopup>
  );
}

const popupsIn = (state: StoreState) => state.timepicker.popups;

export function TimePickerContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as PopupEntry<TimePickerRecord>[];
  return popups.map(popup => <TimePicker key={popup.id} popup={popup} />);
}
