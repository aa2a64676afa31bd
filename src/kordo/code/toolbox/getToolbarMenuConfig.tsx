/*
 * Builds the entry that opens a code block's menu. On a phone its action sends the block's state
 * and the possible choices to the host app; elsewhere it carries a submenu made by `blockMenu`.
 * Ticks and toggles come from the node as it was when the entries were built, whereas changes ask
 * `getPos` for the block's place at that moment. Choices that end the menu go through `then`,
 * which waits for a frame and closes first; the two switches use `here` directly and leave the
 * menu open.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { useState } from 'react';
import { EventAction } from '../../../common/analytics/vocabulary';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import type { CodeBlockMeta } from '../../base/blocks/codeBlockMeta';
import { textKinds } from '../../base/blocks/textKinds';
import { platform } from '../../base/config/platform';
import { tellBlock } from '../../base/document/toldBlocks';
import { commentHooks } from '../../base/editor/commentHooks';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { onceOnWindow, selectLastClickedPoint } from '../../base/page/lastClick';
import { codeLanguages, hotCodeLanguages } from '../../base/schema/codeLanguageTable';
import { storeSelectors } from '../../base/store/storeSelectors';
import { copyBlock, deleteBlock } from '../../base/views/blockActions';
import { editorIcons } from '../../base/widgets/editorIcons';
import { setLineWrapToAttr, setShowLineToAttr, setThemeToAttr } from '../codeBlockChanges';
import { codeThemeOf, codeThemes } from '../themes/codeThemes';
import type { ToolMenuEntry } from './ToolMenuItem';
import classes from './toolbox.module.css';

interface SwitchProps {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** A row with a toggle. It shows its new state at once. */
function Switch({ label, checked: initial, onChange }: SwitchProps) {
  // The entry keeps the value it was built with, so the row itself has to remember what was
  // switched since.
  const [checked, setChecked] = useState(initial);
  return (
    <button
      type="button"
      role="menuitemcheckbox"
      aria-checked={checked}
      className={classes.menuItem}
      onMouseDown={event => event.preventDefault()}
      onClick={() => {
        setChecked(!checked);
        onChange(!checked);
      }}
    >
      <span className={classes.label}>{label}</span>
      <span className={`${classes.switch} ${checked ? classes.on : ''}`} />
    </button>
  );
}

export const report = (label: string) => analyticsHelper(label, EventAction.BlockEditorCode);

/**
 * A block without `meta` gives an empty object, so callers can destructure it and meet undefined
 * fields.
 */
const metaOf = (node: Node): Partial<CodeBlockMeta> => node.attrs.meta ?? {};

/** A phone's app shows a menu of its own, and comes back with commands. */
function askHost(view: EditorView, node: Node, pos: number): void {
  const { title, lang, lineWrap, showLine, theme } = metaOf(node);
  // Passes on just the name and the translated label, not whatever else a theme holds.
  const labelled = ({ name, label }: { name: string; label: string }) => ({
    name,
    label: kordoL10n.t(label),
  });
  HostNotifier.send('showCodeblockMenu', {
    pos: tellBlock(view, pos),
    hotLanguages: hotCodeLanguages,
    languages: codeLanguages,
    themes: codeThemes.map(labelled),
    convertible: textKinds.codeMenu().map(({ name, menuText }) => ({ name, label: kordoL10n.t(menuText) })),
    state: {
      theme: labelled(codeThemeOf(theme)),
      title,
      lang,
      lineWrap,
      showLine,
      blockType: { name: 'codeblock', label: kordoL10n.t('codeblock') },
    },
  });
}

/**
 * Without an icon only the text is drawn, as in the theme entries.
 */
const row = (icon: IconSymbol | undefined, text: string) => (
  <>
    {icon && <Icon icon={icon} size={18} />}
    <span className={classes.label}>{text}</span>
  </>
);

