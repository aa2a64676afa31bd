import { autoUpdate, computePosition, flip, offset, shift } from '@floating-ui/dom';
import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { closeByEscape } from '../../ui/closeByEscape';
import classes from './formatBar.module.css';

type Placement = 'top' | 'bottom';

export interface MenuItem {
  /** Also the id of its button. */
  id: string;
  tooltipText: string;
  iconComponent: ReactNode;
  className?: string;
  isActive?: boolean;
  onClick?: () => void;
  /** What opens at a click. */
  menuActionComponent?: (close: () => void) => ReactNode;
  placement?: Placement;
  /** Stands behind the button, and opens no panel. */
  beside?: (close: () => void) => ReactNode;
}

interface PanelProps {
  placement: Placement;
  onClose: () => void;
  children: ReactNode;
}

/** Stands at the item that holds it. Escape or a click beside the bar closes it, and does nothing else. */
function MenuActionContainer({ placement, onClose, children }: PanelProps) {
  const ref = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const panel = ref.current;
    const item = panel?.parentElement;
    if (!panel || !item) return;
    const middleware = [offset(17), flip({ padding: 10 }), shift({ padding: 10 })];
    return autoUpdate(item, panel, async () => {
      const { x, y } = await computePosition(item, panel, { placement, middleware });
      Object.assign(panel.style, { left: `${x}px`, top: `${y}px` });
    });
  }, [placement]);

  useEffect(() => {
    const bar = ref.current?.closest(`.${classes.bar}`);
    const cover = (event: Event) => {
      if (bar && event.composedPath().includes(bar)) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.type === 'click') onClose();
    };
    const types = ['mousedown', 'click'];
    for (const type of types) window.addEventListener(type, cover, true);
    const untie = closeByEscape(onClose);
    return () => {
      untie();
      for (const type of types) window.removeEventListener(type, cover, true);
    };
  }, [onClose]);

  return (
    <div ref={ref} className={classes.panel}>
      {children}
    </div>
  );
}

interface FormatBarProps {
  items: readonly MenuItem[];
  tooltips: Placement;
  isVisible?: boolean;
  className?: string;
  style?: CSSProperties;
  ref?: Ref<HTMLDivElement>;
}

/** A row of buttons that format a text. At most one has its panel open. */
export function FormatBar({ items, tooltips, isVisible = true, className = '', style, ref }: FormatBarProps) {
  const [open, setOpen] = useState<string>();
  const close = () => setOpen(undefined);
  if (open && !isVisible) close();

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the press only leaves the caret in the text.
    <div
      ref={ref}
      // The writing of an answer is shown on the AI item, which is found by this name.
      {...{ name: 'SelectedMenuContainer' }}
      className={`${classes.bar} ${isVisible ? '' : classes.hidden} ${className}`}
      style={style}
      data-tooltips={tooltips}
      contentEditable={false}
      onMouseDown={event => event.preventDefault()}
    >
      {items.map(
        ({
          id,
          tooltipText,
          isActive,
          onClick,
          menuActionComponent: panel,
          placement = 'bottom',
          ...item
        }) => (
          <div key={id} className={classes.place}>
            <button
              type="button"
              id={id}
              className={`${classes.item} ${item.className ?? ''}`}
              aria-label={tooltipText}
              aria-pressed={isActive}
              aria-expanded={panel && open === id}
              onMouseEnter={() => open !== id && close()}
              onClick={() => {
                onClick?.();
                setOpen(panel && open !== id ? id : undefined);
              }}
            >
              {item.iconComponent}
            </button>
            {item.beside?.(close)}
            {panel && open === id && (
              <MenuActionContainer placement={placement} onClose={close}>
                {panel(close)}
              </MenuActionContainer>
            )}
          </div>
        ),
      )}
    </div>
  );
}
