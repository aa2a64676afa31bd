import { isMobile } from '../../base/platform';
import { darkTheme, lightTheme, mobileDarkTheme } from './baseThemes';
import { buildPickedThemes } from './pickedThemes';
import type { TreeTheme } from './TreeTheme';

/** What a note stores for each theme; the first follows the host's colour scheme. */
export const TREE_THEMES = Object.fromEntries(
  Array.from({ length: 12 }, (_, i) => [`ZTV_THEME${i}`, `ztv_theme${i}`]),
) as Record<string, string>;

/** The tables that are whole by themselves; a picked theme lies over one of them. */
const THEMESMAP: { readonly [name: string]: TreeTheme } = {
  dark: darkTheme,
  light: lightTheme,
  mobileDark: mobileDarkTheme,
};

export function themeOf(name: string, scheme: string): TreeTheme | undefined {
  if (Object.hasOwn(THEMESMAP, name)) return THEMESMAP[name];
  const picked = buildPickedThemes(scheme);
  return Object.hasOwn(picked, name) ? picked[name] : undefined;
}

export interface NamedTheme {
  name: string;
  theme: TreeTheme;
}

const defaultNames = [TREE_THEMES.ZTV_THEME0, 'light', 'default'];

/** Whether the map follows the host when it turns dark or light. */
const followsHost = (name: string): boolean => name === 'dark' || defaultNames.includes(name);

const schemeTheme = (scheme: string): NamedTheme =>
  scheme === 'dark' ? { name: 'dark', theme: darkTheme } : { name: 'light', theme: lightTheme };

/** The theme that a map is opened in. A stored name that this client doesn't know follows the host. */
export function resolveTheme(stored: string, scheme: string, platform: string): NamedTheme {
  if (platform === 'web' || defaultNames.includes(stored)) return schemeTheme(scheme);
  const name = isMobile(platform) && stored === 'dark' ? 'mobileDark' : stored;
  const theme = themeOf(name, scheme);
  return theme ? { name, theme } : schemeTheme(scheme);
}

/** What the host's dark mode makes of the current theme; nothing for a picked one. */
export function switchScheme(current: string, dark: boolean, platform: string): NamedTheme | undefined {
  if (!followsHost(current)) return;
  if (dark && isMobile(platform)) return { name: 'dark', theme: mobileDarkTheme };
  return schemeTheme(dark ? 'dark' : 'light');
}

/** What a note stores for a theme that is shown under `name`. The id of a newer client's theme is kept for it. */
export function nameToStore(id: string, name: string): string {
  if (!followsHost(id) && followsHost(name)) return id;
  return name === 'dark' ? TREE_THEMES.ZTV_THEME0 : name;
}
