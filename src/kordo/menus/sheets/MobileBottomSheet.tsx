import {
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import { preventFlings } from '../../base/page/preventFlings';
import type { MobileSheet } from '../../base/store/slices/sidebars/mobileContainer';
import './sheets.css';

/** A finger that has moved this far down means to close the sheet. */
const closingDistance = 40;

/** How long the way up or down takes, in milliseconds. */
const travelTime = 300;

interface MobileBottomSheetProps
  extends Pick<
    MobileSheet,
    'type' | 'title' | 'state' | 'fromModule' | 'leftButtonConfig' | 'rightButtonConfig'
  > {
  /** What stays free above a full sheet. */
  top: number;
  /** Its content is still on its way: it stays down, as it would jump when that comes. */
  isWaiting: boolean;
  onPullDown: () => void;
  onOpenEnd: () => void;
  onCloseEnd: () => void;
  children: ReactNode;
}

/** Comes up from the lower edge of the screen, and goes when its title is pulled down. */
export function MobileBottomSheet(props: MobileBottomSheetProps) {
  const { type, title, leftButtonConfig, rightButtonConfig, fromModule, state, top, isWaiting, children } =
    props;
  const [isRaised, setRaised] = useState(false);
  const [sheetOpened, setOpened] = useState(false);
  const [pulled, setPulled] = useState<number | null>(null);
  const pullStart = useRef(0);
  // The tap that opened the sheet ends in a click, which lands on the mask without having begun there.
  const isMaskPressed = useRef(false);
  const sheet = useRef<HTMLDivElement>(null);
  const goal = state === 'off' ? 'down' : isWaiting ? null : 'up';

  useLayoutEffect(() => {
    // Laid out where it stands, so that the way from there is seen.
    sheet.current?.getBoundingClientRect();
    setRaised(goal === 'up');
  }, [goal]);

  // By the clock: a transition that never began, or runs in a hidden page, tells of no end.
  const rest = useEffectEvent((isUp: boolean) => {
    setOpened(isUp);
    if (!isUp) props.onCloseEnd();
    else if (!sheetOpened) props.onOpenEnd();
  });
  useEffect(() => {
    if (!goal) return;
    const timer = setTimeout(() => rest(goal === 'up'), travelTime);
    return () => clearTimeout(timer);
  }, [goal]);

  const distanceOf = ({ clientY }: PointerEvent) => Math.max(clientY - pullStart.current, 0);
  const move = (event: PointerEvent) => pulled !== null && setPulled(distanceOf(event));
  const release = (event: PointerEvent) => {
    if (pulled !== null && distanceOf(event) > closingDistance) props.onPullDown();
    setPulled(null);
  };
  const raisePercent = isRaised ? 100 - (pulled ?? 0) / 3 : 0;
  return (
    <>
      {/* biome-ignore lint/a11y: the sheet's own buttons close it, too. */}
      <div
        className={sheetOpened && isRaised ? 'sheet-mask shown' : 'sheet-mask'}
        onPointerDown={() => {
          isMaskPressed.current = true;
        }}
        onClick={() => {
          if (isMaskPressed.current && fromModule === 'callout' && isRaised) rightButtonConfig?.handler();
        }}
      />
      <div
        ref={sheet}
        className={`bottom-sheet ${type} ${isRaised ? 'raised' : ''}`}
        role="dialog"
        data-picker=""
        aria-modal="true"
        aria-label={title}
        style={{
          height: { half: '60%', full: `calc(100% - ${top}px)`, auto: 'auto' }[type],
          transform: `translateY(${100 - raisePercent}%)`,
          transitionDuration: `${pulled === null ? travelTime : 0}ms`,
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
            ref={preventFlings}
            className="sheet-title"
            onPointerDown={event => {
              event.currentTarget.setPointerCapture(event.pointerId);
              pullStart.current = event.clientY;
              setPulled(0);
            }}
            onPointerMove={move}
            onPointerUp={release}
            onPointerCancel={() => setPulled(null)}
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
