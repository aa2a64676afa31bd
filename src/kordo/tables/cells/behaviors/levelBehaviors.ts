import type { Node } from 'prosemirror-model';
import { CellSelection } from 'prosemirror-tables';
import { platform } from '../../../base/config/platform';
import { showCellSliderSheet } from '../cellSheets';
import type { CellTypeData, CellTypeInfo } from '../cellTypes';
import type { DegreeIcon } from '../degreeIcons';
import {
  type CellClick,
  type CellContext,
  CellTypeBehavior,
  type CellUpdate,
  dataOf,
  type EditableChange,
  type TypeChange,
} from './CellTypeBehavior';
import { fitLayer } from './cellDisplay';
import { numberPattern } from './textAndNumberBehaviors';

const leading = (text: string) => Number.parseInt(text, 10);
const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/** Cells whose value is set by a control between two bounds. */
abstract class LevelBehavior extends CellTypeBehavior {
  protected abstract readonly sources: readonly string[];
  protected abstract bounds(data: CellTypeData): [number, number];
  protected abstract draw(context: CellContext, value: number, data?: CellTypeData): void;

  protected valueOf(text: string, data: CellTypeData): number {
    const value = leading(text);
    return Number.isNaN(value) ? this.bounds(data)[0] : value;
  }

  protected show(context: CellContext, data = dataOf(context.node)): void {
    this.draw(context, this.valueOf(context.node.textContent, data), data);
  }

  protected pick(context: Pick<CellContext, 'view' | 'getPos'>, value: number): void {
    const pos = context.getPos();
    const cell = pos === undefined ? null : context.view.state.doc.nodeAt(pos);
    if (cell && cell.textContent !== String(value))
      this._asyncReplaceCellContent({ ...context, content: String(value), kind: 'undoable' });
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    const { typeInfo, node, view } = context;
    this.show(context, typeInfo.data);
    const [min] = this.bounds(typeInfo.data);
    if (!node.textContent && view.editable)
      this._asyncReplaceCellContent({ ...context, content: String(min), kind: 'silent' });
  }

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const { oldTypeInfo, newTypeInfo, node, view } = change;
    const [min, max] = this.bounds(newTypeInfo.data);
    const found = this.sources.includes(oldTypeInfo.type) && numberPattern.exec(node.textContent)?.[0];
    let value = min;
    if (found) {
      value = Math.round(Number.parseFloat(found));
      value = clamp(oldTypeInfo.type === 'percent' ? value / 100 : value, min, max);
    }
    this.draw(change, Math.trunc(value), newTypeInfo.data);
    const { p } = view.state.schema.nodes;
    if (node.textContent !== String(value) || node.childCount > 1)
      this._asyncReplaceBlocks({ ...change, content: p.create(null, view.state.schema.text(String(value))) });
  }

  afterTypeConfigChange(change: TypeChange): void {
    const { node, newTypeInfo } = change;
    const [min, max] = this.bounds(newTypeInfo.data);
    const number = Number.parseFloat(node.textContent);
    const value = Number.isNaN(number) ? min : clamp(number, min, max);
    this.draw(change, Math.trunc(value), newTypeInfo.data);
    if (node.textContent !== String(value))
      this._asyncReplaceCellContent({ ...change, content: String(value) });
  }

  syncStyleToViewContainer(context: CellContext): void {
    this.show(context);
  }

  onEditableChange(change: EditableChange): void {
    this.show(change);
  }

  /** The keyboard goes on in the control. */
  onEnter(): void {
    this.viewContainer?.querySelector<HTMLElement>('[aria-checked="true"], input, button')?.focus();
  }

  protected _nodeContentChange(update: CellUpdate): void {
    this.show(update);
  }

  canTransformWithoutConfirm(_node: Node, { type }: CellTypeInfo): boolean {
    return type === 'text' || this.sources.includes(type);
  }
}

const mostDegrees = 10;

/** A row of pictures, as many of them lit as the level says. */
export class DegreeTypeBehaviorManager extends LevelBehavior {
  protected readonly sources = ['number', 'currency', 'percent', 'progressBar'];
  private drawings = 0;

  protected bounds({ maxDegree }: CellTypeData): [number, number] {
    return [0, clamp(maxDegree || 5, 1, mostDegrees)];
  }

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
      step.setAttribute('aria-checked', String(level === value));
      step.setAttribute('aria-label', `${level} / ${count}`);
      step.innerHTML = level <= value ? icon.active : icon.inActive;
      step.onclick = event => {
        event.stopPropagation();
        // The level that is lit already is switched off.
        const picked = level === value ? 0 : level;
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
  protected readonly sources = ['number', 'currency', 'percent', 'degree'];
  private slider?: HTMLInputElement;
  private figure?: HTMLElement;

  protected bounds({ min, max }: CellTypeData): [number, number] {
    return [min ?? 0, max ?? 100];
  }

  protected draw(context: CellContext, value: number, data: CellTypeData): void {
    const layer = this.viewContainer;
    if (!layer) return;
    fitLayer(layer, context.node);
    if (!this.slider) {
      this.slider = document.createElement('input');
      this.slider.type = 'range';
      this.figure = document.createElement('span');
      this.figure.className = 'progress-figure';
      layer.replaceChildren(this.slider, this.figure);
    }
    const { slider, figure } = this;
    const [min, max] = this.bounds(data);
    Object.assign(slider, { min, max, step: 1 });
    slider.value = String(value);
    slider.disabled = !context.view.editable || platform.getIsMobileClient();
    slider.setAttribute('aria-label', `${min} – ${max}`);
    figure!.textContent = String(value);
    slider.oninput = () => {
      figure!.textContent = slider.value;
    };
    slider.onchange = () => this.pick(context, Number(slider.value));
  }

  onClick({ view, getPos, node }: CellClick): void {
    const pos = getPos();
    if (!platform.getIsMobileClient() || !view.editable || pos === undefined) return;
    view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, pos)));
    const current = view.state.doc.nodeAt(pos) ?? node;
    const data = dataOf(current);
    const [min, max] = this.bounds(data);
    const progress = this.valueOf(current.textContent, data);
    showCellSliderSheet(view, getPos, { progress, max, min }, value => this.pick({ view, getPos }, value));
  }
}
