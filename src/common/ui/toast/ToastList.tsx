/*
 * Draws a record of toasts as a list in which each one counts down its own time. The end of that
 * time, a click on the message, the action or the close button all lead to `cleanup` with the
 * toast's id. The list takes nothing out by itself: the owner has to pass a new `toasts` without
 * that entry, and only then does `useLeaving` mark it as leaving, with 300 milliseconds to go.
 */
import { type CSSProperties, useEffect, useMemo, useState } from 'react';
import { PausableTimer } from '../../timing/PausableTimer';
import { commonIcons } from '../icons/commonIcons';
import { Icon } from '../icons/Icon';
import { useLeaving } from '../useLeaving';
import classes from './toast.module.css';
import { toastIcons } from './toastIcons';

export interface ToastEntry {
  id: string;
  type?: string;
  messageText?: string;
  actionText?: string;
  actionCallback?: () => void;
  /** Seconds; 8 when absent or 0. */
  timeout?: number;
  style?: CSSProperties;
}

export interface ToastListProps {
  toasts: { readonly [id: string]: ToastEntry };
  cleanup: (id: string) => void;
  /** Where they come in and stand. */
  edge?: 'top' | 'bottom';
  /** With it, errors, successes and warnings have an icon and a button of this name in place of an action. */
  closeLabel?: string;
  className?: string;
  style?: CSSProperties;
}

const leavingTime = 300;
const idOf = ({ id }: ToastEntry) => id;

function Toast({
  toast,
  cleanup,
  closeLabel,
}: {
  toast: ToastEntry;
  cleanup: (id: string) => void;
  closeLabel?: string;
}) {
  const { id, type = '', messageText, actionText, actionCallback } = toast;
  // A timeout of 3 gives 3000, and 0 gives 8000. The timer and the bar's animation both take this
  // number, so they run equally long.
  const milliseconds = (toast.timeout || 8) * 1000;
  // A new `cleanup` function makes a new timer and starts the countdown again, so callers should
  // pass the same one on each render.
  const timer = useMemo(
    () => new PausableTimer(() => cleanup(id), milliseconds),
    [cleanup, id, milliseconds],
  );
  const [paused, setPaused] = useState(false);
  useEffect(() => {
    timer.start();
    return () => timer.clear();
  }, [timer]);

  // The timer is cleared first, or it would call `cleanup` a second time for the same id.
  const dismiss = () => {
    timer.clear();
    cleanup(id);
  };
  // Asks for an own property, so that a type such as 'toString' doesn't find something inherited
  // by the object. The icon also decides the layout: with it the message is plain text, and
  // `actionText` is ignored.
  const icon = closeLabel && Object.hasOwn(toastIcons, type) ? toastIcons[type] : undefined;
  const hasAction = !icon && Boolean(actionText);
  const names = [
    classes.toast,
    icon && classes[type],
    hasAction && classes.hasaction,
    paused && classes.paused,
  ];
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: resting the pointer only gives more time.
    <div
      className={names.filter(Boolean).join(' ')}
      style={toast.style}
      // It comes while one writes, and takes no focus along when it goes.
      onMouseDown={event => event.preventDefault()}
      onMouseEnter={() => {
        setPaused(true);
        timer.pause();
      }}
      onMouseLeave={() => {
        setPaused(false);
        timer.resume();
      }}
    >
      {icon && <Icon icon={icon} size={20} className={classes.icon} />}
      {icon ? (
        <span className={classes.message}>{messageText}</span>
      ) : (
        <button type="button" className={classes.message} onClick={dismiss}>
          {messageText}
        </button>
      )}
      {hasAction && (
        <button
          type="button"
          className={classes.action}
          onClick={() => {
            // Runs before the toast is dismissed; if it throws, the toast stays and its timer runs
            // on.
            actionCallback?.();
            dismiss();
          }}
        >
          {actionText}
        </button>
      )}
      {icon ? (
        <button
          type="button"
          className={classes.close}
          aria-label={closeLabel}
          onClick={event => {
            // The click ends here and doesn't reach handlers of whatever contains the list.
            event.stopPropagation();
            dismiss();
          }}
        >
          <Icon icon={commonIcons.close} size={16} />
        </button>
      ) : (
        <span className={classes.timeout} style={{ animationDuration: `${milliseconds}ms` }} />
      )}
    </div>
  );
}

/** Short messages that go by themselves. */
export function ToastList({
  toasts,
  cleanup,
  edge = 'bottom',
  closeLabel,
  className = '',
  style,
}: ToastListProps) {
  // Computed again only for another object: an entry added to the same record in place would go
  // unnoticed.
  const entries = useMemo(() => Object.values(toasts), [toasts]);
  const present = useLeaving(entries, idOf, leavingTime);
  return (
    <div className={`${classes.toastContainer} ${classes[edge]} ${className}`} style={style} role="status">
      {present.map(({ item, leaving }) => (
        <div key={item.id} className={leaving ? classes.leaving : classes.entering}>
          <Toast toast={item} cleanup={cleanup} closeLabel={closeLabel} />
        </div>
      ))}
    </div>
  );
}
