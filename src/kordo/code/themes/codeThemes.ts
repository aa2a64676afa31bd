export interface CodeTheme {
  /** The theme's id in `meta.theme`. */
  name: string;
  /** The text key of its label. */
  label: string;
  /** The colour themes of the code editor. */
  light: string;
  dark: string;
}

export const codeThemes: readonly CodeTheme[] = [
  { name: 'default', label: 'Code Theme Default', light: 'default', dark: 'barf' },
  { name: 'morvelinlight', label: 'Code Theme Light', light: 'noctisLilac', dark: 'coolGlow' },
  { name: 'bespin', label: 'Code Theme Bespin', light: 'bespin', dark: 'bespin' },
  { name: 'paraiso', label: 'Code Theme Paraiso', light: 'paraisoLight', dark: 'paraisoDark' },
];

/** Letter case doesn't matter; a theme that isn't known shows as the first. */
export function codeThemeOf(id: unknown): CodeTheme {
  const name = String(id ?? '').toLowerCase();
  return codeThemes.find(theme => theme.name === name) ?? codeThemes[0];
}

/** Names the colour theme on the element, for its style sheet, in place of the one before. */
export function markTheme({ classList }: Element, id: unknown, isDark: boolean): string {
  const name = codeThemeOf(id)[isDark ? 'dark' : 'light'];
  for (const { light, dark } of codeThemes) classList.remove(light, dark);
  classList.add(name);
  return name;
}
