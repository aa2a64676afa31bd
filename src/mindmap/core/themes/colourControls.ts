/*
 * Hands the colours of toolbar, modal and switch to the page as custom properties on the root
 * element, and marks that element with a class. `uncolourControls` takes both back. A document has
 * one root element, so all maps in it share one set and the last call wins.
 */
import type { TreeLayout } from '../TreeLayout';
import { darkTheme, lightTheme, mobileDarkTheme } from './baseThemes';
import type { TreeTheme } from './TreeTheme';

const className = 'mindmap--shown';

const variablesOf = ({ TOOLBAR, MODAL, SWITCH_BUTTON }: TreeTheme) => ({
  '--map-toolbar-ground': TOOLBAR.container.backgroundColor,
  '--map-toolbar-text': TOOLBAR.container.fontColor,
  '--map-toolbar-icon': TOOLBAR.icon.activeColor,
  '--map-modal-ground': MODAL.backgroundColor,
  '--map-modal-text': MODAL.fontColor,
  '--map-modal-border': MODAL.borderColor,
  '--map-modal-button': MODAL.BUTTON.color,
  '--map-switch-ground': SWITCH_BUTTON.backgroundColor,
  '--map-switch-border': SWITCH_BUTTON.borderColor,
});

/** Bars and cards follow the host's scheme, whatever theme the tree has. */
export function colourControls({ configs, onPhone }: TreeLayout): void {
  const dark = onPhone ? mobileDarkTheme : darkTheme;
  const { classList, style } = document.documentElement;
  classList.add(className);
  // Any scheme but `dark` gets the light table, on phones too.
  for (const [name, colour] of Object.entries(variablesOf(configs.theme === 'dark' ? dark : lightTheme)))
    style.setProperty(name, colour);
}

export function uncolourControls(): void {
  const { classList, style } = document.documentElement;
  classList.remove(className);
  // Only the names count here, and they are the same for every table.
  for (const name of Object.keys(variablesOf(lightTheme))) style.removeProperty(name);
}
