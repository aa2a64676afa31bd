/*
 * Offers a palette of colours as one menu entry, with a single focus for the whole grid.
 * `selected` is the colour that is ticked and `focused` the index that the keys move; both a click
 * and Enter end in `pick`, which tells the menu. Keys it declines go back to the menu, which moves
 * to a neighbouring entry.
 */
import { useContext, useEffect, useRef, useState } from 'react';
import { toHexColor } from '../../colour/toHexColor';
import { type EntryProps, useFocusedEntry } from './ContextMenuItem';
import { colorPickerPalette, itemsPerRow } from './colourSwatches';
import classes from './menu.module.css';
import { MenuHostContext } from './menuTypes';

/**
 * Up and Down jump by a whole row in the flat list of colours, Left and Right by one.
 */
const steps: { readonly [key: string]: number } = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -itemsPerRow,
  ArrowDown: itemsPerRow,
};

export function MenuColorPicker({
  entry,
  isFocused,
  keys,
  pointAt,
  choose,
  isDark,
}: EntryProps & { isDark: boolean }) {
  const { translate } = useContext(MenuHostContext)!;
  const element = useRef<HTMLFieldSetElement>(null);
  const colours: readonly string[] = isDark ? colorPickerPalette.dark : colorPickerPalette.light;
  // The value is normalised because it is compared with the palette's strings as text.
  const given = entry.value ? String(toHexColor(entry.value)) : undefined;
  const [selected, setSelected] = useState(given ?? colours[0]);
  const [focused, setFocused] = useState<number | null>(null);

  const [setAllHeader, setSetAllHeader] = useState(false);

  useEffect(() => {
    // A value that disappears leaves the last selection as it was.
    if (given) setSelected(given);
  }, [given]);
  useEffect(() => {
    // An index that is already set is kept. A selected colour that isn't in the palette gives -1,
    // which becomes the first swatch.
    if (isFocused) setFocused(before => before ?? Math.max(colours.indexOf(selected), 0));
  }, [isFocused, colours, selected]);

  const pick = (index: number) => {
    setFocused(index);
    setSelected(colours[index]);
    if (entry.showApplyAllBtn) choose(colours[index], { setAllHeader });
    else choose(colours[index]);
  };
  useFocusedEntry({ isFocused, keys }, element, event => {
    if (event.key === 'Enter' || event.key === ' ') {
      if (focused !== null) pick(focused);
      return true;
    }
    const step = steps[event.key];
    // A key without an entry in `steps` gives undefined and goes back to the menu.
    if (!step) return false;
    // With no focused swatch, a step back starts at the last one and a step forward at the first.
    // From index 0, Left gives -1: the focus stays there, but the key still counts as handled,
    // whereas Up is handed to the menu.
    const next = focused === null ? (step < 0 ? colours.length - 1 : 0) : focused + step;
    const exists = next >= 0 && next < colours.length;
    if (exists) setFocused(next);
    // From the edge rows, Up and Down go on to the menu's other entries.
    return exists || Math.abs(step) === 1;
  });

  return (
    <fieldset ref={element} tabIndex={-1} className={classes.picker}>
      <legend className={classes.pickerTitle}>{entry.label && translate(entry.label)}</legend>
      <div className={classes.swatches}>
        {colours.map((colour, index) => (
          <button
            key={colour + String(index)}
            type="button"
            tabIndex={-1}
            role="menuitemradio"
            aria-checked={colour === selected}
            aria-label={colour}
            className={[
              classes.swatch,
              index === 0 && classes.firstSwatch,
              isFocused && index === focused && classes.focusedSwatch,
              colour === selected && classes.selectedSwatch,
            ]
              .filter(Boolean)
              .join(' ')}
            style={{ backgroundColor: colour }}
            onMouseMove={() => {
              pointAt();
              setFocused(index);
            }}
            onClick={() => pick(index)}
          />
        ))}
      </div>
      {entry.showApplyAllBtn && (
        <label className={classes.applyAll}>
          <input
            type="checkbox"
            checked={setAllHeader}
            onChange={event => setSetAllHeader(event.target.checked)}
          />
          {translate('Apply Format To All')}
        </label>
      )}
    </fieldset>
  );
}
