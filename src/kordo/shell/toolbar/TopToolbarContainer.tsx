import { type KeyboardEvent, type MouseEvent, useInsertionEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { EventAction } from '../../../common/analytics/vocabulary';
import type { Untie } from '../../../common/note/NoteLife';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { hideConvertMenu, hideSelectMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { updateSelectionFlags } from '../../menus/selectMenu/selectMenuPlugin';
import { parentToolbarPlace } from '../parentPage';
import { closeSubmenu, runToolbarItem } from './runToolbarItem';
import { Submenu } from './submenus/Submenu';
import { tooltipContainer } from './ToolbarButton';
import { TopToolbar } from './TopToolbar';
import classes from './toolbar.module.css';

const controlOf = (target: EventTarget) =>
  (target as Element).closest<HTMLElement>('[data-cmd], [data-submenu], [data-notify]');
const isDisabled = (control: HTMLElement) => control.getAttribute('aria-disabled') === 'true';

let endSingleClick: Untie = () => {};

function run(control: HTMLElement): void {
  runToolbarItem(control);
  dispatchToStore(hideConvertMenu());
}

/** What one click does waits whether it becomes two. A press elsewhere says that it doesn't, and may select other text. */
function runUnlessDoubled(control: HTMLElement): void {
  endSingleClick();
  const life = noteLives.current;
  const act = () => {
    endSingleClick();
    run(control);
  };
  const onPressElsewhere = ({ target }: Event) => {
    if (!control.contains(target as Node)) act();
  };
  const waits = [life.setTimeout(act, 300), life.listen(document, 'mousedown', onPressElsewhere, true)];
  endSingleClick = () => {
    for (const stop of waits) stop();
  };
}

/** These open a menu, or change what it shows: one goes on there. */
const keepsKeys = '[aria-disabled="true"], [aria-expanded], [role="menu"] button:not([role])';

/**
 * One writes on in the note. A press leaves the focus there; from the keyboard, or from text beside the note's frame, it
 * goes back, and whoever has only read so far begins to write. What was typed in a submenu's field counts before what is
 * pressed beside its row.
 */
function focusNote({ currentTarget, target, detail }: MouseEvent): void {
  const pressed = target as Element;
  const row = currentTarget.querySelector('input:focus')?.closest('div');
  const isAway = detail === 0 || !document.hasFocus() || document.activeElement === document.body;
  if (row ? !row.contains(pressed) : isAway && !pressed.closest(keepsKeys)) getEditorInstance()?.view.focus();
}

function onClick(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
  const control = controlOf(event.target);
  if (!control) closeSubmenu();
  else if (!isDisabled(control)) {
    const { value = '' } = control.dataset;
    if (event.detail === 0 || !['onetimeformat', 'cancelformatpainter'].includes(value)) run(control);
    else {
      // It covers lines that one may want to paint.
      dispatchToStore(hideSelectMenu());
      runUnlessDoubled(control);
    }
  }
}

function doubleClickHandler(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
  const control = (event.target as Element).closest<HTMLElement>('[data-dbl-value]');
  if (!control || isDisabled(control)) return;
  endSingleClick();
  const { cmd = '', dblValue, dblEventLabel } = control.dataset;
  pageCommands().execCommand(cmd, dblValue);
  if (dblEventLabel) analyticsHelper(dblEventLabel, EventAction.NoteEditorAction);
}

/**
 * The caret stays where it is while the toolbar is used; only its text fields take the focus. What the bar shows may be a
 * moment behind the note: a control that could do nothing before the last key would not hear of the press.
 */
function onPress(event: MouseEvent): void {
  if (!(event.target as Element).closest('input')) event.preventDefault();
  const editor = getEditorInstance();
  if (!editor?.view) return;
  editor.catchUpWithStyles();
  updateSelectionFlags(editor.view.state.selection);
}

/** Tab leads through the fields of a submenu, and from the last back to the note. */
function leavesMenu({ key, shiftKey, target }: KeyboardEvent<HTMLElement>): boolean {
  const from = target as HTMLElement;
  const menu = key === 'Tab' && from.closest('[role="menu"], #more-submenu-container');
  if (!menu) return false;
  const ahead = shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  return ![...menu.querySelectorAll<HTMLElement>('button, input')].some(
    field => field.tabIndex >= 0 && from.compareDocumentPosition(field) & ahead,
  );
}

const steps: { readonly [key: string]: number } = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
  const target = event.target as HTMLElement;
  if (event.key === 'Escape') {
    closeSubmenu();
    getEditorInstance()?.view.focus();
    return;
  }
  if (leavesMenu(event)) {
    event.preventDefault();
    getEditorInstance()?.view.focus();
    closeSubmenu();
    return;
  }
  if (target.tagName === 'INPUT') return;
  const group = target.closest('[role="menu"]') ?? event.currentTarget;
  const buttons = [...group.querySelectorAll<HTMLElement>('button:not([aria-disabled="true"])')].filter(
    button =>
      !button.closest('[inert]') && (group !== event.currentTarget || !button.closest('[role="menu"]')),
  );
  const at = buttons.indexOf(target);
  const ends: { readonly [key: string]: number } = { Home: 0, End: buttons.length - 1 };
  // Colours and the sizes of a table stand in rows.
  const columns = getComputedStyle(target.parentElement!).gridTemplateColumns.split(' ').length;
  const step = steps[event.key] * (/Up|Down/.test(event.key) ? columns : 1);
  const next = ends[event.key] ?? (step && at + step);
  if (Number.isNaN(next)) return;
  event.preventDefault();
  buttons.at(next % buttons.length)?.focus();
}

/**
 * React never stops listening to the element that it draws into, nor to the document that this is first in. In the
 * parent's page both would hold this one for as long as that stays, whatever its frame shows by then.
 */
const ownPlace = parentToolbarPlace && document.createElement('div');

/** The desktop toolbar above the note. One handler on it acts for all its controls. */
export function TopToolbarContainer() {
  useInsertionEffect(() => {
    if (ownPlace) parentToolbarPlace?.append(ownPlace);
    return () => ownPlace?.remove();
  }, []);
  const container = useRef<HTMLDivElement>(null);
  const isDark = useStoreValue(state => Boolean(state.client.darkmode));
  const toolbar = (
    <div
      ref={container}
      id="topmenu-container"
      role="toolbar"
      aria-controls="vq-note"
      data-theme={parentToolbarPlace ? (isDark ? 'dark' : 'light') : undefined}
      className={`${classes.toolbar} ${parentToolbarPlace ? '' : classes.fixed}`}
      onMouseDown={onPress}
      onClickCapture={focusNote}
      onClick={onClick}
      onDoubleClick={doubleClickHandler}
      onKeyDown={onKeyDown}
    >
      <tooltipContainer.Provider value={ownPlace}>
        <TopToolbar />
      </tooltipContainer.Provider>
      <Submenu container={container} />
    </div>
  );
  return ownPlace ? createPortal(toolbar, ownPlace) : toolbar;
}
