/*
 * Shows the message at the head of the queue in the gallery's state. The head becomes current
 * after a short delay and is then removed from the state after its display time, which lets the
 * next one move up. The effect depends on the head alone, so messages that queue up behind it
 * don't restart its time.
 */
import { useEffect, useState } from 'react';
import toasts from '../../../common/ui/toast/toast.module.css';
import { toastIcons } from '../../../common/ui/toast/toastIcons';
import { removeMessage } from '../../gallery/galleryActions';
import { t } from '../../gallery/galleryL10n';
import { type GalleryMessage, useGalleryState } from '../../gallery/galleryState';
import { SpriteIcon } from '../../looks/SpriteIcon';

/** Seconds. */
const displayDuration = 4;
/**
 * Milliseconds, unlike the duration above.
 */
const displayDelay = 200;

function Toast({ level, message, children, undoAction }: GalleryMessage) {
  const isError = level === 'MessageLevel_ERROR';
  return (
    <div className={toasts.toast}>
      <SpriteIcon
        id="TOAST_ICON"
        size={20}
        className={toasts.icon}
        svg={isError ? toastIcons.error : toastIcons.success}
      />
      <span className={toasts.message}>
        {message} {children}
      </span>
      {undoAction && (
        <button type="button" tabIndex={-1} className={toasts.action} onClick={undoAction}>
          {t('Message.messageContent.undoButton')}
        </button>
      )}
    </div>
  );
}

/** The page's messages, one at a time. */
export function ToastQueue() {
  const first = useGalleryState(({ message }) => message.messages.at(0));
  const [currentMessage, setCurrentMessage] = useState<GalleryMessage>();
  useEffect(() => {
    if (!first) return;
    // One variable for both timers, so that the cleanup stops whichever is pending. A message that
    // becomes head at 0 ms appears at 200 ms and goes at 4200 ms.
    let timer = setTimeout(() => {
      setCurrentMessage(first);
      // Only an explicit `false` keeps a message, which then holds back those behind it until
      // something else removes it.
      if (first.autoDismiss !== false) timer = setTimeout(() => removeMessage(first), displayDuration * 1000);
    }, displayDelay);
    return () => clearTimeout(timer);
  }, [first]);
  // During the delay `currentMessage` is still the previous message, so the comparison leaves a
  // gap between two toasts and each is mounted anew.
  return (
    <div className={`${toasts.toastContainer} ${toasts.top}`} role="alert">
      {first && first === currentMessage && (
        <div className={toasts.entering}>
          <Toast {...first} />
        </div>
      )}
    </div>
  );
}