function blockMenu(view: EditorView, node: Node, getPos: () => number | undefined): ToolMenuEntry[] {
  // Blocks that have never stored these two count as switched off.
  const { theme, lineWrap = false, showLine = false } = metaOf(node);
  /** The note may have changed above the block since the menu opened. */
  const here = (run: (pos: number) => void) => {
    // If the block stood at 10 when the menu was built and 5 positions were inserted above it,
    // this gives 15. Once the block has no position, nothing is run.
    const pos = getPos();
    if (pos !== undefined) run(pos);
  };
  /** The menu is gone before the note changes under it. */
  const then = (run: (pos: number) => void) => (close: () => void) => {
    // The position is looked up last, after the frame and the closing, so that it fits the
    // document that `run` changes.
    requestAnimationFrame(() => {
      close();
      here(run);
    });
  };
  // Settled when the entries are built, not when the menu is opened or clicked.
  const canComment = commentHooks.canCommentSelection(view);
  // An entry whose condition fails stands here as `false` and is filtered out at the end.
  const entries: (ToolMenuEntry | false)[] = [
    {
      key: 'copy',
      component: row(commonIcons.copy, kordoL10n.t('Codeblock Copy')),
      action: then(() => {
        copyBlock({ view, getPos });
        onceOnWindow(() => selectLastClickedPoint(view), ['mousedown', 'contextmenu']);
      }),
    },
    {
      key: 'delete',
      component: row(commonIcons.trash, kordoL10n.t('Codeblock Delete')),
      action: then(() => {
        deleteBlock({ view, getPos });
        view.focus();
      }),
    },
    {
      key: 'convert',
      component: row(editorIcons.text, kordoL10n.t('Codeblock Switch')),
      openOnHover: true,
      submenu: textKinds.codeMenu().map(({ name, icon, menuText }) => ({
        key: name,
        component: row(icon, kordoL10n.t(menuText)),
        checked: name === 'codeblock',
        action: then(pos => {
          // The list also holds the kind the block already has, with a tick; choosing that only
          // closes the menu.
          if (name !== 'codeblock')
            pageCommands().execCommand('convertblock', { pos: tellBlock(view, pos), blockType: name });
        }),
      })),
    },
    storeSelectors.isNoteShared() && {
      key: 'comment',
      component: row(editorIcons.comment, kordoL10n.t('convert menu comment')),
      disabled: !canComment,
      action: then(pos => commentHooks.selectNodeForComment(view, pos)),
    },
    { key: 'separator', component: <hr className={classes.divider} />, isBare: true },
    {
      key: 'theme',
      component: row(undefined, kordoL10n.t('Code Theme')),
      openOnHover: true,
      submenu: codeThemes.map(({ name, label }) => ({
        key: name,
        component: row(undefined, kordoL10n.t(label)),
        checked: codeThemeOf(theme).name === name,
        action: then(pos => {
          setThemeToAttr({ view, pos, theme: name });
          // Inside `then`, so a choice is reported only if the block still had a position.
          report('set_theme');
        }),
      })),
    },
    {
      key: 'wrap',
      isBare: true,
      component: (
        <Switch
          label={kordoL10n.t('Code Line Wrap')}
          checked={lineWrap}
          onChange={on => {
            here(pos => setLineWrapToAttr({ view, pos, lineWrap: on }));
            // Outside `here`, so the switch is reported even if the block has gone.
            report(on ? 'click_auto_wrap_on' : 'click_auto_wrap_off');
          }}
        />
      ),
    },
    {
      key: 'numbers',
      isBare: true,
      component: (
        <Switch
          label={kordoL10n.t('Code Line Number')}
          checked={showLine}
          onChange={on => {
            here(pos => setShowLineToAttr({ view, pos, showLine: on }));
            report(on ? 'click_show_line_numbers' : 'click_hide_line_numbers');
          }}
        />
      ),
    },
  ];
  return entries.filter(entry => entry !== false);
}

/** The entries at the toolbar's end: the button that opens the block's menu. */
export function getToolbarMenuConfig(
  view: EditorView,
  getPos: () => number | undefined,
  node: Node,
): ToolMenuEntry[] {
  const pos = getPos();
  // A block without a position gets no menu at all.
  if (pos === undefined) return [];
  const isMobile = platform.getIsMobile();
  return [
    {
      key: 'more',
      label: kordoL10n.t('More'),
      component: <Icon icon={commonIcons.more} size={18} className={classes.upright} />,
      className: `${classes.btn} ${classes.more}`,
      action() {
        requestAnimationFrame(() => pageCommands()?.execCommand('virtualselection', false));
        // Falls back to the position from when the entries were built if the block can't tell its
        // place now.
        if (isMobile) askHost(view, node, getPos() ?? pos);
        else report('click_menu');
      },
      submenu: isMobile ? undefined : blockMenu(view, node, getPos),
    },
  ];
}
