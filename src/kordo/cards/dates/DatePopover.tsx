import form from '../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { noteZoom } from '../../base/geometry/domGeometry';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideDateTimePopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { DatetimePopoverState } from '../../base/store/slices/popovers/datetimePopover';
import { useStoreValue } from '../../base/store/useStoreValue';
import { DateForm } from '../../base/widgets/forms/DateForm';
import { goOnBeside } from '../../base/writer/leaveSelection';

const hide = () => {
  dispatchToStore(hideDateTimePopover());
};

/** A day or the field for the time may have had the focus. */
function close(): void {
  hide();
  const view = getEditorInstance()?.view;
  if (view) goOnBeside(view, 'date');
}

function DatePicker({ pos, type, timestamp, task, callback }: DatetimePopoverState) {
  // The place is 28 pixels below the top of the chip, which the panel must leave in sight also from above.
  const anchor = () =>
    new DOMRect(pos.left, pos.top - document.documentElement.scrollTop - 28, 0, 20 * noteZoom());
  return (
    <FloatingPanel
      label={kordoL10n.t('date click')}
      anchor={anchor}
      onClose={close}
      note={{ lives: noteLives, close: hide }}
    >
      <DateForm
        start={timestamp ?? Date.now()}
        time={type === 'datetime' ? 'start' : 'empty'}
        onPick={(picked, hasTime) => {
          callback?.(hasTime ? 'datetime' : 'date', picked, task);
          close();
        }}
      >
        <div className={form.actions}>
          <button type="submit" className={`${form.button} ${form.primary}`}>
            {kordoL10n.t('date popover ok')}
          </button>
        </div>
      </DateForm>
    </FloatingPanel>
  );
}

/** Where a desktop user picks the date of a chip, and a time if there is one. */
export function DatePopover() {
  const popover = useStoreValue(state => state.datetimePopover);
  return popover.show && <DatePicker key={`${popover.pos.left} ${popover.pos.top}`} {...popover} />;
}
