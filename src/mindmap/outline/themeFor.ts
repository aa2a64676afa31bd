import { isMobile } from '../base/platform';

/** Phones have a darker dark. */
export function themeFor(platform: string | undefined, isDark: boolean): string {
  if (!isDark) return 'light';
  return isMobile(platform) ? 'mobileDark' : 'dark';
}

/** A theme of the mind map that the outline has no colours for is shown light. */
export const isDarkTheme = (theme: string): boolean => theme === 'dark' || theme === 'mobileDark';
