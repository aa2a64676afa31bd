/*
 * Lists the fonts that the toolbar offers, names the one at the caret and tells which choice it
 * matches. Names are compared in their stored form without quotes, so both the label and the ticks
 * in the font submenu rest on isChosen.
 */
import { editorConfig, fallbackFontName } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { platformFontNames } from '../../base/config/platformFontNames';
import { kordoL10n } from '../../base/l10n/localizer';
import type { HostFont } from '../../base/store/actions';
import { editorStore } from '../../base/store/editorStore';

export interface FontChoice {
  name: string;
  value: string;
  /** The family that the choice is drawn in. */
  family: string;
}

/**
 * The choice '"Courier New", sans-serif' becomes 'Courier New, sans-serif', which can then equal a
 * name written without quotes.
 */
const unquoted = (font: string) => font.replace(/["']/g, '');

/** The host's default font; a host that names none leaves it to the system. */
function appFontName(): string {
  const { fontDisplayName } = editorConfig.getConfig().defaults;
  return fontDisplayName === fallbackFontName ? kordoL10n.t('System Font') : fontDisplayName;
}

function appFontFamily(): string {
  const { fontname } = editorConfig.getConfig().defaults;
  return fontname === fallbackFontName ? 'system-ui' : fontname;
}

/** The fonts that every device has. */
export function defaultFonts(): FontChoice[] {
  const system = {
    name: appFontName(),
    value: 'app',
    family: appFontFamily(),
  };
  const fonts = [
    ['sans-serif', 'sans-serif'],
    ['Courier New', '"Courier New", sans-serif'],
    ['Serif', 'Serif, sans-serif'],
    ['默认字体', 'system-ui'],
  ].map(([name, value]) => ({ name, value, family: value }));
  // The entry with the value 'app' is offered on a Mac only, which is why fontDisplayName answers
  // 'app' before it searches this list.
  return platform.getIsMac() ? [system, ...fonts] : fonts;
}

/**
 * The name may be a whole family list, so it is enough that it contains the font's id.
 */
const recentFont = (name: string): HostFont | undefined =>
  editorStore.getState().client.fonts.recentlyUsed.find(({ fontGuid }) => name.includes(fontGuid));

/** What the toolbar writes for the font at the caret. */
export function fontDisplayName(name: string): string {
  const bare = platformFontNames.toStoredFontName(unquoted(name), platform.getClient());
  if (bare === 'app') return appFontName();
  if (bare === 'default') return kordoL10n.t('Default');
  const choice = defaultFonts().find(font => isChosen(font, name));
  // A font that is neither offered nor recently used shows its first family: 'Foo, serif' gives
  // 'Foo'.
  return choice?.name ?? recentFont(bare)?.fontTitle ?? bare.split(',')[0];
}

export function isChosen({ name, value }: FontChoice, current: string): boolean {
  const bare = platformFontNames.toStoredFontName(unquoted(current), platform.getClient());
  if (bare === 'default') return value === 'system-ui';
  if (bare === '-apple-system') {
    const isDefault = editorConfig.getConfig().defaults.fontname === '-apple-system';
    return value === (isDefault ? 'app' : 'system-ui');
  }
  // Such a list must match as a whole. 'Courier New, sans-serif' also contains 'sans-serif', and a
  // search for parts would tick both choices.
  if (bare.includes('sans-serif')) return unquoted(value) === bare;
  return bare.includes(value) || bare.includes(name);
}
