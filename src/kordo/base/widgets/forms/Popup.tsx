import { type ReactNode, useEffect, useState } from 'react';
import { useLeaving } from '../../../../common/ui/useLeaving';
import './popup.css';

export interface PopupProps {
  /** Shown from the start. */
  popup?: boolean;
  /** Page pixels. */
  xPosition?: number;
  yPosition?: number;
  children?: ReactNode;
}

const shownOnly = ['popup'];
const none: string[] = [];
const itself = (key: string) => key;

/** A small panel at a point of the page; a click anywhere else hides it. */
export function Popup({ popup = false, xPosition = 0, yPosition = 0, children }: PopupProps) {
  const [isShown, setShown] = useState(popup);
  const [place, setPlace] = useState({ left: xPosition, top: yPosition });
  const [present] = useLeaving(isShown ? shownOnly : none, itself, 200);

  useEffect(() => {
    setPlace(before => ({ left: xPosition || before.left, top: yPosition || before.top }));
  }, [xPosition, yPosition]);
  useEffect(() => {
    if (!isShown) return;
    const hide = () => setShown(false);
    document.addEventListener('click', hide);
    return () => document.removeEventListener('click', hide);
  }, [isShown]);

  if (!present) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a click inside only keeps it open.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same.
    <div
      className={`popup container ${present.leaving ? 'popup_exit popup_exit_active' : 'popup_enter popup_enter_active'}`}
      style={place}
      onClick={event => {
        event.stopPropagation();
        event.nativeEvent.stopPropagation();
      }}
    >
      {children}
    </div>
  );
}
