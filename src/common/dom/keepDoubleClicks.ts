/** What may close when something in it is pressed. */
const layers = '[role=menu], [role=listbox], [role=dialog], [role=toolbar], [role=group]';

/**
 * A double click on a menu's entry closes the menu by its first press. The second would meet what stands below, and
 * select a word there, for the next letter to replace: it belongs to the entry as well.
 */
export function keepDoubleClicks(): void {
  let beganAbove = false;
  const keep = (event: MouseEvent) => {
    const isAbove = event.target instanceof Element && !!event.target.closest(layers);
    if (event.detail > 1) {
      if (!beganAbove || isAbove) return;
      event.preventDefault();
      event.stopPropagation();
    } else if (event.type === 'mousedown') beganAbove = isAbove;
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const) window.addEventListener(type, keep, true);
}
