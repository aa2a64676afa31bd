/*
 * Draws the submenus that are plain lists of rows: text style, alignment, indent, lists,
 * attachments and format painter. Their rows carry command, value and event label as data
 * attributes, so the components hold no state and handle no clicks. Ticks are worked out from the
 * toolbar state passed in and follow it on each render.
 */
import { EventLabel } from '../../../../common/analytics/vocabulary';
import { textKinds } from '../../../base/blocks/textKinds';
import { kordoL10n } from '../../../base/l10n/localizer';
import { editorIcons as icons } from '../../../base/widgets/editorIcons';
import { currentBlockType } from '../toolbarState';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { SubmenuItem } from './SubmenuItem';

export function TextStyleSubmenu({ container, state }: SubmenuProps) {
  // The rows are compared with this one name; if none of them bears it, no row is ticked.
  const current = currentBlockType(state.styles);
  return (
    <SubmenuBox container={container}>
      {textKinds.toolbar().map(({ name, command, labels, icon, title }) => (
        <SubmenuItem
          key={name}
          icon={icon}
          ticked={name === current}
          data-cmd={command}
          data-value={command === 'heading' ? name : undefined}
          data-event-label={labels.toolbar}
        >
          {kordoL10n.t(title)}
        </SubmenuItem>
      ))}
    </SubmenuBox>
  );
}

/**
 * The first member is both the command that a row sends and the key under which styles.state tells
 * whether it is on, so one string must serve both.
 */
const alignments = [
  ['justifyleft', 'SelectMenu.LeftAlign', EventLabel.TopbarClickLeftAlign, icons.left],
  ['justifycenter', 'SelectMenu.CenterAlign', EventLabel.TopbarClickCenterAlign, icons.center],
  ['justifyright', 'SelectMenu.RightAlign', EventLabel.TopbarClickRightAlign, icons.right],
  ['justifyfull', 'SelectMenu.Justify', EventLabel.TopbarClickJustifyAlign, icons.justify],
] as const;

/**
 * Boolean turns a missing state into false. Left undefined, it would make SubmenuItem draw a plain
 * row without room for the tick.
 */
export function AlignSubmenu({ container, state }: SubmenuProps) {
  return (
    <SubmenuBox container={container}>
      {alignments.map(([cmd, text, label, icon]) => (
        <SubmenuItem
          key={cmd}
          icon={icon}
          ticked={Boolean(state.styles.state[cmd])}
          data-cmd={cmd}
          data-event-label={label}
        >
          {kordoL10n.t(text)}
        </SubmenuItem>
      ))}
    </SubmenuBox>
  );
}

/**
 * Neither row passes ticked, so both are plain menu items without a tick column.
 */
export function IndentSubmenu({ container }: SubmenuProps) {
  return (
    <SubmenuBox container={container}>
      <SubmenuItem icon={icons.outdent} data-cmd="outdent">
        {kordoL10n.t('SelectMenu.Outdent')}
      </SubmenuItem>
      <SubmenuItem icon={icons.indent} data-cmd="indent">
        {kordoL10n.t('SelectMenu.Indent')}
      </SubmenuItem>
    </SubmenuBox>
  );
}

/**
 * Each entry holds two names for its list: the command decides whether the row is shown and what
 * it sends, the type decides whether it is ticked.
 */
const lists = [
  [
    'insertunorderedlist',
    'ul',
    'SelectMenu.BulletedList',
    EventLabel.InsertBlockBulletedList,
    icons.bulletedList,
  ],
  [
    'insertorderedlist',
    'ol',
    'SelectMenu.NumberedList',
    EventLabel.InsertBlockNumberedList,
    icons.numberedList,
  ],
  ['inserttodolist', 'todolist', 'SelectMenu.ToDoList', EventLabel.InsertBlockTodoList, icons.todoList],
] as const;

/**
 * All ticks come from the single value under insertunorderedlist, so 'ol' there ticks the numbered
 * row. A list whose command isn't enabled is left out, not greyed.
 */
export function ListSubmenu({ container, state: { styles } }: SubmenuProps) {
  return (
    <SubmenuBox container={container}>
      {lists
        .filter(([cmd]) => styles.enabled[cmd])
        .map(([cmd, type, text, label, icon]) => (
          <SubmenuItem
            key={cmd}
            icon={icon}
            ticked={styles.value.insertunorderedlist === type}
            data-cmd={cmd}
            data-event-label={label}
          >
            {kordoL10n.t(text)}
          </SubmenuItem>
        ))}
    </SubmenuBox>
  );
}

/**
 * The two rows differ in the command itself, so they need no data-value.
 */
export function AttachmentSubmenu({ container }: SubmenuProps) {
  return (
    <SubmenuBox container={container}>
      <SubmenuItem icon={icons.attachment} data-cmd="file" data-event-label={EventLabel.TopbarInsertFile}>
        {kordoL10n.t('SelectMenu.Attachment')}
      </SubmenuItem>
      <SubmenuItem
        icon={icons.library}
        data-cmd="fromlibrary"
        data-event-label={EventLabel.TopbarInsertLibrary}
      >
        {kordoL10n.t('SelectMenu.Fromlibrary')}
      </SubmenuItem>
    </SubmenuBox>
  );
}

/**
 * The mode names are compared with formatPainterType and sent as values. The split button in
 * toolbarItems uses the same strings, 'countinuousformat' with this spelling included, so they
 * must change together.
 */
const painterModes = [
  ['onetimeformat', 'SelectMenu.OneTimeFormatPainter', EventLabel.TopbarClickFormatPainterOneTime],
  ['countinuousformat', 'SelectMenu.CountinuousFormatPainter', EventLabel.TopbarClickFormatPainterContinuous],
] as const;

/**
 * Both rows send the same command, and the mode travels as its value. While no mode is on, neither
 * is ticked.
 */
export function FormatPainterSubmenu({ container, state }: SubmenuProps) {
  return (
    <SubmenuBox container={container}>
      {painterModes.map(([mode, text, label]) => (
        <SubmenuItem
          key={mode}
          icon={icons.formatPainter}
          ticked={state.formatPainterType === mode}
          data-cmd="formatpainter"
          data-value={mode}
          data-event-label={label}
        >
          {kordoL10n.t(text)}
        </SubmenuItem>
      ))}
    </SubmenuBox>
  );
}
