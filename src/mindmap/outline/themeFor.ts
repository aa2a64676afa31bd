import { isMobile } from '../base/platform';

/** Phones have a darker dark. */
export function themeFor(platform: string | undefined, isDark: boolean): string {
  if (!isDark) return 'light';
  return isMobile(platform) ? 'mobileDark' : 'dark';
}
