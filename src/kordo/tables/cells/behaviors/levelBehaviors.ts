/*
 * Shows a cell's whole-number level as a control and writes the picked level back as the cell's
 * text. The text is the only stored value: LevelBehavior reads it from the node, turns it into a
 * number and hands it to the subclass's draw, which builds the control in viewContainer. A pick
 * goes the other way, through pick and _asyncReplaceCellContent, and the resulting content change
 * draws the control again. Subclasses supply only the bounds and the drawing. On mobile the slider
 * is disabled and its value comes from a sheet instead.
 */
import { TextSelection } from 'prosemirror-state';
import { keyToFocus } from '../../../../common/dom/keyToFocus';
import { platform } from '../../../base/config/platform';
import { canWrite } from '../../../base/editor/noteLives';
import type { CellTypeData, CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { spareSelection } from '../../../base/writer/lendSelection';
import { dataOf, degreeBounds, holdsMore, isEmpty, progressBounds, textOf } from '../cellValues';
import type { DegreeIcon } from '../degreeIcons';
import {
  type CellClick,
  type CellContext,
  CellTypeBehavior,
  type CellUpdate,
  type EditableChange,
} from './CellTypeBehavior';
import { fitLayer } from './cellDisplay';
import { withCellSheets } from './cellPickers';

/** Cells whose value is set by a control between two bounds. */
abstract class LevelBehavior extends CellTypeBehavior {
  /**
   * The lower bound comes first. It depends on the column's data, so it is asked for anew at each
   * use.
   */
  protected abstract readonly bounds: (data: CellTypeData) => [number, number];
  protected abstract draw(context: CellContext, value: number, data?: CellTypeData): void;

  /**
   * Reads the leading whole number, so "7.9" counts as 7, and text without one falls back to the
   * lower bound. A number outside the bounds is returned as it is.
   */
  protected valueOf(text: string, data: CellTypeData): number {
    const value = Number.parseInt(text, 10);
    return Number.isNaN(value) ? this.bounds(data)[0] : value;
  }

  protected show(context: CellContext): void {
    const data = dataOf(context.node);
    this.draw(context, this.valueOf(textOf(context.node), data), data);
  }

  /**
   * Looks the cell up again at the time of the pick, because the node that the control was drawn
   * from may be outdated. A cell that is gone, or that already holds this number as text, is not
   * written, so no empty undo step arises.
   */
  protected pick(context: Pick<CellContext, 'view' | 'getPos'>, value: number): void {
    const pos = context.getPos();
    const cell = pos === undefined ? null : context.view.state.doc.nodeAt(pos);
    spareSelection(context.view);
    if (cell && cell.textContent !== String(value))
      this._asyncReplaceCellContent({ ...context, content: String(value), kind: 'undoable' });
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    if (this.viewContainer) this.viewContainer.onkeydown = event => this.onKey(event, context);
    const { typeInfo, node } = context;
    const [min] = this.bounds(typeInfo.data);
    // An empty cell gets the lower bound as its text, as a silent write, since the user did
    // nothing that could be undone. Without write permission it stays empty, and valueOf supplies
    // the same bound for the drawing.
    if (isEmpty(node) && canWrite())
      this._asyncReplaceCellContent({ ...context, content: String(min), kind: 'silent' });
  }

  syncStyleToViewContainer(context: CellContext): void {
    this.show(context);
  }

  onEditableChange(change: EditableChange): void {
    this.show(change);
  }

  /** The keyboard goes on in the control. */
  onEnter(): void {
    // The checked step takes the focus. At a level of 0 no step is checked, so the first button
    // does, and for a progress bar it is the slider.
    const find = (selector: string) => this.viewContainer?.querySelector<HTMLElement>(selector);
    (find('[aria-checked="true"]') ?? find('input, button'))?.focus();
  }

  /** The arrows choose. Enter, the space bar and Escape end that, and Tab leads to the next cell. */
  private onKey(event: KeyboardEvent, { view, getPos }: CellContext): void {
    const { key } = event;
    const control = event.target as HTMLElement;
    if (key === 'Tab') {
      const { tr, doc } = view.state;
      // The position lies before the cell: 1 further is inside the cell and 2 further inside its
      // first block, where a caret can stand. The caret has to be there before the Tab is handed
      // on, so that it counts from this cell.
      view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(getPos()! + 2))));
      view.focus();
      keyToFocus(event);
    } else if ([' ', 'Enter', 'Escape'].includes(key)) {
      // Keeps the browser from activating the focused button itself on Enter, next to the explicit
      // click below.
      event.preventDefault();
      if (key !== 'Escape') control.click();
      view.focus();
    } else if (/^Arrow/.test(key) && control.matches('button')) {
      // Limited to buttons, because a range input handles the arrows by itself. The focus moves
      // without picking, and at either end there is no sibling, so it stays.
      event.preventDefault();
      const next = /Right|Down/.test(key) ? control.nextElementSibling : control.previousElementSibling;
      (next as HTMLElement | null)?.focus();
    }
  }

  protected _nodeContentChange(update: CellUpdate): void {
    this.show(update);
  }
}

