/*
 * Draws rows of colour swatches, two palette buttons and, if asked, a checkbox for applying the
 * colour more widely. The palette selector owns the chosen colour and palette and passes them to
 * the render function below. A tap on a swatch goes two ways: back into the selector, so that the
 * swatch is marked, and out through `doAction`, so that the caller can apply it. The host hears of
 * a palette switch, not of a colour.
 */
import { useState } from 'react';
import { toHexColor } from '../../../common/colour/toHexColor';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { ColorPaletteSelector } from '../../base/widgets/forms/ColorPaletteSelector';

export interface MobileColorPickerProps {
  id: string;
  label?: string;
  value?: string;
  showApplyAllBtn?: boolean;
  /** Offered before the chosen palette, which has no pale colours. */
  customColorPickerPalette?: { light: string[]; dark: string[] };
  darkmodeEnabled?: boolean;
  /**
   * Gets the colour in the palette's own spelling, not in the upper case used for comparing.
   */
  doAction: (id: string, colour: string, options: { setAllHeader: boolean }) => void;
}

/** These would vanish on the sheet without an outline. */
const neutral = [
  '#FAFAFC',
  '#FFFFFF',
  '#383838',
  '#333333',
  'rgba(0, 0, 0, 0.14)',
  'rgb(250, 250, 252)',
  'rgb(255, 255, 255)',
];

export function MobileColorPicker(props: MobileColorPickerProps) {
  const { id, label, value, showApplyAllBtn, customColorPickerPalette, darkmodeEnabled, doAction } = props;
  // Ticking the box applies nothing by itself: the next tap on a swatch carries its state along.
  const [setAllHeader, setSetAllHeader] = useState(false);
  const theme = darkmodeEnabled ? 'dark' : 'light';
  // Undefined without a custom palette: then its row is left out, and a missing `value` leaves no
  // current colour.
  const own = customColorPickerPalette?.[theme];
  return (
    <div className="mobile-colours">
      {label && <div>{kordoL10n.t(label)}</div>}
      <ColorPaletteSelector theme={theme} currentColor={value ? (toHexColor(value) ?? value) : own?.[0]}>
        {({ paletteColors, selectedColor, setSelectedColor, palettes, selectedPalette, onChangePalette }) => {
          const switchTo = (palette: string) => {
            HostNotifier.send('fontPalette', { value: palette });
            onChangePalette(palette);
            analyticsHelper(`click_${palette}_palette`, 'note_editor_action');
          };
          // Colours must be unique within a row, since they serve as keys. The neutral test tries
          // both spellings because upper case turns `rgb(255, 255, 255)` into `RGB(255, 255,
          // 255)`, which is not in the list, while `#ffffff` is found just by its upper case.
          const swatches = (colours: readonly string[]) => (
            <div className="swatches">
              {colours.map(colour => (
                <button
                  key={colour}
                  type="button"
                  className={
                    neutral.includes(colour.toUpperCase()) || neutral.includes(colour) ? 'neutral' : ''
                  }
                  style={{ backgroundColor: colour }}
                  aria-label={colour}
                  aria-pressed={colour.toUpperCase() === selectedColor}
                  onClick={() => {
                    // Must be upper case, as `aria-pressed` compares it with the upper-case
                    // swatch: stored as `#ff0000`, it would never match `#FF0000`.
                    setSelectedColor(colour.toUpperCase());
                    doAction(id, colour, { setAllHeader });
                  }}
                />
              ))}
            </div>
          );
          return (
            <>
              {own && swatches(own)}
              {swatches(paletteColors)}
              <div className="palettes">
                {[
                  [palettes.system, 'System Palette'],
                  [palettes.morvelin, 'Morvelin Palette'],
                ].map(([palette, name]) => (
                  <button
                    key={palette}
                    type="button"
                    aria-pressed={selectedPalette === palette}
                    onClick={() => switchTo(palette)}
                  >
                    {kordoL10n.t(name)}
                  </button>
                ))}
              </div>
            </>
          );
        }}
      </ColorPaletteSelector>
      {showApplyAllBtn && (
        <label>
          <input
            id="colorsCheck"
            type="checkbox"
            checked={setAllHeader}
            onChange={event => setSetAllHeader(event.target.checked)}
          />
          {kordoL10n.t('Apply Format To All')}
        </label>
      )}
    </div>
  );
}
