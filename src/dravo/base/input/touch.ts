import { closest } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';

/** A finger that stays within these pixels doesn't move. */
const slack = 5;
const longTouch = 600;

interface Point {
  x: number;
  y: number;
}

let fingers = 0;

/** From the first finger on the note to the end of the touch. */
export const touching = (): boolean => fingers > 0;

const isNear = (a: Point, b: Point) => Math.abs(a.x - b.x) < slack && Math.abs(a.y - b.y) < slack;

const pointOf = ({ changedTouches: [touch] }: TouchEvent): Point => ({ x: touch.clientX, y: touch.clientY });

/** An event that keeps the browser from doing its own when nobody else may. */
function send(type: string, { x, y }: Point, cause: TouchEvent): void {
  const event = new MouseEvent(type, { bubbles: true, cancelable: true, clientX: x, clientY: y });
  if (cause.target?.dispatchEvent(event) === false && cause.cancelable) cause.preventDefault();
}

/** Tells taps from long touches, scrolls and gestures of several fingers. */
export function init(editor: Editor): void {
  const { field } = editor;
  fingers = 0;
  let start: Point | null = null;
  let last: Point | null = null;
  let isLong = false;
  let hasScrolled = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const reset = () => {
    clearTimeout(timer);
    start = null;
    fingers = 0;
    isLong = false;
    setTimeout(() => {
      hasScrolled = false;
    }, 150);
  };
  editor.listen(field, 'touchstart', (event: TouchEvent) => {
    hasScrolled = false;
    start = pointOf(event);
    last = start;
    fingers = Math.max(fingers, event.touches.length || 1);
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (editor.life.isOver || !start || !last || !isNear(start, last) || fingers > 1 || hasScrolled) return;
      isLong = true;
      send('longtouch', start, event);
    }, longTouch);
  });
  editor.listen(field, 'touchmove', (event: TouchEvent) => {
    last = pointOf(event);
  });
  editor.listen(field, 'touchend', (event: TouchEvent) => {
    const end = pointOf(event);
    const isTap = start && isNear(start, end) && !isLong && !hasScrolled && fingers === 1;
    // The click that the browser would send comes late, and not at all beside text.
    const isOnFile = closest(event.target as Node, '.vq-media') !== null;
    if (isTap && isOnFile && editor.inEditMode()) send('click', end, event);
    // A long touch has said what it means: a click after it would say it again.
    if (isOnFile && event.cancelable && ((isTap && editor.inEditMode()) || isLong)) event.preventDefault();
    reset();
  });
  editor.listen(field, 'touchcancel', reset);
  editor.listen(
    window,
    'scroll',
    () => {
      hasScrolled = true;
    },
    true,
  );
  editor.listen(document, 'selectstart', (event: Event) => {
    if (touching() && closest(event.target as Node, '.vq-media')) event.preventDefault();
  });
}
