/*
 * Builds notices in a shared layer under the body. Each Toast method fills in its kind and usual
 * duration and hands on to show, which returns the function that closes the notice. That function
 * also serves the timer.
 */
import classes from './toast.module.css';

export type ToastKind = 'info' | 'success' | 'error' | 'loading';

const transitionTime = 300;
let layer: HTMLElement | undefined;

function show(kind: ToastKind, content: string, duration: number, onClose?: () => void): () => void {
  // A layer that was taken out of the page is replaced by a new one.
  if (!layer?.isConnected) {
    layer = document.createElement('div');
    layer.setAttribute('role', 'status');
    document.body.append(layer);
  }
  const notice = document.createElement('div');
  notice.className = classes.layer;
  const pill = document.createElement('div');
  pill.className = classes.notice;
  if (kind !== 'info') {
    const icon = document.createElement('span');
    icon.className = `${classes.icon} ${classes[kind]}`;
    pill.append(icon);
  }
  pill.append(content);
  notice.append(pill);
  layer.append(notice);

  let isShown = true;
  const close = () => {
    // Timer and caller may both close: the second call does nothing, so onClose runs once at most.
    if (!isShown) return;
    isShown = false;
    notice.classList.add(classes.leaving);
    setTimeout(() => {
      notice.remove();
      onClose?.();
    }, transitionTime);
  };
  if (duration > 0) setTimeout(close, duration);
  return close;
}

const kind =
  (name: ToastKind, usual: number) =>
  (content: string, duration = usual, onClose?: () => void) =>
    show(name, content, duration, onClose);

/** Short messages in the middle of the window. Each call answers with how to close its message. */
export const Toast = {
  info: kind('info', 2000),
  success: kind('success', 2000),
  error: kind('error', 2000),
  /** Stays until it is closed. */
  loading: kind('loading', 0),
};
