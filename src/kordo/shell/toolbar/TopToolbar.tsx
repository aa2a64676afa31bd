import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { EventAction, EventLabel } from '../../../common/analytics/vocabulary';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { useStoreValue } from '../../base/store/useStoreValue';
import { closeSubmenu } from './runToolbarItem';
import { ToolbarButton } from './ToolbarButton';
import classes from './toolbar.module.css';
import { type ToolbarItem, toolbarItems } from './toolbarItems';
import { type ToolbarState, useToolbarState } from './toolbarState';

function Item({ item, state, hidden }: { item: ToolbarItem; state: ToolbarState; hidden?: boolean }) {
  if (!item.render) return <span className={classes.separator} />;
  return (
    <span className={classes.item} inert={hidden}>
      {item.render(state)}
    </span>
  );
}

/**
 * How many of the row's items stand in its first line. The others wrap into lines that the bar cuts off,
 * so nothing flickers while they are counted.
 */
function useVisibleCount(changes: unknown) {
  const row = useRef<HTMLDivElement>(null);
  const [count, setCount] = useState(Number.POSITIVE_INFINITY);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language has other widths.
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    const layoutToolbarItems = () => {
      const items = [...element.children] as HTMLElement[];
      const bottom = element.offsetTop + element.clientHeight;
      const wrapped = items.findIndex(item => item.offsetTop >= bottom);
      setCount(wrapped < 0 ? Number.POSITIVE_INFINITY : wrapped);
    };
    layoutToolbarItems();
    const observer = new ResizeObserver(layoutToolbarItems);
    observer.observe(element);
    return () => observer.disconnect();
  }, [changes]);
  return { row, count };
}

/** What these open may stand at the place of the menu with the rest. */
const opensForm = ['searchAndReplace', 'createlink', 'comment']
  .map(name => `[data-cmd="${name}"]:not([aria-disabled="true"])`)
  .join();

/** Opened from the keyboard, the menu with the rest is used from there. */
function takeKeys(menu: HTMLElement | null): void {
  if (menu?.ownerDocument.activeElement?.id === 'more-menu-btn')
    menu.querySelector<HTMLElement>('button:not([aria-disabled="true"])')?.focus();
}

/** The bar: what fits in one line, and a menu with the rest. */
export function TopToolbar() {
  const state = useToolbarState();
  const locale = useStoreValue(({ client }) => client.locale);
  const contextKey = useStoreValue(({ noteInformation }) => noteInformation.contextKey);
  const items = useMemo(toolbarItems, []);
  const { row, count } = useVisibleCount(`${locale} ${contextKey}`);
  const [isMoreOpen, setMoreOpen] = useState(false);
  const rest = items.slice(count).filter(item => item.render);

  return (
    <>
      <div key={locale} ref={row} className={classes.row}>
        {items.map((item, i) => (
          <Item key={item.id} item={item} state={state} hidden={i >= count} />
        ))}
      </div>
      {rest.length > 0 && (
        <ToolbarButton
          id="more-menu-btn"
          label="More"
          icon={commonIcons.more}
          selected={isMoreOpen}
          aria-expanded={isMoreOpen}
          onClick={event => {
            event.preventDefault();
            event.stopPropagation();
            closeSubmenu();
            analyticsHelper(EventLabel.TopbarClickMore, EventAction.Click);
            setMoreOpen(open => !open);
          }}
        />
      )}
      {rest.length > 0 && isMoreOpen && (
        // biome-ignore lint/a11y/noStaticElementInteractions: its buttons are pressed.
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
        <div
          ref={takeKeys}
          id="more-submenu-container"
          className={classes.more}
          onClick={({ target }) => {
            if ((target as Element).closest(opensForm)) setMoreOpen(false);
          }}
        >
          {rest.map(item => (
            <Item key={item.id} item={item} state={state} />
          ))}
        </div>
      )}
    </>
  );
}
