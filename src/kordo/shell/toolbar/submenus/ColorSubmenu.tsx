/*
 * Draws the swatches for text colour or highlight and, for text, the buttons that change the
 * palette. A swatch has no handler: the toolbar's click handler reads its data attributes and runs
 * the command, which also closes the submenu. The palette buttons handle their own clicks, because
 * choosing a palette must leave the submenu open.
 */
import { EventAction, EventLabel } from '../../../../common/analytics/vocabulary';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import { platform } from '../../../base/config/platform';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { highlightPalette } from '../../../base/looks/colourPalettes';
import {
  ColorPaletteSelector,
  type PaletteChoice,
  palettes,
} from '../../../base/widgets/forms/ColorPaletteSelector';
import { closeSubmenu } from '../runToolbarItem';
import { shownTextColor } from '../toolbarState';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import classes from './submenu.module.css';

/**
 * Each entry holds the palette's value, the text key of its name and its analytics label. The
 * literal types are kept so that the value and label fit the calls below.
 */
const paletteNames = [
  [palettes.system, 'System Palette', EventLabel.ClickSystemPalette],
  [palettes.morvelin, 'Morvelin Palette', EventLabel.ClickMorvelinPalette],
] as const;

/**
 * Takes the same choice object that ColorPaletteSelector passes to its child function, so a change
 * here gives the swatches beside it new colours.
 */
function PaletteButtons({ selectedPalette, onChangePalette }: PaletteChoice) {
  return paletteNames.map(([value, text, label]) => (
    <button
      key={value}
      type="button"
      aria-pressed={value === selectedPalette}
      onClick={event => {
        // The button carries no command. If the click reached the toolbar, its handler would find
        // no control and close the submenu.
        event.stopPropagation();
        // The host is told of the palette and the selector changes it here; neither call waits for
        // the other.
        HostNotifier.send('fontPalette', { value });
        onChangePalette(value);
        analyticsHelper(label, EventAction.NoteEditorAction);
      }}
    >
      {kordoL10n.t(text)}
    </button>
  ));
}

/** The host has a colour picker of its own. */
function askHostForColor(): void {
  // No colour is applied here; the message only says that the text colour is meant.
  HostNotifier.send('systemPalette', { type: 'forecolor', category: 'systemPalette' });
  analyticsHelper(EventLabel.ClickCustomPalette, EventAction.NoteEditorAction);
  closeSubmenu();
}

export function ColorSubmenu({
  container,
  state: { topMenu, dark },
  type,
}: SubmenuProps & { type: 'setForecolor' | 'setHighlight' }) {
  // Text passes false for colors, so its swatches come from the selected palette; a highlight
  // passes a fixed list that ends in 'transparent', shown as 'None'.
  const isText = type === 'setForecolor';
  // Marks keep their light colours: the note itself shows them darker.
  const colors = !isText && [...highlightPalette.light, 'transparent'];
  // A text colour is first turned into the one shown in the current theme, so that it can match a
  // swatch; a highlight is compared as stored.
  const current = isText ? shownTextColor(topMenu.fontColor, dark) : topMenu.highlightColor;
  const label = isText ? EventLabel.TopbarClickFontColor : EventLabel.TopbarClickHighlightColor;
  // The check compares the swatch in upper case with selectedColor: '#ff0000' is checked when that
  // is '#FF0000'. The colour itself is the key, so a palette must not hold one twice.
  return (
    <ColorPaletteSelector theme={dark ? 'dark' : 'light'} colors={colors} currentColor={current}>
      {choice => (
        <SubmenuBox container={container} className={classes.colors}>
          <div className={classes.swatches}>
            {choice.paletteColors.map(color => (
              <button
                key={color}
                type="button"
                role="menuitemradio"
                tabIndex={-1}
                aria-label={color === 'transparent' ? kordoL10n.t('None') : color}
                aria-checked={color.toUpperCase() === choice.selectedColor}
                className={`${classes.swatch} ${color === 'transparent' ? classes.transparent : ''}`}
                style={color === 'transparent' ? undefined : { background: color }}
                data-cmd={type}
                data-value={color}
                data-event-label={label}
              />
            ))}
          </div>
          {isText && (
            <div className={classes.palettes}>
              <PaletteButtons {...choice} />
              {!platform.getIsWeb() && (
                <button
                  type="button"
                  role="menuitem"
                  onClick={event => {
                    // askHostForColor closes the submenu itself, so the toolbar needn't hear of
                    // this click.
                    event.stopPropagation();
                    askHostForColor();
                  }}
                >
                  {kordoL10n.t('Custom')}
                  <Icon icon={commonIcons.chevronRight} size={12} />
                </button>
              )}
            </div>
          )}
        </SubmenuBox>
      )}
    </ColorPaletteSelector>
  );
}
