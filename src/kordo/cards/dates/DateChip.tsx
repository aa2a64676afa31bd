/*
 * Draws a date chip and leads a click on it to the picker. On phones `edit` hands the chip to the
 * mobile picker; elsewhere it puts the chip's values, a place and a callback into the store, from
 * which the popover is drawn. For a chip with a task, hovering or clicking also requests the
 * task's data, and `TaskTips` reads the result from the store's task map. The chip itself keeps
 * only the hover state, its timer and whether the text had the focus.
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { useToday } from '../../../common/ui/useToday';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { makeDatePickedCallback } from '../../base/dates/dateChips';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { boxInWindow } from '../../base/geometry/domGeometry';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { showDateTimePopover } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { isInSmartTable, isInTable } from '../../base/tables/tableFinders';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { formatDateChipText } from './formatDateChipText';
import { measureChipText } from './measureChipText';
import { openMobileDatePicker } from './openMobileDatePicker';
import { requestTaskInfo, TaskSync } from './requestTaskInfo';

const icons = {
  date: defineIcon(
    'chip-date',
    '<rect x="4" y="5.500" width="16" height="14" rx="1.5"/><path d="M4 10h16M8.500 3.500v4M15.500 3.500v4"/>',
  ),
  task: defineIcon(
    'chip-task',
    '<rect x="4.500" y="4.500" width="15" height="15" rx="2"/><path d="M8 12l3 3 5-6"/>',
  ),
};

/**
 * Milliseconds the pointer must rest on the chip before a tip appears, for the plain tip and the
 * task's tips alike.
 */
const restTime = 1000;

/** Team accounts and embedded pages know no tasks: there the chip is a plain date. */
function shownTask(task: string | null): string | null {
  // An empty string counts as no task as well, since `||` turns it into null.
  const { env, client, mode } = editorConfig.getConfig();
  return env.isSabrotel || (client === 'web' && mode === 'h5') ? null : task || null;
}

/**
 * A task without an entry in the store counts as waiting, so the tips can be drawn before any
 * answer: they show the loading text and a disabled pencil. The title becomes a button only once
 * the task is answered.
 */
function TaskTips({ task, onEdit }: { task: string; onEdit: () => void }) {
  const entry = useStoreValue(({ datetimePopover }: StoreState) => datetimePopover.taskMap[task]);
  const status = entry?.syncStatus ?? TaskSync.waiting;
  return (
    <span className="date-chip-tips" contentEditable={false}>
      {status === TaskSync.answered ? (
        <button
          type="button"
          className="task-title"
          onClick={() => HostNotifier.send('opentask', { guid: task })}
        >
          {entry?.title}
        </button>
      ) : (
        kordoL10n.t(status === TaskSync.waiting ? 'date task loading' : 'date not find task')
      )}
      <button
        type="button"
        aria-label={kordoL10n.t('ImagePopover.Edit')}
        disabled={status === TaskSync.waiting}
        onClick={() => status === TaskSync.answered && onEdit()}
      >
        <Icon icon={commonIcons.pencil} size={16} />
      </button>
    </span>
  );
}

