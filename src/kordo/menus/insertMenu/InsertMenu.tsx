/*
 * Draws the insert menu and moves its active row while the note keeps the focus. Keys and search
 * text come from the editor plugin as events on the document, and cancelling such an event tells
 * the plugin that Enter was taken. The active row is one index into the rows of all groups laid
 * end to end. Groups and index live in React state for drawing and in a ref for key handling, so
 * both must be written together through show.
 */
import { useEffect, useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { rangeRect } from '../../base/geometry/selectionRect';
import { kordoL10n } from '../../base/l10n/localizer';
import type { StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import classes from '../blockMenu.module.css';
import { closeInsertMenu, menuPlace, standsInWord, typedSoFar } from './insertMenuPlugin';
import { hintOf, type InsertGroup, type InsertRow, matchingGroups, runRow } from './insertMenuRows';

const menuOf = (state: StoreState) => state.insertMenu;
/**
 * These numbers must equal those the plugin sends for the same keys, as they are compared
 * directly.
 */
const left = 37;
const up = 38;
const right = 39;
const down = 40;
const enter = 13;

interface MenuProps {
  /**
   * The place at the time of opening. While the plugin follows a place of its own, menuPlace
   * prefers that one.
   */
  from: number;
  callback?: () => void;
  isFromTopMenu: boolean;
}

/**
 * Every index in this component counts in this flat order, so keys, pointer and drawing must all
 * use it.
 */
const rowsOf = (groups: readonly InsertGroup[]) => groups.flatMap(group => group.rows);
/**
 * No row has this index, so nothing is highlighted and rows[active] is undefined.
 */
const none = -1;

function OpenMenu({ from, callback, isFromTopMenu }: MenuProps) {
  const view = getEditorInstance()?.view;
  // In a word no row is offered to Enter before an arrow key or the pointer has gone to one. Others may join lines later.
  const [isInWord] = useState(
    () => !!view && !isFromTopMenu && standsInWord(view.state, menuPlace(view.state, from)),
  );
  // Each new search starts over: the first row becomes active, or none again if the menu was
  // opened in a word.
  const found = (typed: string) => ({ groups: matchingGroups(typed), active: isInWord ? none : 0 });
  const [shown, setShown] = useState(() => found(typedSoFar()));
  // Keys may follow each other faster than the menu is drawn.
  const latest = useRef(shown);
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const { groups, active } = shown;
  const rows = rowsOf(groups);

  // The ref is written at once, the state only with the next drawing. Two quick Down keys from row
  // 0 thus reach row 2; read from the state, both would start at 0.
  const show = (next: Partial<typeof shown>) => {
    latest.current = { ...latest.current, ...next };
    setShown(latest.current);
  };
  // The order matters: the callback removes the typed trigger and search text, then the menu
  // closes, and only then does the row's command act on the cleaned line.
  const choose = (row: InsertRow) => {
    callback?.();
    closeInsertMenu();
    runRow(row, isFromTopMenu);
    analyticsHelper(row.label, 'note_editor_block');
  };
  const onKey = useEffectEvent((event: Event) => {
    const { type, value } = (event as CustomEvent<{ type: string; value: string | number }>).detail;
    const now = latest.current;
    const entries = rowsOf(now.groups);
    if (type === 'searchKey') show(found(String(value)));
    else if (now.active === none) {
      // With no active row, any arrow goes to the first one. Enter is left uncancelled, so the
      // plugin closes the menu and gives the key back to the text.
      if (value !== enter) show({ active: 0 });
    } else if (value === enter && entries.length) {
      // Without this the plugin would take Enter as refused and let it act in the note too.
      event.preventDefault();
      choose(entries[now.active]);
    } else if (value === up || value === down) {
      const step = value === down ? 1 : -1;
      // Wraps at both ends: with 5 rows, Up from 0 gives (0 - 1 + 5) % 5 = 4. Math.max avoids a
      // remainder by 0, which would be NaN, when no row is left.
      show({ active: (now.active + step + entries.length) % Math.max(entries.length, 1) });
    } else if ((value === left || value === right) && entries.length) {
      // Left and Right jump to the first row of the neighbouring group, again in a circle: Right
      // from the last of 3 groups gives (2 + 1 + 3) % 3 = 0. Groups without rows were filtered out
      // before, so rows[0] exists.
      const current = now.groups.findIndex(group => group.rows.includes(entries[now.active]));
      const next = (current + (value === right ? 1 : -1) + now.groups.length) % now.groups.length;
      show({ active: entries.indexOf(now.groups[next].rows[0]) });
    }
  });
  // A layout effect listens before the browser paints the menu. An event sent while nobody listens
  // counts as not taken, and Enter would then close the menu.
  useLayoutEffect(() => {
    document.addEventListener('insertMenuKeyEvent', onKey);
    return () => document.removeEventListener('insertMenuKeyEvent', onKey);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row may be out of sight
  useEffect(() => {
    list.current?.querySelector(`.${classes.active}`)?.scrollIntoView({ block: 'nearest' });
  }, [active, groups]);

  // Enter is the writer's again where nothing fits.
  useEffect(() => {
    if (!rows.length) closeInsertMenu();
  }, [rows.length]);

  return (
    <FloatingPanel
      label={kordoL10n.t('SelectMenu.InsertBlock')}
      anchor={() => (view ? rangeRect(view, menuPlace(view.state, from)) : new DOMRect())}
      context={view?.dom}
      toggle="#topmenu-container button"
      onClose={closeInsertMenu}
      note={{ lives: noteLives }}
    >
      <div
        ref={list}
        className={classes.menu}
        role="listbox"
        aria-label={kordoL10n.t('SelectMenu.InsertBlock')}
        aria-activedescendant={rows[active] ? `${id}-${active}` : undefined}
        tabIndex={-1}
        // The note keeps the focus: what is typed there looks for a row here.
        onMouseDown={event => event.preventDefault()}
      >
        {groups.map(group => (
          // biome-ignore lint/a11y/useSemanticElements: a group of options has no element of its own here
          <div key={group.title} role="group" aria-label={kordoL10n.t(group.title)}>
            <div className={classes.title}>{kordoL10n.t(group.title)}</div>
            {group.rows.map(row => {
              // The index over all groups, not within this one; the option's id is built from it,
              // and aria-activedescendant points to that id.
              const index = rows.indexOf(row);
              return (
                <div
                  key={row.title}
                  id={`${id}-${index}`}
                  role="option"
                  tabIndex={-1}
                  aria-selected={index === active}
                  className={`${classes.item} ${index === active ? classes.active : ''}`}
                  onMouseMove={() => index !== active && show({ active: index })}
                  onClick={() => choose(row)}
                  onKeyDown={event => event.key === 'Enter' && choose(row)}
                >
                  <Icon icon={row.icon} />
                  <span className={classes.label}>
                    {kordoL10n.t(row.title)}
                    {hintOf(row) && <span className={classes.hint}>{hintOf(row)}</span>}
                  </span>
                </div>
              );
            })}
          </div>
        ))}
      </div>
    </FloatingPanel>
  );
}

/** The blocks that can be inserted, at the place where the writer asked for them. */
export function InsertMenu() {
  const { show, from, ...menu } = useStoreValue(menuOf);
  // The key remounts the menu when it opens at another place, since isInWord and the first search
  // are worked out only on mounting. The null test keeps position 0 valid.
  return show && from !== null ? <OpenMenu key={from} from={from} {...menu} /> : null;
}
