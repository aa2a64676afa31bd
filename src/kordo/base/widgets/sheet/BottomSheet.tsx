import { type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { kordoL10n } from '../../l10n/localizer';
import type { MobileSheet } from '../../store/slices/sidebars/mobileContainer';
import './sheets.css';

/** A finger that has moved this far down means to close the sheet. */
const closingDistance = 40;

interface BottomSheetProps
  extends Pick<MobileSheet, 'type' | 'title' | 'leftButtonConfig' | 'rightButtonConfig'> {
  fromModule: string;
  isOpen: boolean;
  /** What stays free above a full sheet. */
  top: number;
  onOpenEnd: () => void;
  onCloseEnd: () => void;
  /** The title was pulled up: there may be more to see. */
  onPullUp?: () => void;
  children: ReactNode;
}

/** Comes up from the lower edge of the screen, and goes when its title is pulled down. */
export function BottomSheet(props: BottomSheetProps) {
  const { type, title, leftButtonConfig, rightButtonConfig, fromModule, isOpen, top, children } = props;
  const [isRaised, setRaised] = useState(false);
  const [pulled, setPulled] = useState<number | null>(null);
  const pullStart = useRef(0);
  const sheet = useRef<HTMLDivElement>(null);

  // Raised only after it was drawn lowered, so that the way up is seen.
  useEffect(() => {
    const frame = requestAnimationFrame(() => requestAnimationFrame(() => setRaised(isOpen)));
    return () => cancelAnimationFrame(frame);
  }, [isOpen]);

  const move = (event: PointerEvent) => {
    const distance = event.clientY - pullStart.current;
    if (pulled !== null && distance < -closingDistance) props.onPullUp?.();
    if (pulled !== null) setPulled(Math.max(distance, 0));
  };
  const release = () => {
    if (pulled !== null && pulled > closingDistance) setRaised(false);
    setPulled(null);
  };
  const height = { half: '60%', full: `calc(100% - ${top}px)`, auto: 'auto' }[type];
  const lowered = isRaised ? (pulled ? `${pulled / 3}%` : '0') : '100%';
  return (
    <>
      {/* biome-ignore lint/a11y: the sheet's own buttons close it, too. */}
      <div
        className={isRaised ? 'sheet-mask shown' : 'sheet-mask'}
        onClick={event => fromModule === 'callout' && rightButtonConfig?.handler(event)}
      />
      <div
        ref={sheet}
        className="bottom-sheet"
        role="dialog"
        aria-modal="true"
        aria-label={title}
        style={{ height, translate: `0 ${lowered}`, transition: pulled === null ? undefined : 'none' }}
        onTransitionEnd={({ target }) => {
          if (target !== sheet.current || pulled !== null) return;
          if (isRaised) props.onOpenEnd();
          else props.onCloseEnd();
        }}
      >
        <header>
          {leftButtonConfig ? (
            <button type="button" onClick={leftButtonConfig.handler}>
              {leftButtonConfig.text}
            </button>
          ) : (
            <span />
          )}
          <div
            className="sheet-title"
            onPointerDown={event => {
              event.currentTarget.setPointerCapture(event.pointerId);
              pullStart.current = event.clientY;
              setPulled(0);
            }}
            onPointerMove={move}
            onPointerUp={release}
            onPointerCancel={release}
          >
            {title}
          </div>
          {rightButtonConfig ? (
            <button
              type="button"
              aria-label={rightButtonConfig.text || kordoL10n.t('Cancel')}
              onClick={rightButtonConfig.handler}
            >
              {rightButtonConfig.text || <Icon icon={commonIcons.close} />}
            </button>
          ) : (
            <span />
          )}
        </header>
        <div className="sheet-body">{children}</div>
      </div>
    </>
  );
}
