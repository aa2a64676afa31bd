/*
 * Builds the ordered list of toolbar items, each an id with a function that draws its control from
 * the current ToolbarState. Small factories cover the common shapes: submenu openers, formats that
 * are on or off, plain commands and separators. Split buttons have functions of their own, with a
 * main half that runs a command and a second half that opens a submenu. Controls name their
 * command or submenu in data attributes, and the submenu's name must equal the one in
 * topMenu.expandedSubmenu for its opener to look selected.
 */
import type { ReactNode } from 'react';
import { EventLabel } from '../../../common/analytics/vocabulary';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { textKindOf } from '../../base/blocks/textKinds';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorIcons as icons } from '../../base/widgets/editorIcons';
import { AIButton } from './AIButton';
import { fontDisplayName } from './fontChoices';
import { InsertBlockButton } from './InsertBlockButton';
import { SplitButton, ToolbarButton, type ToolbarButtonProps } from './ToolbarButton';
import classes from './toolbar.module.css';
import {
  currentBlockType,
  currentFontName,
  currentFontSize,
  highlightBarColor,
  isTextDisabled,
  shownTextColor,
  type ToolbarState,
} from './toolbarState';

/**
 * The list itself is built without state. State comes in only when render is called, so the same
 * items can be drawn again as the selection changes.
 */
export interface ToolbarItem {
  /**
   * For items made by toggle and action this is also the command that they send.
   */
  id: string;
  /** Absent: a line between groups. */
  render?: (state: ToolbarState) => ReactNode;
}

/**
 * The state holds one name at a time, so two openers with different names can't both look
 * selected.
 */
const isOpen = ({ topMenu }: ToolbarState, submenu: string) => topMenu.expandedSubmenu === submenu;

/** A control that opens a submenu. */
const opener = (
  state: ToolbarState,
  submenu: string,
  props: Omit<ToolbarButtonProps, 'arrow' | 'selected'>,
) => <ToolbarButton {...props} data-submenu={submenu} selected={isOpen(state, submenu)} arrow />;

/** A format that is on or off at the caret. */
const toggle = (cmd: string, label: string, icon: IconSymbol, eventLabel?: string): ToolbarItem => ({
  id: cmd,
  // A command without an entry in styles.state counts as off. Whether the button can be used
  // depends on isTextDisabled, not on styles.enabled as in action.
  render: state => (
    <ToolbarButton
      label={label}
      icon={icon}
      selected={Boolean(state.styles.state[cmd])}
      alwaysTip={cmd === 'strikethrough'}
      disabled={isTextDisabled(state.topMenu)}
      data-cmd={cmd}
      data-event-label={eventLabel}
    />
  ),
});

/** A command that can run or not. */
const action = (cmd: string, label: string, icon: IconSymbol, eventLabel?: string): ToolbarItem => ({
  id: cmd,
  // Only an explicit false disables the command, so one without an entry in enabled can still be
  // clicked. While the title has the focus the button is disabled whatever enabled says.
  render: ({ styles, topMenu }) => (
    <ToolbarButton
      label={label}
      icon={icon}
      disabled={topMenu.titleFocused || styles.enabled[cmd] === false}
      data-cmd={cmd}
      data-event-label={eventLabel}
    />
  ),
});

/**
 * Having no render is what marks the item as a line.
 */
const separator = (id: string): ToolbarItem => ({ id });

/**
 * Makes a label key that depends on the platform: 'Bold' gives 'SelectMenu.Bold.Mac' on a Mac and
 * 'SelectMenu.Bold.Win' anywhere else. Strikethrough alone has a third form,
 * 'SelectMenu.Strikethrough.Web', which on the web takes precedence over the other two.
 */
const shortcut = (key: string) => {
  const client = platform.getIsMac() ? 'Mac' : 'Win';
  return `SelectMenu.${key}.${key === 'Strikethrough' && platform.getIsWeb() ? 'Web' : client}`;
};

/**
 * The main half changes its meaning with the mode: with none on, its value starts the one-time
 * painter; with either on, it is selected and its value cancels.
 */
function formatPainter(state: ToolbarState): ReactNode {
  // A mode that is on keeps the main half enabled even without a selected range, or it couldn't be
  // cancelled from here. The submenu half has no such exception and needs a range in either case.
  const { formatPainterType: mode, topMenu } = state;
  return (
    <SplitButton
      main={{
        label: 'SelectMenu.FormatPainter',
        icon: icons.formatPainter,
        selected: Boolean(mode),
        disabled: !mode && (isTextDisabled(topMenu) || !topMenu.hasRange),
        'data-cmd': 'formatpainter',
        'data-value': mode ? 'cancelformatpainter' : 'onetimeformat',
        'data-dbl-value': 'countinuousformat',
        'data-event-label': mode ? '' : EventLabel.FormatPainterOneTime,
        'data-dbl-event-label': mode ? '' : EventLabel.FormatPainterContinuous,
      }}
      submenu={{
        label: 'SelectMenu.FormatPainter',
        selected: isOpen(state, 'formatpainter'),
        disabled: isTextDisabled(topMenu) || !topMenu.hasRange,
        'data-submenu': 'formatpainter',
      }}
    />
  );
}

