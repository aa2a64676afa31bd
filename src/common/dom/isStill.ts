type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** How far a hand moves that means to press. */
export const stillReach = 5;

/** Whether the pointer is where it was pressed, as far as a hand can keep it there. */
export const isStill = (press: Point, now: Point): boolean =>
  Math.hypot(now.clientX - press.clientX, now.clientY - press.clientY) < stillReach;

/** Whether a click only ends what selects text: a drag over it, or the second press on a word. Keys click without a press. */
export const endsSelecting = (press: Point | undefined, click: MouseEvent): boolean =>
  click.detail > 1 || (click.detail === 1 && !!press && !isStill(press, click));
