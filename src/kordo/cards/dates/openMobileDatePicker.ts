import type { EditorView } from 'prosemirror-view';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { dateChipAt } from '../../base/dates/dateChips';
import { keepNode } from '../../base/document/keptRanges';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideMobileContainer, showMobileContainerWithData } from '../../base/store/actions';
import { dispatchToStore, editorStore, type StoreState } from '../../base/store/editorStore';
import { MobileComponentKeys } from '../../base/widgets/MobileComponentKeys';

export interface DatePickerRequest {
  view: EditorView;
  timeStamp: number;
  /** Where the chip stands. */
  pos: number;
  /** The task that it is connected with. */
  guid: string | null;
  newly: boolean;
  /** The text had the focus, and gets it back. */
  wasWriting: boolean;
}

/** Opens the phone's date sheet for a chip. Dates apply at once, a new task when the sheet goes, but for "Cancel". */
export function openMobileDatePicker(request: DatePickerRequest): void {
  const { view, timeStamp, pos, guid, newly, wasWriting } = request;
  let current = guid;
  let shownTitle = '';
  let picked: number | undefined;
  const taskIn = ({ datetimePopover }: StoreState) =>
    current ? datetimePopover.taskMap[current] : undefined;
  const place = keepNode(view, pos);
  const chipNow = () => (place.isGone ? null : dateChipAt(view, place.from));
  const setAttrs = (attrs: object) => {
    const node = chipNow();
    const { tr, storedMarks } = view.state;
    // The format waits for what one writes behind the date.
    if (node)
      view.dispatch(
        tr.setNodeMarkup(place.from, null, { ...node.attrs, ...attrs }).setStoredMarks(storedMarks),
      );
  };
  const pick = (timestamp: number) => {
    picked = timestamp;
    setAttrs({ timestamp, type: 'datetime' });
  };
  const confirm = () => {
    // An older copy of the app's may have taken the day back.
    if (picked !== undefined && chipNow()?.attrs.timestamp !== picked) pick(picked);
    const task = taskIn(editorStore.getState());
    const chip = chipNow();
    if (task && chip && chip.attrs.task !== current) {
      // The task reminds of the day that was picked, and not of the one before.
      const created = { title: task.title, timeStamp: picked ?? timeStamp, guid: current };
      HostNotifier.send('createTaskSuccess', created);
      setAttrs({ task: current });
    }
    dispatchToStore(hideMobileContainer());
  };
  dispatchToStore(
    showMobileContainerWithData({
      title: '',
      type: 'auto',
      name: MobileComponentKeys.mobileDateTimeComponent,
      isGone: () => place.isGone,
      mapStateToProps(state: StoreState) {
        const task = taskIn(state);
        const { locale, env } = editorConfig.getConfig();
        shownTitle = task?.title ?? '';
        return {
          type: 'date',
          locale,
          taskInfo: task ? { id: current, value: task.title } : {},
          newly,
          defaultValue: timeStamp,
          darkModeEnabled: true,
          // The date will say one.
          showTime: true,
          showCreateTask: !env.isSabrotel && !platform.getIsApplet(),
          onChange: pick,
          onCreateTaskClick() {
            current = crypto.randomUUID();
            HostNotifier.send('createTask', { guid: current, taskName: shownTitle });
          },
        };
      },
      rightButtonConfig: { text: kordoL10n.t('date popover ok'), handler: confirm },
      onLeave: confirm,
      leftButtonConfig: {
        text: kordoL10n.t('date popvoer cancel'),
        handler: () => dispatchToStore(hideMobileContainer()),
      },
      onCloseEnd() {
        if (wasWriting && view.editable && !fieldInUse()) view.focus();
      },
    }),
  );
}
