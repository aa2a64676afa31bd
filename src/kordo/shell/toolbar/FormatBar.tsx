/*
 * Shows a bar of format buttons at the start of a text selection and runs the one that is pressed.
 * `FormatBar` decides from the store, the write permission and the live selection whether the bar
 * is there; `Bar` is mounted only then, so its window listeners last no longer than the bar. The
 * buttons carry their command in data attributes, which a single click handler on the bar reads
 * and hands to `runToolbarCommand`. What looks pressed comes from the toolbar state, not from the
 * click.
 */
import { computePosition, flip, offset, shift } from '@floating-ui/dom';
import { type MouseEvent, useContext, useLayoutEffect, useRef } from 'react';
import { EventAction, EventLabel } from '../../../common/analytics/vocabulary';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { inCodeblock } from '../../base/blocks/codeBlocks';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { windowCoords } from '../../base/geometry/domGeometry';
import { useStoreValue } from '../../base/store/useStoreValue';
import { editorIcons as icons } from '../../base/widgets/editorIcons';
import { toolbarHeight } from '../parentPage';
import { viewContext } from '../portal/viewContext';
import { runToolbarCommand } from './runToolbarItem';
import { ToolbarButton } from './ToolbarButton';
import classes from './toolbar.module.css';
import { highlightBarColor, shownTextColor, useToolbarState } from './toolbarState';

interface BarButton {
  cmd: string;
  /**
   * Also the React key, so it has to differ within a list; `cmd` wouldn't do, as three buttons
   * share `heading`.
   */
  label: string;
  icon: IconSymbol;
  /**
   * Given to the command, and it decides how the button is shown as pressed: with a value it is
   * compared with the current heading, without one the state of `cmd` counts.
   */
  value?: string;
  /**
   * Without it, `run` sends no analytics event for the click.
   */
  eventLabel?: string;
}

const blocks: BarButton[] = [
  { cmd: 'heading', value: 'h1', label: 'SelectMenu.Heading1', icon: icons.heading1 },
  { cmd: 'heading', value: 'h2', label: 'SelectMenu.Heading2', icon: icons.heading2 },
  { cmd: 'heading', value: 'p', label: 'SelectMenu.Text', icon: icons.text },
];

const marks: BarButton[] = [
  { cmd: 'bold', label: 'SelectMenu.Bold', icon: icons.bold, eventLabel: EventLabel.PopClickBold },
  { cmd: 'italic', label: 'SelectMenu.Italic', icon: icons.italic, eventLabel: EventLabel.PopClickItalic },
  {
    cmd: 'underline',
    label: 'SelectMenu.Underline',
    icon: icons.underline,
    eventLabel: EventLabel.PopClickUnderline,
  },
  {
    cmd: 'strikethrough',
    label: 'SelectMenu.Strikethrough',
    icon: icons.strikethrough,
    eventLabel: EventLabel.PopClickStrikethrough,
  },
  { cmd: 'code', label: 'SelectMenu.InlineCode', icon: icons.inlineCode },
];

/**
 * In pixels, both between bar and line and as the least distance to the sides of the window.
 */
const gap = 8;

/** Above the start of the selection, or below it where the page begins; never outside the window. */
async function place(bar: HTMLElement, line: { left: number; top: number; bottom: number }): Promise<void> {
  const start = { getBoundingClientRect: () => new DOMRect(line.left, line.top, 0, line.bottom - line.top) };
  // `flip` looks only at the vertical fit, with the toolbar's height kept free at the top: for a
  // line from 30 to 50 the same bar would start at -18, so it goes below, to 50 + 8 = 58. Overflow
  // at the sides is left to `shift`, which slides the bar along the line.
  const { x, y } = await computePosition(start, bar, {
    strategy: 'fixed',
    placement: 'top-start',
    middleware: [
      offset(gap),
      flip({ padding: { top: toolbarHeight }, crossAxis: false }),
      shift({ padding: gap }),
    ],
  });
  Object.assign(bar.style, { left: `${x}px`, top: `${y}px` });
}