/**
 * The main half applies the shown colour directly, and the other half opens the submenu named
 * 'color'. Label, disabled state and event label are shared, so the halves can't differ in them.
 */
function textColor(state: ToolbarState): ReactNode {
  // Worked out for light or dark, then used both for drawing the icon and as the value sent, so
  // the button applies the colour that it shows.
  const color = shownTextColor(state.topMenu.fontColor, state.dark);
  const disabled = isTextDisabled(state.topMenu);
  const label = 'SelectMenu.Fontcolor';
  const common = { label, disabled, 'data-event-label': EventLabel.TopbarClickFontColor };
  return (
    <SplitButton
      main={{
        ...common,
        icon: icons.textColor,
        color,
        'data-cmd': 'forecolor',
        'data-value': color,
      }}
      submenu={{ ...common, selected: isOpen(state, 'color'), 'data-submenu': 'color' }}
    />
  );
}

/**
 * Unlike textColor, this sends the stored highlightColor unchanged; only the colour that is drawn
 * is adapted to dark mode. The two halves also report different event labels.
 */
function highlight(state: ToolbarState): ReactNode {
  const { highlightColor } = state.topMenu;
  const disabled = isTextDisabled(state.topMenu);
  const label = shortcut('Highlight');
  return (
    <SplitButton
      main={{
        label,
        disabled,
        icon: icons.highlight,
        color: highlightBarColor(highlightColor, state.dark),
        'data-cmd': 'highlight',
        'data-value': highlightColor,
        'data-event-label': EventLabel.TopbarClickHighlightColor,
      }}
      submenu={{
        label,
        disabled,
        selected: isOpen(state, 'highlight'),
        'data-submenu': 'highlight',
        'data-event-label': EventLabel.TopbarClickHighlight,
      }}
    />
  );
}

/**
 * The first alignment that is on wins, in the order right, center, justify. With none of them on,
 * the icon for left is drawn.
 */
const alignmentIcon = ({ state }: ToolbarState['styles']) =>
  (state.justifyright && icons.right) ||
  (state.justifycenter && icons.center) ||
  (state.justifyfull && icons.justify) ||
  icons.left;

