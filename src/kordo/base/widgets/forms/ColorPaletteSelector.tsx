/*
 * Gives a colour picker's state to a render function passed as its child. The chosen palette lives
 * in the store, while the hovered and the selected colour belong to this instance alone. A change
 * of palette therefore goes out as an action and comes back through the store.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { textColorPalettes } from '../../looks/colourPalettes';
import { setFontPalette } from '../../store/actions';
import { dispatchToStore, type StoreState } from '../../store/editorStore';
import { useStoreValue } from '../../store/useStoreValue';

export const palettes = { system: 'system', morvelin: 'morvelin' } as const;

export interface PaletteChoice {
  hoveredColor: string | undefined;
  palettes: typeof palettes;
  paletteColors: readonly string[];
  selectedColor: string | undefined;
  selectedPalette: string;
  onChangePalette: (palette: string) => void;
  setHoveredColor: (color?: string) => void;
  /**
   * Keeps the colour exactly as given; only one that comes in as currentColor is put in upper
   * case.
   */
  setSelectedColor: (color?: string) => void;
}

export interface ColorPaletteSelectorProps {
  theme?: 'light' | 'dark';
  /** These instead of the chosen palette's. */
  colors?: readonly string[] | false;
  currentColor?: string;
  currentPalette?: string;
  children: (choice: PaletteChoice) => ReactNode;
}

const chosenPalette = (state: StoreState) => state.selectMenu.fontPalette;

/** Keeps what a colour picker has to know, and leaves how it looks to its child. */
export function ColorPaletteSelector(props: ColorPaletteSelectorProps) {
  const { theme = 'light', colors, currentColor, currentPalette, children } = props;
  const selectedPalette = useStoreValue(chosenPalette);
  const [hoveredColor, setHoveredColor] = useState<string>();
  const [selectedColor, setSelectedColor] = useState<string | undefined>(currentColor?.toUpperCase());

  // biome-ignore lint/correctness/useExhaustiveDependencies: another palette selects the current colour again.
  useEffect(() => {
    // Without a current colour the earlier selection stays.
    if (currentColor) setSelectedColor(currentColor.toUpperCase());
  }, [currentColor, currentPalette]);

  // Any stored value other than "morvelin" falls back to the system palette.
  const palette = textColorPalettes[selectedPalette === palettes.morvelin ? 'morvelin' : 'system'];
  return children({
    hoveredColor,
    palettes,
    paletteColors: colors && colors.length > 0 ? colors : palette[theme],
    selectedColor,
    selectedPalette,
    // Nothing is set locally: the new palette shows once the store has changed.
    onChangePalette: next => dispatchToStore(setFontPalette(next)),
    setHoveredColor,
    setSelectedColor,
  });
}