/** A row of pictures, as many of them lit as the level says. */
export class DegreeTypeBehaviorManager extends LevelBehavior {
  protected readonly bounds = degreeBounds;
  /**
   * The number of the latest drawing. The icons load asynchronously, and a drawing whose number
   * has been overtaken is dropped.
   */
  private drawings = 0;

  destroy(): void {
    // Makes a drawing that still waits for its icons out of date, so it won't touch the layer
    // after the cell is gone.
    this.drawings++;
  }

  /**
   * If a draw for level 2 and then one for level 4 wait for the import, they hold numbers 1 and 2,
   * and only the second gets to fill the layer.
   */
  protected draw(context: CellContext, value: number, data: CellTypeData): void {
    const drawing = ++this.drawings;
    void import('../degreeIcons').then(({ getIconByName }) => {
      if (drawing === this.drawings)
        this.drawIcons(context, value, this.bounds(data)[1], getIconByName(data.icons));
    });
  }

  private drawIcons(context: CellContext, value: number, count: number, icon: DegreeIcon): void {
    const layer = this.viewContainer;
    if (!layer) return;
    fitLayer(layer, context.node);
    const steps = Array.from({ length: count }, (_, i) => {
      const level = i + 1;
      const step = document.createElement('button');
      step.type = 'button';
      step.className = 'degree-step';
      step.disabled = !context.view.editable;
      step.setAttribute('role', 'radio');
      // Just the step that equals the level is checked, while all steps up to it are lit. With
      // level 3 of 5, steps 1 to 3 are lit and step 3 alone is checked.
      step.setAttribute('aria-checked', String(level === value));
      step.setAttribute('aria-label', `${level} / ${count}`);
      step.innerHTML = level <= value ? icon.active : icon.inActive;
      step.onclick = event => {
        event.stopPropagation();
        // The level that is lit already is switched off.
        const picked = level === value ? 0 : level;
        // Drawn from the picked level right away, as the node in the context still holds the old
        // text. With level 3 lit, a click on step 3 draws and writes 0, and one on step 5 draws
        // and writes 5.
        this.draw(context, picked, dataOf(context.node));
        this.pick(context, picked);
      };
      return step;
    });
    layer.setAttribute('role', 'radiogroup');
    layer.replaceChildren(...steps);
  }
}

/** A slider between the column's bounds. */
export class ProgressBarTypeBehaviorManager extends LevelBehavior {
  protected readonly bounds = progressBounds;
  private slider?: HTMLInputElement;
  private figure?: HTMLElement;

  protected draw(context: CellContext, value: number, data: CellTypeData): void {
    const layer = this.viewContainer;
    if (!layer) return;
    fitLayer(layer, context.node);
    // Slider and figure are made once and then updated, so a redraw during use doesn't take the
    // focused element out of the page.
    if (!this.slider) {
      this.slider = document.createElement('input');
      this.slider.type = 'range';
      this.figure = document.createElement('span');
      this.figure.className = 'progress-figure';
      layer.replaceChildren(this.slider, this.figure);
    }
    const { slider, figure } = this;
    const [min, max] = this.bounds(data);
    // The bounds must be set before the value, because a range input clamps its value to the
    // bounds it has at that moment. With the default maximum of 100, a value of 150 would be cut
    // to 100 even if the column allows 200.
    Object.assign(slider, { min, max, step: 1 });
    slider.value = String(value);
    slider.disabled = !context.view.editable || platform.getIsMobileClient();
    slider.setAttribute('aria-label', `${min} – ${max}`);
    figure!.textContent = String(value);
    // While the slider is dragged only the figure follows. The document is written on change, when
    // the slider is let go, so one drag makes one write.
    slider.oninput = () => {
      figure!.textContent = slider.value;
    };
    slider.onchange = () => this.pick(context, Number(slider.value));
  }

  onClick({ view, getPos, node }: CellClick): void {
    if (!platform.getIsMobileClient() || !view.editable || holdsMore(node)) return;
    const data = dataOf(node);
    const [min, max] = this.bounds(data);
    const value = { progress: this.valueOf(textOf(node), data), max, min };
    const pick = (picked: number) => this.pick({ view, getPos }, picked);
    withCellSheets(sheets => sheets.showCellSliderSheet(view, getPos, value, pick));
  }
}
