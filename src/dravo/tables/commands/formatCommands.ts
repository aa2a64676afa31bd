/*
 * Applies formatting to whole tables and to their cells, and answers queries about the formatting
 * in place. The table commands act on the active table; those that override execCommand put their
 * edit between a before-change and a change notification. The cell commands override
 * execCommandInternal and act on the selected cells, or on the cells of the editor's range when
 * none are selected. All styling is written inline; the border queries read computed style, while
 * the cell colour query reads the inline value.
 */
import { parseColour, toHex } from '../../../common/colour/parseColour';
import { getCustomLightProperty } from '../../base/colours/darkmode';
import { luminance } from '../../base/colours/luminance';
import { scaleLightness } from '../../base/colours/scaleLightness';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectedCells } from '../../base/range/selected';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { BORDER_COLOR, BORDER_COLOR_DARK } from '../../base/structure/tableDefs';
import { getActive } from '../adornments/activeTable';
import { type Alignment, getAlignment, setAlignment } from '../model/alignment';
import { equalizeColumns, fitNote } from '../model/columnWidths';
import { type Cell, cellsForNode, cellsForRange } from '../model/findTables';
import { colourOf } from '../normalizing/flattenTables';
import { getColumnIndexes } from '../selection/cellSelection';
import { colourText } from './colourText';

class ActiveTableCommand extends SingleCommand {
  override queryCommandEnabled(): boolean {
    return getActive() !== null;
  }

  /**
   * Without an active table this returns false before any notification goes out. Otherwise `run`
   * does its work between the two notifications and the result is true, whatever `run` did.
   */
  protected change(run: (table: HTMLElement) => void): boolean {
    const table = getActive();
    if (!table) return false;
    this.editor!.dispatchBeforeChange();
    run(table);
    this.editor!.dispatchChange();
    return true;
  }
}

export class TableAlign extends ActiveTableCommand {
  constructor() {
    super('TableAlign', 'tablealign');
  }

  override execCommand(_: string, value: unknown): boolean {
    // An unknown value is logged and then treated as left, so the table is still changed.
    const isKnown = ['left', 'center', 'right'].includes(value as string);
    if (!isKnown) this.log.warning('Saw unexpected alignment value', value);
    return this.change(table => setAlignment(table, isKnown ? (value as Alignment) : 'left'));
  }

  override queryCommandValue(): string {
    const table = getActive();
    return table ? getAlignment(table) : '';
  }
}

const frameAndCells = (table: HTMLElement): HTMLElement[] => [table, ...cellsForNode(table)];

/**
 * Only the custom properties are dropped; the inline colours of the cell stay as they are.
 */
const removeLightColours = (cell: HTMLElement) => {
  for (const name of ['background-color', 'border-color'])
    cell.style.removeProperty(getCustomLightProperty(name));
};

/**
 * The first cell speaks for the whole table. With no cell the result is undefined, so callers need
 * a fallback.
 */
const firstCellStyle = () => {
  const [cell] = cellsForNode(getActive());
  return cell && getComputedStyle(cell);
};

export class TableBorderColor extends ActiveTableCommand {
  constructor() {
    super('TableBorderColor', 'tablebordercolor');
  }

  override execCommand(_: string, value?: string): boolean {
    return this.change(table => {
      // A missing value becomes an empty string, which removes the inline border colour and lets
      // the stylesheet decide again.
      for (const element of frameAndCells(table)) element.style.borderColor = value ?? '';
      if (isDarkmodeEnabled()) for (const cell of cellsForNode(table)) removeLightColours(cell);
    });
  }

  override queryCommandValue(): string {
    return firstCellStyle()?.borderColor ?? '';
  }
}

export class TableBorderWidth extends ActiveTableCommand {
  constructor() {
    super('TableBorderWidth', 'tableborderwidth');
  }

  override execCommand(_: string, value: unknown): boolean {
    const width = Number.parseInt(String(value), 10);
    // The comparison is negated so that NaN, from text without leading digits, is refused as well;
    // `width < 0` would let it pass. '3px' gives 3 and is accepted.
    if (!(width >= 0)) {
      this.log.warning(`Invalid value given to tableborderwidth: ${value}`);
      return false;
    }
    // Computed border widths are in pixels, so the same text serves for the comparison and for the
    // new style. A cell whose sides differ reads like '1px 2px', matches no single width and so
    // gets the change.
    const wanted = `${width}px`;
    const active = getActive();
    // A step that shows nothing would take redo away.
    if (active && cellsForNode(active).every(cell => getComputedStyle(cell).borderWidth === wanted))
      return true;
    return this.change(table => {
      for (const element of frameAndCells(table)) element.style.borderWidth = wanted;
    });
  }

