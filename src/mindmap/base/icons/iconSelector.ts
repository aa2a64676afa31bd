/*
 * Lays out the icon groups as sections of buttons, each with its key in data-id, and reports a
 * pick through a single click listener on the panel.
 */
import { element } from '../ui/element';
import { iconGroups } from './nodeIcons';

/** All icons that a node may carry, by group. Hears a click with the icon's key. */
export function createIconSelector(onPick: (icon: string) => void): HTMLElement {
  const panel = element(
    'div',
    { class: 'mindmap__icons' },
    ...iconGroups.map(({ title, icons }) =>
      element(
        'section',
        {},
        element('h4', {}, title),
        ...Object.entries(icons).map(([key, address]) =>
          element(
            'button',
            { type: 'button', 'data-id': key, 'aria-label': key },
            element('img', {
              src: address,
              alt: '',
              width: 24,
              height: 24,
              loading: 'lazy',
              draggable: 'false',
            }),
          ),
        ),
      ),
    ),
  );
  panel.addEventListener('click', event => {
    // A click inside the panel, even between icons, doesn't reach handlers further out.
    event.stopPropagation();
    // The target may be the img, which has no key, so the search climbs to its button.
    const icon = (event.target as Element).closest<HTMLElement>('[data-id]')?.dataset.id;
    if (icon) onPick(icon);
  });
  return panel;
}
