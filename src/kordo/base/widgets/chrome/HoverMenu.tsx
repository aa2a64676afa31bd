/*
 * Shows a block's menu items in one of two ways. With enough room and outside tables, HoverMenu
 * draws a bar of buttons itself; otherwise it draws nothing, and usePopoverMenu keeps a popover
 * menu in the store while the block is selected. In the bar, a mouse press runs its action on
 * release and a key press on click, both through runSoon. The popover's id lives in a ref, which
 * decides between creating, updating and removing.
 */
import type { ResolvedPos } from 'prosemirror-model';
import {
  type ButtonHTMLAttributes,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import { EventAction, EventCategory, EventLabel } from '../../../../common/analytics/vocabulary';
import { Icon } from '../../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../../common/ui/tooltip/TipTarget';
import { analyticsHelper } from '../../analytics/analyticsTracker';
import { isPressedIn } from '../../page/mouseDownTracker';
import { cleanupPopoverMenu, createPopoverMenu, updatePopoverMenu } from '../../store/actions';
import { dispatchToStore } from '../../store/editorStore';
import { isInSmartTable, isInTable } from '../../tables/tableFinders';
import { spareChosenBlock } from './blockMenus';
import classes from './chrome.module.css';

export interface HoverMenuItem {
  id?: string;
  name?: string;
  /** Shown as a tooltip, and read out. */
  tip?: string;
  icon?: IconSymbol;
  action?: () => void;
  disabled?: boolean;
  eventLabel?: string;
  eventAction?: string;
  /** Shown in place of an icon button. */
  component?: ReactNode;
  type?: 'divider';
  className?: string;
  props?: ButtonHTMLAttributes<HTMLButtonElement>;
}

export interface HoverMenuProps {
  menus: readonly HoverMenuItem[];
  /** The block's position. */
  pos?: ResolvedPos | null;
  /** The block's element. */
  el?: HTMLElement | null;
  selected?: boolean;
  parentWidth?: number;
  minWidth?: number;
  className?: string;
}

/**
 * Serves as React key and as the mark of the pressed button, so two items with the same id would
 * light up together. The index is the last resort, as for a divider without id or name.
 */
const keyOf = ({ id, name }: HoverMenuItem, index: number) => id ?? name ?? String(index);

/**
 * The id 'comment' has a fixed report that goes before any eventLabel; items with neither report
 * nothing.
 */
function report({ id, eventLabel, eventAction }: HoverMenuItem): void {
  if (id === 'comment')
    analyticsHelper(EventLabel.BlockHover, EventAction.ClickAddComment, EventCategory.BrimleafCommentat);
  else if (eventLabel) analyticsHelper(eventLabel, eventAction ?? EventAction.RightClick);
}

/** Where the block has no room for the bar, its items stand in a popover menu while it is selected. */
function usePopoverMenu({ menus, el, selected }: HoverMenuProps, isUsed: boolean): void {
  // Set exactly while this block has a menu in the store that it must remove itself.
  const menuId = useRef<string>(undefined);
  // Clearing the id makes a second call harmless, which matters because a table event and the
  // unmount can both ask for removal.
  const remove = () => {
    if (menuId.current) dispatchToStore(cleanupPopoverMenu(menuId.current));
    menuId.current = undefined;
  };
  const items = useMemo(
    () =>
      menus
        .filter(({ type }) => type !== 'divider')
        .map(item => ({
          ...item,
          label: item.tip ?? item.props?.['aria-label'],
          enabled: !item.disabled,
          // The chosen block is spared before the item's own action runs, since that action may
          // change the selection or the document.
          action(...pressed: []) {
            spareChosenBlock();
            item.action?.(...pressed);
          },
        })),
    [menus],
  );
  // An effect event, so it reads the latest props while the effect below runs only for its listed
  // dependencies. It removes the menu when unused or unselected, updates an existing one and
  // otherwise creates it.
  const show = useEffectEvent(() => {
    if (!isUsed || !selected) remove();
    else if (menuId.current)
      dispatchToStore(updatePopoverMenu({ id: menuId.current, enabled: true, targetElement: el, items }));
    else {
      // An element that is missing or has no layout measures 0, 0, and gets no menu; the next run
      // of the effect tries again.
      const { left, top } = el?.getBoundingClientRect() ?? { left: 0, top: 0 };
      if (left && top) menuId.current = dispatchToStore(createPopoverMenu({ targetElement: el, items }));
    }
  });
  // Lets the effect below, which is set up once, call the current remove.
  const removeAtEnd = useEffectEvent(remove);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the menu shows, or whether it does.
  useEffect(() => show(), [isUsed, selected, el, items]);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    // Each event restarts the wait: with events at 0, 30 and 60 ms the menu goes at 110 ms. It
    // comes back only when the effect above runs again.
    const removeSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(() => removeAtEnd(), 50);
    };
    document.addEventListener('tablecellresize', removeSoon);
    document.addEventListener('tablescroll', removeSoon);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('tablecellresize', removeSoon);
      document.removeEventListener('tablescroll', removeSoon);
      removeAtEnd();
    };
  }, []);
}

