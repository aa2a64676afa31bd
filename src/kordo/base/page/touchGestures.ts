export interface Gesture {
  target: EventTarget | null;
  /** The event that completed the gesture. */
  srcEvent: PointerEvent;
  center: { x: number; y: number };
}

export interface GestureHandlers {
  /** One tap that no second one follows. */
  tap(gesture: Gesture): void;
  doubleTap(gesture: Gesture): void;
  press(gesture: Gesture): void;
}

/** How long a tap may last and a press must, and how far apart the taps of a double tap may be. */
const pressTime = 250;
const doubleTapTime = 300;
const tapReach = 10;
const doubleTapReach = 20;

const distance = (a: PointerEvent, b: PointerEvent) =>
  Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY);

/** Tells taps, double taps and presses apart. Returns how to stop. */
export function recogniseGestures(element: HTMLElement, handlers: GestureHandlers): () => void {
  let down: PointerEvent | undefined;
  let firstTap: PointerEvent | undefined;
  let pressTimer: ReturnType<typeof setTimeout> | undefined;
  let tapTimer: ReturnType<typeof setTimeout> | undefined;

  const gesture = (srcEvent: PointerEvent, target: EventTarget | null): Gesture => ({
    target,
    srcEvent,
    center: { x: srcEvent.clientX, y: srcEvent.clientY },
  });
  const giveUp = () => {
    clearTimeout(pressTimer);
    down = undefined;
  };
  const forgetTap = () => {
    clearTimeout(tapTimer);
    firstTap = undefined;
  };
  const forgetAll = () => {
    giveUp();
    forgetTap();
  };

  const listeners = {
    pointerdown(event: PointerEvent) {
      giveUp();
      // A second finger scrolls or zooms.
      if (!event.isPrimary || event.button > 0) return;
      down = event;
      const { target } = event;
      pressTimer = setTimeout(() => {
        giveUp();
        handlers.press(gesture(event, target));
      }, pressTime);
    },
    pointermove(event: PointerEvent) {
      if (down && distance(down, event) > tapReach) giveUp();
    },
    pointercancel: giveUp,
    pointerup(event: PointerEvent) {
      const start = down;
      giveUp();
      if (!start || distance(start, event) > tapReach) return;
      const done = gesture(event, event.target);
      const isSecond = firstTap && distance(firstTap, event) <= doubleTapReach;
      forgetTap();
      if (isSecond) {
        handlers.doubleTap(done);
        return;
      }
      firstTap = event;
      tapTimer = setTimeout(() => {
        firstTap = undefined;
        handlers.tap(done);
      }, doubleTapTime);
    },
    // Who writes by now is done with what was tapped, and a hand that lies there meanwhile means nothing. Selected late, it
    // would part the words.
    keydown: forgetAll,
    beforeinput: forgetAll,
  };
  const entries = Object.entries(listeners) as [string, EventListener][];
  for (const [type, listener] of entries) element.addEventListener(type, listener, { passive: true });
  return () => {
    forgetAll();
    for (const [type, listener] of entries) element.removeEventListener(type, listener);
  };
}
