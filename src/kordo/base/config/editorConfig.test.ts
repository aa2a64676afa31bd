/*
 * Checks what a host's payload becomes, then the platform flags and the font names. The
 * configuration and the platform are single objects of their modules, so what one test sets is
 * still there in the next; each test therefore sets what it reads.
 */
import { expect, test } from 'vitest';
import { editorConfig } from './editorConfig';
import type { InitConfig } from './initConfig';
import { platform } from './platform';
import { platformFontNames } from './platformFontNames';

/**
 * The sections are replaced, not merged: an `rte` in the option stands in for the empty one whole.
 */
function configOf(option: Partial<InitConfig>) {
  editorConfig.init({ rte: {}, env: {}, user: {}, ...option });
  return editorConfig.getConfig();
}

test('fills in the defaults that notes and hosts rely on', () => {
  // Empty strings count as not said here, so they get the default as a missing value would.
  expect(configOf({ rte: { locale: '', fontPalette: '' } })).toMatchObject({
    client: 'web',
    locale: 'zh_CN',
    fontPalette: 'system',
    topMenuEnabled: true,
    activeAfterSetup: true,
    artificialIntelligence: { writingInterval: 20, aiPPTEnabled: true, notice: '' },
    defaults: { fontname: '默认字体', forecolor: 'rgb(61, 69, 77)' },
  });
});

test('keeps what the host said, also when it is false or 0', () => {
  // Android isn't among the clients with a top menu, and a `businessID` alone makes `isSabrotel`
  // true.
  expect(
    configOf({
      rte: { active: false, showNoteHeader: false, aiConfig: { writingInterval: 0, aiPPTEnabled: false } },
      env: { client: 'android', defaultNoteFont: '.AppleSystemUIFont' },
      user: { businessID: '7' },
      platform: { optionsPopup: '1', datePicker: '1' },
    }),
  ).toMatchObject({
    activeAfterSetup: false,
    showNoteHeader: false,
    topMenuEnabled: false,
    artificialIntelligence: { writingInterval: 0, aiPPTEnabled: false },
    defaults: { fontname: '-apple-system', fontDisplayName: '.AppleSystemUIFont' },
    env: { isSabrotel: true },
    platform: { optionsPopup: '1' },
  });
  // `toMatchObject` passes over members that it isn't told of, so the absence needs a check of its
  // own.
  expect(editorConfig.getConfig().platform).not.toHaveProperty('datePicker');
});

test('refuses dark mode in the wrong section and keeps the configuration before it', () => {
  const before = configOf({});
  expect(() => configOf({ rte: { darkmode: true } })).toThrow(
    'darkmode放到opt根节点中，而不放在rte.darkmode中。',
  );
  expect(editorConfig.getConfig()).toBe(before);
});

test('an applet is mobile, but no mobile client', () => {
  platform.init('applet');
  expect([platform.getIsMobile(), platform.getIsMobileClient(), platform.getIsDesktop()]).toEqual([
    true,
    false,
    false,
  ]);
});

test('the system font has its own name on the Mac', () => {
  expect(platformFontNames.toDisplayFontName('sans-serif', 'win')).toBe('sans-serif');
  // With no client given, the class on the body decides.
  document.body.classList.add('mac');
  expect(platformFontNames.toDisplayFontName('sans-serif')).toBe('-apple-system, sans-serif');
  expect(platformFontNames.toStoredFontName('-apple-system, sans-serif')).toBe('sans-serif');
  document.body.classList.remove('mac');
});