/** Above a block that begins the note, or the window, the bar would lie under the page's toolbar. */
function keepInSight(bar: HTMLElement | null): void {
  if (!bar) return;
  const covered = Number.parseFloat(getComputedStyle(document.documentElement).scrollPaddingTop) || 0;
  // With 48px of scroll padding and the bar's top at 30, 48 + 4 - 30 = 22, so the bar moves down
  // 22px. At a top of 60 the result is -8 and it stays. A padding of 'auto' parses to NaN and
  // counts as 0.
  const missing = covered + 4 - bar.getBoundingClientRect().top;
  if (missing > 0) bar.style.transform = `translateY(${missing}px)`;
}

/** A moment after the press. On a busy page the next key comes sooner, and is for the field that the item opens. */
function runSoon(action: () => void): void {
  // The timer and the key both lead here, and whichever comes first cancels the other, so the
  // action runs once. Listening in the capture phase on window puts it ahead of handlers further
  // down.
  const run = () => {
    clearTimeout(timer);
    window.removeEventListener('keydown', run, true);
    action();
  };
  const timer = setTimeout(run, 20);
  window.addEventListener('keydown', run, true);
}

/** The bar of icon buttons that a block shows under the pointer or while it is selected. */
export function HoverMenu(props: HoverMenuProps) {
  const { menus, pos, parentWidth, minWidth, className = '' } = props;
  // Both widths must be given for a block to count as narrow: 200 against a minimum of 300 is, 300
  // against 300 isn't.
  const isNarrow = minWidth !== undefined && parentWidth !== undefined && parentWidth < minWidth;
  const isPopover = isNarrow || isInSmartTable(pos) || isInTable(pos);
  usePopoverMenu(props, isPopover);
  const [pressed, setPressed] = useState<string>();
  const release = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(release.current), []);
  // Must stay below the hooks, which React needs in the same order at each render, also when a
  // block changes between bar and popover.
  if (isPopover) return null;

  const button = (item: HoverMenuItem, key: string) => {
    const names = [
      classes.menuItem,
      pressed === key && classes.active,
      item.disabled && classes.disabled,
      item.className,
    ];
    const run = () => {
      // The check is needed because aria-disabled, unlike disabled, doesn't keep the browser from
      // sending events.
      if (!item.disabled && item.action) runSoon(item.action);
    };
    // A component replaces the whole button, so it must handle its own presses and tip. For a
    // button, item.props can override the aria attributes above them, but not the class name or
    // the handlers below.
    const content = item.component ?? (
      <button
        type="button"
        aria-label={item.tip}
        aria-disabled={item.disabled}
        {...item.props}
        className={names.filter(Boolean).join(' ')}
        onMouseDown={event => {
          // The note keeps its focus and selection.
          event.preventDefault();
          // Otherwise the timer of an earlier release could take the mark off this new press.
          clearTimeout(release.current);
          setPressed(key);
        }}
        onMouseUp={({ button, currentTarget }) => {
          release.current = setTimeout(() => setPressed(undefined), 50);
          if (!button && isPressedIn(currentTarget)) run();
        }}
        onClick={event => {
          // A click without a press comes from a key.
          if (event.detail === 0) run();
          // Mouse and key presses both end in a click, so reporting here counts each once.
          report(item);
        }}
      >
        {item.icon && <Icon icon={item.icon} size={18} />}
      </button>
    );
    return (
      <TipTarget key={key} tip={item.component ? undefined : item.tip}>
        {content}
      </TipTarget>
    );
  };

  return (
    <div
      ref={keepInSight}
      className={`hoverMenu ${classes.hoverMenu} ${className}`}
      vq-hover-menu="true"
      contentEditable={false}
      role="toolbar"
    >
      {menus.map((item, index) => {
        const key = keyOf(item, index);
        return item.type === 'divider' ? <span key={key} className={classes.divider} /> : button(item, key);
      })}
    </div>
  );
}

declare module 'react' {
  // Interfaces merge only with the same type parameters, so T has to be here though it isn't used.
  interface HTMLAttributes<T> {
    'vq-hover-menu'?: 'true';
  }
}
