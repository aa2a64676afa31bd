/*
 * Shows a date form in a popup for each record in the store's `timepicker` slice. Submitting the
 * form hands the chosen moment, in milliseconds, to the record's `onClose` and then removes the
 * record. Cancel, Escape, scrolling and a press outside all end in `close` alone, since the popup
 * falls back on `onDismiss` for them, and so the cell hears nothing.
 */
import form from '../../../../common/ui/controls/form.module.css';
import { kordoL10n } from '../../../base/l10n/localizer';
import { cleanupPopup } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import type { PopupEntry } from '../../../base/store/slices/popups/registry';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { DateForm } from '../../../base/widgets/forms/DateForm';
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

/** Picks a day, and the time of day where the column shows it. */
function TimePicker({ popup }: { popup: TimePickerRecord }) {
  const { needSetTime = false, timestamp } = popup;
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
      <DateForm
        start={timestamp ?? Date.now()}
        time={needSetTime ? 'start' : undefined}
        needsTime
        takesFocus
        onPick={picked => {
          // A day alone keeps the time of day that the cell has.
          const kept = new Date(timestamp ?? picked);
          // `setHours` changes the local hours and minutes and returns the new milliseconds. A
          // cell at 5 March 14:30 for which 9 March is picked gets 9 March 14:30. Without a
          // timestamp `kept` is the picked moment itself, and its hours and minutes stay as they
          // are.
          popup.onClose(needSetTime ? picked : new Date(picked).setHours(kept.getHours(), kept.getMinutes()));
          close();
        }}
      >
        <div className={form.actions}>
          <button type="button" className={form.button} onClick={close}>
            {kordoL10n.t('Cancel')}
          </button>
          <button type="submit" className={`${form.button} ${form.primary}`}>
            {kordoL10n.t('Ok')}
          </button>
        </div>
      </DateForm>
    </PositionedPopup>
  );
}

const popupsIn = (state: StoreState) => state.timepicker.popups;

export function TimePickerContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as PopupEntry<TimePickerRecord>[];
  return popups.map(popup => <TimePicker key={popup.id} popup={popup} />);
}
