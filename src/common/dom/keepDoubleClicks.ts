/** What a press may take away, or put something else in the place of, and what it may stand in. */
const pressable = 'button, [role=menu], [role=listbox], [role=dialog], [role=toolbar]';

/**
 * A double click belongs to what it meets first. That may close a menu, open a panel or make room for the next card: the
 * second press would choose there unseen, close what has just opened, or select a word for the next letter to replace.
 */
export function keepDoubleClicks(): void {
  let pressed: Element | null = null;
  const keep = (event: MouseEvent) => {
    const met = event.target instanceof Element ? event.target.closest(pressable) : null;
    if (event.detail > 1) {
      if (!pressed || met === pressed) return;
      event.preventDefault();
      event.stopPropagation();
    } else if (event.type === 'mousedown') pressed = met;
  };
  // On a Mac the press that brings the window to the front isn't told: the first to come is the second of a double click.
  window.addEventListener('blur', () => {
    pressed = null;
  });
  for (const type of ['mousedown', 'click', 'dblclick'] as const) window.addEventListener(type, keep, true);
}
