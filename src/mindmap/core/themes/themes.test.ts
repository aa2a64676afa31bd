/*
 * Checks which theme a stored name leads to, what a change of the host's scheme does to it, and
 * which parts of a picked theme depend on that scheme. Picked themes are built afresh by each
 * call, so they are compared by content.
 */
import { expect, test } from 'vitest';
import { darkTheme, lightTheme, mobileDarkTheme } from './baseThemes';
import { buildPickedThemes } from './pickedThemes';
import { resolveTheme, switchScheme, themeOf } from './themes';

// Under a dark host on Android, `ztv_theme0` opens in the plain dark table; only a stored `dark`
// becomes `mobileDark` on a phone.
test.each([
  ['ztv_theme0', 'dark', 'mac', 'dark', darkTheme],
  ['ztv_theme0', 'dark', 'android', 'dark', darkTheme],
  ['light', 'dark', 'mac', 'dark', darkTheme],
  ['dark', 'light', 'ios', 'mobileDark', mobileDarkTheme],
  ['ztv_theme5', 'light', 'mac', 'ztv_theme5', themeOf('ztv_theme5', 'light')],
  ['ztv_theme5', 'light', 'web', 'light', lightTheme],
  ['a theme of a newer client', 'light', 'mac', 'light', lightTheme],
])('a map stored with %s opens for a %s host on %s as %s', (stored, scheme, platform, name, theme) => {
  expect(resolveTheme(stored, scheme, platform)).toEqual({ name, theme });
});

test('the host turns only maps dark that follow it', () => {
  expect(switchScheme('light', true, 'android')).toEqual({ name: 'dark', theme: mobileDarkTheme });
  expect(switchScheme('dark', false, 'android')).toEqual({ name: 'light', theme: lightTheme });
  // Undefined means that the current theme stays.
  expect(switchScheme('ztv_theme3', true, 'mac')).toBeUndefined();
});

test('a picked theme keeps its canvas, and takes the rest from the scheme at the start', () => {
  const { ztv_theme1, ztv_theme9 } = buildPickedThemes('dark');
  expect(ztv_theme1).toMatchObject({ CONTAINER: { backgroundColor: '#FFFFFF' }, MODAL: darkTheme.MODAL });
  // This theme has a dark canvas, so both bases must give the same fold marks.
  expect(buildPickedThemes('light').ztv_theme9.TOGGLEICON).toEqual(ztv_theme9.TOGGLEICON);
});
