type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** How far a hand moves that means to press. */
export const stillReach = 5;

/** Whether the pointer is where it was pressed, as far as a hand can keep it there. */
export const isStill = (press: Point, now: Point): boolean =>
  Math.hypot(now.clientX - press.clientX, now.clientY - press.clientY) < stillReach;