  override queryCommandValue(): string {
    // An empty string parses to NaN, which the fallback turns into '0'.
    return String(Number.parseInt(firstCellStyle()?.borderTopWidth ?? '', 10) || 0);
  }
}

/** Does all selected cells in one pass: a command for each would take seconds in a large table. */
class CellCommand extends SingleCommand {
  /**
   * Worked out anew at each access, so a method that needs the same list twice should keep it.
   */
  protected get cells(): Cell[] {
    const selected = selectedCells(this.editor!);
    return selected.length ? selected : cellsForRange(this.editor!.getRange());
  }

  override queryCommandEnabled(): boolean {
    return this.cells.length > 0;
  }
}

export class TableCellColor extends CellCommand {
  constructor() {
    super('TableCellColor', 'tablecellcolor');
  }

  override execCommandInternal(_: string, value: string): boolean {
    const parsed = parseColour(value);
    // Thrown before any cell is touched, so a bad value leaves the table as it was.
    if (!parsed) throw new Error('not a colour');
    const colour = toHex(parsed).toLowerCase();
    const dark = isDarkmodeEnabled();
    // Choosing the plain background of the current mode counts as taking the colour away. In light
    // mode '#FFFFFF' is lower-cased and matches; in dark mode the same white is an ordinary
    // colour.
    const isReset = colour === (dark ? '#333333' : '#ffffff');
    const text = luminance(parsed) > 0.4 ? 'black' : 'white';
    // The border follows the cell colour: its lightness is scaled by 0.8 in light mode and by 1.2
    // in dark mode. A reset brings back the standard border of the mode.
    const border = isReset
      ? dark
        ? BORDER_COLOR_DARK
        : BORDER_COLOR
      : scaleLightness(colour, dark ? 1.2 : 0.8);
    const { cells } = this;
    colourText(cells, text);
    for (const cell of cells) {
      const { style } = cell;
      // Old notes say it there.
      cell.removeAttribute('bgcolor');
      // This has to come before the background colour is set, because removing the shorthand also
      // removes `background-color`.
      style.removeProperty('background');
      style.borderColor = border;
      // The colour of its row, or its table, would show through.
      const isBare = isReset && !colourOf(cell, 'backgroundColor');
      // An empty string removes the inline colour. A white reset in a coloured row writes #ffffff
      // instead, to cover that row.
      style.backgroundColor = isBare ? '' : colour;
      // For what is written there later.
      style.color = isBare ? '' : text;
      style.removeProperty(getCustomLightProperty('color'));
      if (dark) removeLightColours(cell);
    }
    return true;
  }

  override queryCommandValue(): string {
    // Only the first cell's own inline colour counts; one that comes from its row or a stylesheet
    // is not looked at.
    const colour = parseColour(this.cells[0]?.style.backgroundColor);
    return colour ? `rgb(${colour.r}, ${colour.g}, ${colour.b})` : '';
  }
}

const verticalAlignments = ['', 'top', 'middle', 'bottom'];

export class TableVerticalAlign extends CellCommand {
  constructor() {
    super('TableVerticalAlign', 'tableverticalalign');
  }

  override execCommandInternal(_: string, value: string): boolean {
    const isKnown = verticalAlignments.includes(value);
    if (!isKnown) this.log.warning('Saw unexpected vertical-align value', value);
    // 'top' is stored as no inline value at all, just like '' and an unknown value; only 'middle'
    // and 'bottom' are written.
    for (const cell of this.cells) cell.style.verticalAlign = isKnown && value !== 'top' ? value : '';
    return true;
  }
}

export class TableEqualCol extends SingleCommand {
  constructor() {
    super('TableEqualCol', 'tableequalcol');
  }

  override execCommandInternal(): boolean {
    const columns = getColumnIndexes();
    const table = getActive();
    // Widths can only be evened out between at least two columns; with fewer, nothing is changed.
    if (columns.length < 2 || !table) return false;
    equalizeColumns(table, columns);
    return true;
  }

  override queryCommandEnabled(): boolean {
    return !this.editor!.multirange.isEmpty() || getColumnIndexes().length > 1;
  }
}

export class TableFitNote extends ActiveTableCommand {
  constructor() {
    super('TableFitNote', 'tablefitnote');
  }

  /**
   * Overrides the inner method, so it does not pass through change() and uses only the enabled
   * check of its base class.
   */
  override execCommandInternal(): boolean {
    const table = getActive();
    return table !== null && fitNote(table);
  }
}