function Bar({ from }: { from: number }) {
  const { view } = useContext(viewContext);
  const { styles, topMenu, dark, isRealtime } = useToolbarState();
  const bar = useRef<HTMLDivElement>(null);

  // A layout effect, so that measuring starts once the bar is in the page but before the browser
  // paints it.
  useLayoutEffect(() => {
    if (!view) return;
    const follow = () => {
      // `from` comes from the store, while the document is read at the time of the event and may
      // have become shorter. A position behind its end has no coordinates, so the bar then stays
      // where it was.
      if (bar.current && from <= view.state.doc.content.size)
        void place(bar.current, windowCoords(view, from, 1));
    };
    follow();
    const moves = ['scroll', 'resize'];
    // Scroll events of inner elements don't bubble. Only by capturing does the window hear of
    // every container that scrolls the note.
    for (const move of moves) window.addEventListener(move, follow, { capture: true, passive: true });
    return () => {
      // `capture` has to match the registration, or the listener would stay; `passive` plays no
      // part in the match.
      for (const move of moves) window.removeEventListener(move, follow, { capture: true });
    };
  }, [view, from]);

  const run = (event: MouseEvent) => {
    // The click may land on the icon inside a button, hence `closest`. Between the buttons there
    // is no control, and nothing happens.
    const control = (event.target as Element).closest<HTMLElement>('[data-cmd]');
    // Disabled buttons carry only `aria-disabled`, so that their tooltips still work. The browser
    // therefore delivers their clicks, and they have to be dropped here.
    if (!control || control.getAttribute('aria-disabled') === 'true') return;
    const { cmd = '', value, eventLabel } = control.dataset;
    if (eventLabel) analyticsHelper(eventLabel, EventAction.NoteEditorAction);
    runToolbarCommand(cmd, value);
  };
  // With the caret in an `h2`, the button with value `h2` is pressed, while `h1` and `p` are not.
  // The comment button needs an explicit `true`; an undefined state disables it.
  const button = ({ cmd, value, label, icon, eventLabel }: BarButton) => (
    <ToolbarButton
      key={label}
      label={label}
      icon={icon}
      disabled={cmd === 'comment' && styles.enabled.comment !== true}
      selected={value ? styles.value.heading === value : Boolean(styles.state[cmd])}
      data-cmd={cmd}
      data-value={value}
      data-event-label={eventLabel}
    />
  );
  // Preventing the default of `mousedown` keeps focus and selection in the note, so the command
  // finds the text still selected. The two colour buttons stand apart from `marks` because their
  // values are taken from the state at each drawing.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: it acts for the buttons inside.
    <div
      ref={bar}
      role="toolbar"
      aria-controls="vq-note"
      className={classes.formatBar}
      onMouseDown={event => event.preventDefault()}
      onClick={run}
    >
      {blocks.map(button)}
      <span className={classes.separator} />
      {marks.map(button)}
      <ToolbarButton
        label="SelectMenu.Fontcolor"
        icon={icons.textColor}
        color={shownTextColor(topMenu.fontColor, dark)}
        data-cmd="forecolor"
        data-value={shownTextColor(topMenu.fontColor, dark)}
        data-event-label={EventLabel.PopClickFontColor}
      />
      <ToolbarButton
        label="SelectMenu.Highlight"
        icon={icons.highlight}
        color={highlightBarColor(topMenu.highlightColor, dark)}
        selected={Boolean(styles.state.highlight)}
        data-cmd="highlight"
        data-value={topMenu.highlightColor}
        data-event-label={EventLabel.PopClickHighlight}
      />
      <span className={classes.separator} />
      {button({ cmd: 'createlink', label: 'SelectMenu.Hyperlink', icon: icons.link })}
      {isRealtime && button({ cmd: 'comment', label: 'SelectMenu.Comment', icon: icons.comment })}
      {button({
        cmd: 'removeformat',
        label: 'SelectMenu.RemoveFormat',
        icon: icons.removeFormat,
        eventLabel: EventLabel.PopClickRemoveFormat,
      })}
    </div>
  );
}

/** The bar that stands over a text selection on the desktop. */
export function FormatBar() {
  const { view } = useContext(viewContext);
  const canWrite = useCanWrite();
  // Who has gone from selected text into code finds no formats there.
  const isInCode = () => !!view && inCodeblock(view.state.selection.$anchor);
  // The code check comes last, so the document is looked at only when the store allows the bar.
  const isShown = useStoreValue(
    ({ selectMenu, convertMenu, linkPopover }) =>
      canWrite &&
      selectMenu.show &&
      // It would cover lines that one may want to paint.
      !selectMenu.formatPainterType &&
      !convertMenu.show &&
      // The form of a link may open in its place.
      !['create', 'edit'].includes(linkPopover.displayMode) &&
      !isInCode(),
  );
  const from = useStoreValue(state => state.selectMenu.from);
  // Compared with null, since 0 is a position as well.
  return isShown && from !== null && <Bar from={from} />;
}
