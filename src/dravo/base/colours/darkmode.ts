/*
 * Converts inline colours below a root between the light form in which a note is stored and the
 * form shown on a dark page, and strips near-grey colours from pasted content. Going dark saves
 * the light colour in a `--light-` property; going light restores it if the shown colour still
 * derives from it, and otherwise works out a light colour. Both directions rely on `darkValue`, so
 * a change there also decides which saved colours are recognised. Elements are changed in place,
 * and the root's own style is left alone.
 */
import { parseColour, toHsl } from '../../../common/colour/parseColour';
import { codeFont } from '../../../common/dom/codeFont';
import { colorPickerPalette } from '../../../common/ui/menu/colourSwatches';
import { isTd } from '../dom/nodeKinds';
import { BORDER_COLOR, BORDER_COLOR_DARK } from '../structure/tableDefs';
import { highlight } from '../styles/highlight';
import { getInvertedColor, getSimpleInvertedColor, isColourKeyword, toRgbText } from './invertColour';
import { scaleLightness } from './scaleLightness';

/** A note is stored with light colours; on a dark page each element keeps its light colour beside the dark one. */
const colorAttributes = ['background-color', 'color', 'border-color'] as const;
type ColourProperty = (typeof colorAttributes)[number];

export const getCustomLightProperty = (property: string): string => `--light-${property}`;
const getCustomInversionTypeAttribute = (property: string): string => `--inversion-type-${property}`;
export const colorCustomLightAttributes = colorAttributes.map(getCustomLightProperty);
export const customInverionTypeAttributes = colorAttributes.map(getCustomInversionTypeAttribute);

/**
 * Gives colours one spelling so that they can be map keys and be compared as strings; what can't
 * be parsed stays as it is.
 */
const written = (text: string) => {
  const colour = parseColour(text);
  return colour ? toRgbText(colour) : text;
};

type Partners = Record<ColourProperty, Map<string, string>>;

const pairs = colorPickerPalette.light.map((light, i) => [light, colorPickerPalette.dark[i]] as const);

let cellPartners: Partners | undefined;

/** What a cell's colours from the palette, and the border that goes with each, become. */
function getCellPartners(): Partners {
  // The map for text is empty, so a cell's text colour goes on to the inversion. Borders are keyed
  // by the palette colours with scaled lightness, not by the palette colours themselves.
  cellPartners ??= {
    'background-color': new Map(pairs.map(([light, dark]) => [written(light), written(dark)])),
    color: new Map(),
    'border-color': new Map([
      ...pairs.map(([light, dark]) => [scaleLightness(light, 0.8), scaleLightness(dark, 1.2)] as const),
      [written(BORDER_COLOR), written(BORDER_COLOR_DARK)],
    ]),
  };
  return cellPartners;
}

const isPhone = /iphone|android/i.test(navigator.userAgent);
const [desktopBackground, phoneBackground] = ['rgb(51, 51, 51)', 'rgb(30, 31, 35)'];

/** The dark form of a light colour at that element. */
function darkValue(element: HTMLElement, property: string, light: string): string {
  // `simple` is set by `lightValue` for a colour picked on a dark page; without a mark the
  // inversion is `smart`. The palette partner of a cell and the highlight colour come before
  // either.
  const mode = element.style.getPropertyValue(getCustomInversionTypeAttribute(property)).trim() || 'smart';
  const partner = isTd(element) ? getCellPartners()[kindOf(property)].get(written(light)) : undefined;
  if (partner) return partner;
  if (property === 'background-color' && written(light) === highlight.COLOR) return highlight.DARKMODE_COLOR;
  const dark =
    mode === 'simple' ? getSimpleInvertedColor(light, property) : getInvertedColor(light, property);
  // A grey background at the inversion's floor of 20% lightness comes out as 51 in each channel,
  // which is the desktop background; phones swap it for their own.
  return isPhone && property === 'background-color' && dark === desktopBackground ? phoneBackground : dark;
}

/**
 * The conversions read colours from `style` alone, so those in old HTML attributes have to move
 * there first.
 */
function takeAttributes(element: HTMLElement): void {
  for (const [attribute, property] of [
    ['bgcolor', 'background-color'],
    ['color', 'color'],
  ]) {
    const value = element.getAttribute(attribute);
    if (value === null) continue;
    element.removeAttribute(attribute);
    element.style.setProperty(property, value);
  }
}

/** Short forms hold colours too. What is encrypted keeps its own: a change would have to be encrypted anew. */
const colouredIn = (root: ParentNode) =>
  [
    ...root.querySelectorAll<HTMLElement>(
      '[style*="color" i], [style*="background" i], [style*="border" i], [bgcolor], [color]',
    ),
  ].filter(element => !element.closest('.vq-crypt-revealed'));

/** A border whose sides differ has no colour as a whole. */
const sideColours = ['top', 'right', 'bottom', 'left'].map(side => `border-${side}-color`);

