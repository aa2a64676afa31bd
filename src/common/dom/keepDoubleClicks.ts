/** What may close when something in it is pressed. */
const layers = '[role=menu], [role=listbox], [role=dialog], [role=toolbar], [role=group]';

/**
 * A double click on a menu's entry closes the menu by its first press. The second would meet what stands below, press a
 * button of the toolbar, or select a word for the next letter to replace: it belongs to the entry as well.
 */
export function keepDoubleClicks(): void {
  let pressed: Element | null = null;
  const keep = (event: MouseEvent) => {
    const layer = event.target instanceof Element ? event.target.closest(layers) : null;
    if (event.detail > 1) {
      if (!pressed || layer === pressed) return;
      event.preventDefault();
      event.stopPropagation();
    } else if (event.type === 'mousedown') pressed = layer;
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const) window.addEventListener(type, keep, true);
}
