import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { FloatingPanel } from '../../../../common/ui/popover/FloatingPanel';
import { noteLives } from '../../../base/editor/noteLives';
import { rectInWindow } from '../../../base/geometry/domGeometry';
import { useReturnFocus } from '../../../base/writer/useReturnFocus';
import { join } from '../../shared/controls/tableClasses';
import { PositionListener } from './PositionListener';
import classes from './popups.module.css';

/** A popup stands beside the element that opened it, or else at a point of the window. */
export interface PopupPlace {
  $triggerDom?: Element;
  xPosition?: number;
  yPosition?: number;
}

interface Props extends PopupPlace {
  label: string;
  isLeaving?: boolean;
  /** Escape was pressed. */
  onDismiss: () => void;
  /** The element has scrolled away. */
  onScroll?: () => void;
  /** Something outside was pressed. */
  onLeave?: (press?: MouseEvent) => void;
  /** Puts what is chosen and typed so far into the note. */
  onWrite?: () => void;
  children: ReactNode;
}

/** Who turns to something else, or scrolls on, takes what is typed in the popup's form, which says in `onFinish` how. */
export function useTakenForm(close: () => void) {
  const take = useRef(() => {});
  const leave = () => {
    take.current();
    close();
  };
  return {
    onFinish(finish: () => void) {
      take.current = finish;
    },
    leavings: { onDismiss: close, onLeave: leave, onScroll: leave },
  };
}

export function PositionedPopup(props: Props) {
  const {
    $triggerDom,
    xPosition = 0,
    yPosition = 0,
    label,
    onDismiss,
    onScroll = onDismiss,
    onLeave = onDismiss,
    children,
  } = props;
  useReturnFocus();
  const scrollAway = useEffectEvent(onScroll);
  useEffect(() => {
    const listener = new PositionListener($triggerDom);
    listener.add(() => scrollAway());
    return () => listener.removeAll();
  }, [$triggerDom]);
  const anchor = () =>
    $triggerDom?.isConnected ? rectInWindow($triggerDom) : new DOMRect(xPosition, yPosition);
  return (
    <FloatingPanel
      label={label}
      anchor={anchor}
      context={$triggerDom}
      className={join(classes.panel, props.isLeaving && classes.leaving)}
      onClose={onLeave}
      onEscape={onDismiss}
      note={{ lives: noteLives, write: props.onWrite }}
    >
      <div className="positioncontent" data-picker="">
        {children}
      </div>
    </FloatingPanel>
  );
}