/** The whole bar, in its order. What doesn't fit goes into the More menu. */
export function toolbarItems(): ToolbarItem[] {
  // Read when the list is built, so changed settings show only after toolbarItems is called again.
  const { artificialIntelligence: ai } = editorConfig.getConfig();
  // Either ability is enough. With neither, the item is left out of the list instead of being
  // drawn disabled.
  const hasAI = ai.helpMeWriteEnabled || ai.helpMeReadEnabled;
  return [
    { id: 'insert', render: state => <InsertBlockButton state={state} /> },
    ...(hasAI ? [{ id: 'ai', render: (state: ToolbarState) => <AIButton state={state} /> }] : []),
    separator('after-insert'),
    action('undo', 'SelectMenu.Undo', icons.undo),
    action('redo', 'SelectMenu.Redo', icons.redo),
    { id: 'formatpainter', render: formatPainter },
    {
      id: 'removeformat',
      // Written out because action would go by styles.enabled, while this button follows the same
      // rule as the text formats.
      render: ({ topMenu }) => (
        <ToolbarButton
          label="SelectMenu.RemoveFormat"
          icon={icons.removeFormat}
          disabled={isTextDisabled(topMenu)}
          data-cmd="removeformat"
          data-event-label={EventLabel.TopbarClickRemoveFormat}
        />
      ),
    },
    separator('after-history'),
    {
      id: 'head',
      // Disabled in the title, in a block that can't be transformed and in a smart table. The text
      // on the control is the title of the current block type.
      render: state =>
        opener(state, 'head', {
          label: 'SelectMenu.TextStyle',
          disabled:
            state.topMenu.titleFocused || state.topMenu.cannotTransform || state.topMenu.isInSmartTable,
          className: classes.fixWidth,
          text: kordoL10n.t(textKindOf(currentBlockType(state.styles)).title),
        }),
    },
    {
      id: 'fontname',
      render: state => {
        const { styles, defaultFontFamily } = state;
        const name = currentFontName(styles.value.fontname, defaultFontFamily);
        // 'app' and 'default' stand for a choice and not for a font family, so they get no
        // fontFamily. Any other name is passed on as the family for the control's own text.
        const fontFamily = ['app', 'default'].includes(name) ? undefined : name;
        return opener(state, 'fontname', {
          label: 'SelectMenu.Font',
          disabled: isTextDisabled(state.topMenu),
          className: classes.fixWidth,
          text: fontDisplayName(name),
          fontFamily,
        });
      },
    },
    {
      id: 'fontsize',
      // The control shows the bare number; the unit is added only to the values of the submenu's
      // rows.
      render: state =>
        opener(state, 'fontsize', {
          label: 'SelectMenu.FontSize',
          disabled: isTextDisabled(state.topMenu),
          className: classes.fontSize,
          text: String(currentFontSize(state.styles.value.fontsize, state.defaultFontSize)),
        }),
    },
    separator('after-font'),
    toggle('bold', shortcut('Bold'), icons.bold, EventLabel.TopbarClickBold),
    toggle('italic', shortcut('Italic'), icons.italic, EventLabel.TopbarClickItalic),
    toggle('underline', 'SelectMenu.Underline', icons.underline, EventLabel.TopbarClickUnderline),
    toggle(
      'strikethrough',
      shortcut('Strikethrough'),
      icons.strikethrough,
      EventLabel.TopbarClickStrikethrough,
    ),
    { id: 'color', render: textColor },
    { id: 'highlight', render: highlight },
    toggle('code', 'SelectMenu.InlineCode', icons.inlineCode, EventLabel.TopbarInsertCode),
    separator('after-marks'),
    {
      id: 'list',
      render: state => {
        const { enabled } = state.styles;
        // One enabled list is enough. ListSubmenu leaves out those that aren't, so with none
        // enabled it would open empty.
        const canList = enabled.insertunorderedlist || enabled.insertorderedlist || enabled.inserttodolist;
        return opener(state, 'list', {
          label: 'SelectMenu.BulletedList',
          icon: icons.bulletedList,
          disabled: state.topMenu.titleFocused || !canList,
        });
      },
    },
    {
      id: 'align',
      // The icon follows the alignment at hand, whereas the list control keeps the same icon
      // whatever list the caret is in.
      render: state =>
        opener(state, 'align', {
          label: 'SelectMenu.Align',
          icon: alignmentIcon(state.styles),
          disabled: isTextDisabled(state.topMenu) || state.topMenu.isInTovrasil,
          'data-event-label': EventLabel.TopbarClickAlign,
        }),
    },
    {
      id: 'indentAndOutdent',
      // Goes by hasText and the title alone; the enabled states of indent and outdent aren't
      // consulted.
      render: state =>
        opener(state, 'indentAndOutdent', {
          label: 'SelectMenu.IndentAndOutdent',
          icon: icons.indent,
          disabled: state.topMenu.titleFocused || !state.topMenu.hasText,
        }),
    },
    {
      id: 'lineheight',
      // Needs a truthy styles.state.lineheight, so a missing entry disables the control, the
      // opposite of how action treats a missing entry in enabled.
      render: state =>
        opener(state, 'lineheight', {
          label: 'SelectMenu.Lineheight',
          icon: icons.lineHeight,
          disabled:
            isTextDisabled(state.topMenu) || state.topMenu.isInTovrasil || !state.styles.state.lineheight,
        }),
    },
    separator('after-paragraph'),
    action('inserttodo', 'SelectMenu.Checkbox', icons.checkbox, EventLabel.TopbarInsertCheckbox),
    {
      id: 'table',
      // Checks inserttable because that is the command which the submenu 'table' runs once a size
      // is chosen. Only an explicit false disables it.
      render: state =>
        opener(state, 'table', {
          label: 'SelectMenu.Table',
          icon: icons.table,
          disabled: state.topMenu.titleFocused || state.styles.enabled.inserttable === false,
        }),
    },
    {
      id: 'smarttable',
      // The same rule as for 'table', with the command of its own submenu, insertsmarttable.
      render: state =>
        opener(state, 'smarttable', {
          label: 'SelectMenu.SmartTable',
          icon: icons.smartTable,
          disabled: state.topMenu.titleFocused || state.styles.enabled.insertsmarttable === false,
        }),
    },
    action('image', 'SelectMenu.Image', icons.image, EventLabel.TopbarInsertImage),
    {
      id: 'attachment',
      // Goes by the entry 'resources', which is neither this id nor one of the commands 'file' and
      // 'fromlibrary' that the submenu's rows send.
      render: state =>
        opener(state, 'attachment', {
          label: 'SelectMenu.Attachment',
          icon: icons.attachment,
          disabled: state.topMenu.titleFocused || state.styles.enabled.resources === false,
        }),
    },
    action('createlink', 'SelectMenu.Hyperlink', icons.link, EventLabel.TopbarInsertHyperlink),
    action('inserthorizontalrule', 'Horizontal Rule', icons.rule, EventLabel.TopbarInsertDivider),
    action(
      'searchAndReplace',
      'SelectMenu.SearchAndReplace',
      icons.search,
      EventLabel.TopbarClickSearchReplace,
    ),
    {
      id: 'comment',
      // When isRealtime is false nothing is drawn, though the item keeps its place in the list.
      // Unlike action, it needs an explicit true in enabled, so a missing entry disables the
      // button.
      render: ({ isRealtime, styles }) =>
        isRealtime && (
          <ToolbarButton
            label="SelectMenu.Comment"
            icon={icons.comment}
            disabled={styles.enabled.comment !== true}
            data-cmd="comment"
          />
        ),
    },
  ];
}
