import { EventLabel } from '../../../../common/analytics/vocabulary';
import { kordoL10n } from '../../../base/l10n/localizer';
import { editorIcons as icons } from '../../../base/widgets/editorIcons';
import { blockTypeNames } from '../blockTypeNames';
import { currentBlockType } from '../toolbarState';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { SubmenuItem } from './SubmenuItem';

const textStyles = [
  ['h1', 'heading', 'h1', EventLabel.TopbarClickHeadings, icons.heading1],
  ['h2', 'heading', 'h2', EventLabel.TopbarClickHeadings, icons.heading2],
  ['h3', 'heading', 'h3', EventLabel.TopbarClickHeadings, icons.heading3],
  ['p', 'heading', 'p', EventLabel.TopbarClickHeadings, icons.text],
  ['ul', 'insertunorderedlist', undefined, EventLabel.TopbarClickBulletedList, icons.bulletedList],
  ['ol', 'insertorderedlist', undefined, EventLabel.TopbarClickNumberedList, icons.numberedList],
  ['todolist', 'inserttodolist', undefined, EventLabel.TopbarClickTodoList, icons.todoList],
  ['callout', 'callout', undefined, EventLabel.ChangeToCallout, icons.callout],
  ['quote', 'blockquote', undefined, EventLabel.InsertBlockQuotation, icons.quote],
  ['codeBlock', 'codeblock', undefined, EventLabel.ChangeToCodeBlock, icons.codeBlock],
] as const;

export function TextStyleSubmenu({ container, state }: SubmenuProps) {
  const current = currentBlockType(state.styles);
  return (
    <SubmenuBox container={container}>
      {textStyles.map(([type, cmd, value, label, icon]) => (
        <SubmenuItem
          key={type}
          icon={icon}
          ticked={type === current}
          data-cmd={cmd}
          data-value={value}
          data-event-label={label}
        >
          {kordoL10n.t(blockTypeNames[type])}
        </SubmenuItem>
      ))}
    </SubmenuBox>
  );
}

const alignments = [
  ['justifyleft', 'SelectMenu.LeftAlign', EventLabel.TopbarClickLeftAlign, icons.left],
  ['justifycenter', 'SelectMenu.CenterAlign', EventLabel.TopbarClickCenterAlign, icons.center],
  ['justifyright', 'SelectMenu.RightAlign', EventLabel.TopbarClickRightAlign, icons.right],
  ['justifyfull', 'SelectMenu.Justify', EventLabel.TopbarClickJustifyAlign, icons.justify],
] as const;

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

const painterModes = [
  ['onetimeformat', 'SelectMenu.OneTimeFormatPainter', EventLabel.TopbarClickFormatPainterOneTime],
  ['countinuousformat', 'SelectMenu.CountinuousFormatPainter', EventLabel.TopbarClickFormatPainterContinuous],
] as const;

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
