/*
 * Checks that colours are read from text, turned over for a background and paired between themes,
 * and that the theme reaches the page's CSS variables.
 */
import { describe, expect, it } from 'vitest';
import { setDefaultFont } from '../store/actions';
import { dispatchToStore } from '../store/editorStore';
import {
  adaptColorToBackground,
  colorToHex,
  colorToRgbString,
  textColorCounterpart,
} from './colourConversion';
import { textColorPalette } from './colourPalettes';
import { applyThemeVariables } from './themeVariables';

describe('colours', () => {
  it.each([
    ['rgb(51, 119, 221)', '#3377DD', 'rgb(51, 119, 221)'],
    ['red', '#FF0000', 'rgb(255, 0, 0)'],
    ['rgba(0, 0, 0, 0.5)', '#000000', 'rgba(0, 0, 0, 0.5)'],
    ['hsl(120 100% 50%)', '#00FF00', 'rgb(0, 255, 0)'],
    ['no colour', '', ''],
    ['inherit', '', ''],
  ])('reads %s', (text, hex, rgb) => {
    expect(colorToHex(text)).toBe(hex);
    expect(colorToRgbString(text)).toBe(rgb);
  });

  it('turns text over to be read on its background', () => {
    expect(adaptColorToBackground('black', '#000')).toBe('#FFFFFF');
    expect(adaptColorToBackground('white', '#1F1F1F')).toBe('#1F1F1F');
    // The lightness of #0000AA is 33.3 and that of the background 12.2, so the result has 0.667 *
    // 87.8 + 12.2 = 70.7, with hue and saturation kept.
    expect(adaptColorToBackground('#0000AA', '#1F1F1F')).toBe('#6A6AFF');
  });

  it('finds the other theme of every palette colour, and back', () => {
    for (const [i, light] of textColorPalette.light.entries()) {
      // The counterpart is looked up by comparing strings, so each palette entry must already be
      // written as colorToHex writes it.
      expect(colorToHex(light)).toBe(light);
      expect(textColorCounterpart(light, 'light')).toBe(textColorPalette.dark[i]);
      expect(textColorCounterpart(textColorPalette.dark[i], 'dark')).toBe(light);
    }
    // A colour outside the palette has index -1, which reads undefined from the other list.
    expect(textColorCounterpart('#123456', 'light')).toBeUndefined();
  });

  it('shows the page in its theme, and scales text down for a small default size', () => {
    const shown = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(name);
    dispatchToStore(setDefaultFont({ defaultFontSize: 14 }));
    applyThemeVariables(true);
    // The scale is read from the store at the time of the call: 14 / 16 = 0.875, while 18 is not
    // below 16 and gives 1.
    expect([shown('--main-bg-color'), shown('--font-scale')]).toEqual(['#1f1f1f', '0.875']);
    dispatchToStore(setDefaultFont({ defaultFontSize: 18 }));
    applyThemeVariables();
    expect([shown('--main-bg-color'), shown('--font-scale')]).toEqual(['#ffffff', '1']);
  });
});