function propertiesOf({ style }: HTMLElement): readonly string[] {
  const border = style.getPropertyValue('border-color');
  // Different light sides may share one dark colour and then read as a single border colour. A
  // saved side shows that they were converted one by one and must go back that way.
  const isSplit = sideColours.some(side => style.getPropertyValue(getCustomLightProperty(side)));
  return !isSplit && (parseColour(border) || isColourKeyword(border))
    ? colorAttributes
    : ['background-color', 'color', ...sideColours];
}

const kindOf = (property: string) =>
  (sideColours.includes(property) ? 'border-color' : property) as ColourProperty;

/**
 * Expects an element that is still light. On a second pass the dark colour would be taken for the
 * light one and overwrite what was saved.
 */
function toDark(element: HTMLElement): void {
  takeAttributes(element);
  const { style } = element;
  for (const property of propertiesOf(element)) {
    const light = style.getPropertyValue(property);
    if (!light || isColourKeyword(light)) continue;
    const dark = darkValue(element, property, light);
    if (dark === light) continue;
    style.setProperty(getCustomLightProperty(property), light);
    style.setProperty(property, dark);
  }
}

function lightValue(element: HTMLElement, property: string, shown: string, saved: string): string {
  // The saved colour counts while what is shown still comes from it.
  if (saved && (!shown || isColourKeyword(shown) || darkValue(element, property, saved) === written(shown)))
    return saved;
  if (!parseColour(shown) || isColourKeyword(shown)) return shown;
  const cells = isTd(element) ? [...getCellPartners()[kindOf(property)]] : [];
  // The palette is searched backwards, from dark to light; where two light colours share a dark
  // one, the first wins.
  const partner = cells.find(([, dark]) => dark === written(shown));
  if (partner) return partner[0];
  if (property === 'background-color' && highlight.regex.test(shown)) return highlight.COLOR;
  // Chosen on a dark page: mirrored now, and mirrored back the next time.
  element.style.setProperty(getCustomInversionTypeAttribute(property), 'simple');
  // A lightness of 30 is stored as 70, and the `simple` mark makes the next dark pass turn 70 back
  // into 30. The smart inversion goes by luminance and wouldn't lead back.
  return getSimpleInvertedColor(shown, property);
}

function toLight(element: HTMLElement): void {
  takeAttributes(element);
  const { style } = element;
  for (const property of propertiesOf(element)) {
    const shown = style.getPropertyValue(property);
    const saved = style.getPropertyValue(getCustomLightProperty(property));
    // Taken out in any case, so that a light note carries no saved copy that a later conversion
    // could mistake for a current one.
    style.removeProperty(getCustomLightProperty(property));
    if (highlight.collapsedRegex.test(shown) && !saved) continue;
    const light = lightValue(element, property, shown, saved);
    if (light && light !== shown) style.setProperty(property, light);
  }
  // When the sides are handled one by one, the loop doesn't reach the copy saved for the whole
  // border.
  style.removeProperty(getCustomLightProperty('border-color'));
}

export function convertDomToDarkMode<Root extends ParentNode>(root: Root): Root {
  for (const element of colouredIn(root)) toDark(element);
  return root;
}

export function convertDomToLightMode<Root extends ParentNode>(root: Root): Root {
  for (const element of colouredIn(root)) toLight(element);
  return root;
}

function isNearGrey(text: string): boolean {
  const colour = isColourKeyword(text) ? null : parseColour(text);
  if (!colour) return false;
  const { s, l } = toHsl(colour);
  // Nearly black or nearly white, with hardly any saturation: #222222 at about 13% lightness
  // counts, #808080 at about 50% doesn't.
  return s <= 5 && (l <= 20 || l >= 80);
}

const keepsColours =
  'vq-codeblock, vq-table, table, pre, .vq-code, [data-vq-codeblock], [style*="white-space: pre"]';

/**
 * Starts at the element itself and climbs through its ancestors, so a span deep inside a table or
 * a code block keeps its colours too. An inline code font on the way is enough.
 */
const isInKept = (element: HTMLElement) => {
  for (let at: HTMLElement | null = element; at; at = at.parentElement)
    if (at.matches(keepsColours) || codeFont.test(at.style.fontFamily)) return true;
  return false;
};

/** Black on white from elsewhere is no colour: the text takes those of the note. */
export function stripExternalPastePlainTextColors<Root extends ParentNode>(root: Root): Root {
  for (const element of colouredIn(root)) {
    if (isInKept(element)) continue;
    const { style } = element;
    const background = style.backgroundColor;
    // White text on a blue background has to stay white, or it could become unreadable once it
    // takes the note's text colour. Only the element's own background is looked at.
    const isOnColour = background !== '' && !isColourKeyword(background) && !isNearGrey(background);
    for (const property of ['background-color', 'color'] as const) {
      if (!isNearGrey(style.getPropertyValue(property)) || (property === 'color' && isOnColour)) continue;
      // The saved light colour has to go as well: `lightValue` returns it when nothing is shown,
      // which would bring the stripped colour back.
      for (const name of [
        property,
        getCustomLightProperty(property),
        getCustomInversionTypeAttribute(property),
      ])
        style.removeProperty(name);
    }
    if (element.getAttribute('style') === '') element.removeAttribute('style');
  }
  return root;
}
