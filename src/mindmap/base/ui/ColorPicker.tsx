/*
 * Draws the swatches of a palette and, below it, eight places for recent colours, both through one
 * swatch function. A click tells the caller first, then stores the colour in RecentlyUsedColor,
 * reads the list back into state and moves the mark. The list belongs to the page; holding it in
 * state is what makes this picker redraw.
 */
import { useState } from 'react';
import classes from './colorPicker.module.css';
import { RecentlyUsedColor } from './RecentlyUsedColor';

/** Four rows, from pale to dark. */
const palette = [
  '#FFE5E2 #FFF4D7 #FFFABA #EFFFC3 #DCFFDD #DEFCF2 #D2F5FF #C4D8FF #F6D8FF #FFFFFF',
  '#FF988C #FFD285 #FFF459 #D1FF55 #92FF96 #A8FFE1 #8FE5FF #5A92FF #D696FF #A8A8A8',
  '#FF0000 #FFA300 #FFD800 #8CE800 #00D208 #00EDA1 #00C3FF #0056FF #9B00FF #4D4D4D',
  '#A30000 #A16700 #B19600 #609F00 #007A05 #009F73 #008CB7 #003CB3 #54008B #000000',
].flatMap(row => row.split(' '));

export interface ColorPickerProps {
  onSetColorHandle: (colour: string) => void;
  colorList?: readonly string[];
  darkmode?: boolean;
}

/** A palette, and below it the colours that were picked last. It stays open: whoever shows it closes it. */
export function ColorPicker({ onSetColorHandle, colorList = palette, darkmode = false }: ColorPickerProps) {
  const [active, setActive] = useState<string>();
  // Passed uncalled, so React runs it for the first state; it works without a receiver because it
  // doesn't use this.
  const [recent, setRecent] = useState(RecentlyUsedColor.getColorList);
  const swatch = (colour: string, index: number, row: string) => {
    const key = `${row} ${index}`;
    return (
      <button
        key={key}
        type="button"
        className={`${classes.swatch} ${key === active ? classes.active : ''}`}
        style={{ '--swatch': colour } as React.CSSProperties}
        aria-label={colour}
        onClick={() => {
          onSetColorHandle(colour);
          RecentlyUsedColor.setColor(colour);
          setRecent(RecentlyUsedColor.getColorList());
          // A picked recent colour moves to the front: the third one, recent 2, is at recent 0
          // after the click, so the mark has to follow it.
          setActive(row === 'recent' ? 'recent 0' : key);
        }}
      />
    );
  };
  return (
    <div className={`${classes.panel} ${darkmode ? classes.dark : ''}`}>
      <div className={classes.palette}>{colorList.map((colour, i) => swatch(colour, i, 'palette'))}</div>
      <div className={classes.title}>最近使用</div>
      <div className={classes.recent}>
        {Array.from({ length: 8 }, (_, i) =>
          recent[i] ? (
            swatch(recent[i], i, 'recent')
          ) : (
            <span // biome-ignore lint/suspicious/noArrayIndexKey: the places stay, whatever stands in them.
              key={`empty ${i}`}
              className={classes.empty}
            />
          ),
        )}
      </div>
    </div>
  );
}