/** A date, or a date and time, within a line of text; it may stand for a task that the host keeps. */
export function DateChip({ node, view, getPos, selected, decorations }: NodeViewProps) {
  const { timestamp, type, task: ownTask, newly } = node.attrs;
  // `task` decides what is shown, `ownTask` is what the node stores. The pickers get `ownTask`, so
  // a date edited where tasks are hidden is still passed on with its task.
  const task = shownTask(ownTask);
  useToday();
  const label = formatDateChipText(timestamp, type);
  const [chipHovered, setChipHovered] = useState(false);
  // The timer is in a ref because changing it needs no new drawing. It is cleared on leaving, on
  // entering again and on unmounting, or it would set state on a chip that is gone.
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const chip = useRef<HTMLElement>(null);
  /** At the tap, which takes the focus from the text. */
  const hadFocus = useRef(false);
  const editable = useCanWrite();
  useEffect(() => () => clearTimeout(resting.current), []);

  const pos = getPos();
  // `getPos` gives undefined once the node has left the document, and resolving that would throw.
  const $pos = pos === undefined ? null : view.state.doc.resolve(pos);
  // Within a cell the chip gets a fixed width, the measured label plus 36: a label of 80 makes
  // 116. Elsewhere the width is left to the styles.
  const isInCell = isInTable($pos) || isInSmartTable($pos);
  const ask = () => {
    if (task) requestTaskInfo(task);
  };
  const edit = () => {
    // Asked again at the click, as text written further up may have moved the chip since it was
    // drawn.
    const at = getPos();
    if (!editable || at === undefined || !chip.current) return;
    ask();
    if (platform.getIsMobile()) {
      const wasWriting = hadFocus.current;
      openMobileDatePicker({ view, timeStamp: timestamp, guid: ownTask, pos: at, newly, wasWriting });
      return;
    }
    setChipHovered(false);
    // The click was for the calendar: what is written next doesn't replace the date.
    view.dispatch(view.state.tr.setSelection(view.state.selection));
    // The popover expects a place in the scrolled page, 28 below the chip's top. With the chip at
    // 100 and the page scrolled by 40 it gets 168, and `DatePicker` takes both off again to find
    // 100.
    const { left, top } = boxInWindow(view, chip.current.getBoundingClientRect());
    dispatchToStore(
      showDateTimePopover({
        pos: { left, top: top + 28 + document.documentElement.scrollTop },
        type,
        timestamp,
        task: ownTask,
        newly,
        callback: makeDatePickedCallback(view, at),
      }),
    );
  };
  const enter = () => {
    if (!editable || platform.getIsMobile()) return;
    // Requested right away, not after the rest, so the title may already be there when the tips
    // open.
    ask();
    clearTimeout(resting.current);
    resting.current = setTimeout(() => setChipHovered(true), restTime);
  };
  const leave = () => {
    clearTimeout(resting.current);
    setChipHovered(false);
  };
  // The tips are inside the chip, whose click is `edit`: without this, a click on the task's title
  // would open the calendar too.
  const stop = (event: MouseEvent) => event.stopPropagation();
  return (
    <>
      <NodeAwareness decorations={decorations} />
      <vq-date
        ref={chip}
        class={selected ? 'date-chip selected' : 'date-chip'}
        style={isInCell ? { width: measureChipText(label, 14) + 36 } : undefined}
        onMouseDown={() => {
          // Noted at the press, because by the time of the click the focus may have moved.
          hadFocus.current = view.hasFocus();
        }}
        onClick={edit}
        onMouseEnter={enter}
        onMouseLeave={leave}
      >
        <TipTarget
          tip={editable && !task && !platform.getIsMobile() ? kordoL10n.t('date click') : undefined}
          delay={restTime}
        >
          <Icon icon={task ? icons.task : icons.date} size={16} />
          <span>{label}</span>
        </TipTarget>
        {chipHovered && task && platform.getIsWeb() && (
          // biome-ignore lint/a11y: keeps the clicks on the tips' own buttons away from the chip.
          <span onClick={stop}>
            <TaskTips task={task} onEdit={edit} />
          </span>
        )}
        {/* The web view of Windows puts no caret after a chip that ends in nothing it can select. */}
        {platform.getIsWin() && <img alt="" width={1} />}
      </vq-date>
    </>
  );
}

/**
 * Makes the chip's element known to TypeScript. `class` is added because React's HTML attributes
 * only know `className`.
 */
declare module 'react' {
  namespace JSX {
    interface IntrinsicElements {
      'vq-date': React.DetailedHTMLProps<React.HTMLAttributes<HTMLElement>, HTMLElement> & { class?: string };
    }
  }
}
