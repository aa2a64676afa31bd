import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import { deepEqual } from '../../../common/data/deepEqual';
import type { Untie } from '../../../common/note/NoteLife';
import { noteLives } from '../../base/editor/noteLives';
import { textColorOn } from '../../base/tables/cellPalette';
import { type CellTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findCellById } from '../../base/tables/tableFinders';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';
import { beginAt } from '../../base/writer/beginAt';
import type { CellContext, CellTypeBehavior, TypeChange } from './behaviors/CellTypeBehavior';
import { cellBehaviors } from './behaviors/cellBehaviors';
import { alignContent } from './behaviors/cellDisplay';
import { writeSoon } from './behaviors/cellWrites';
import type { CellTypeRecord } from './cellTypes';
import { holdsMore, recordOf } from './cellValues';

const styleAttributes = ['textAlign', 'verticalAlign', 'backgroundColor'];

/** One cell of a smart table. What is particular to its type is its behaviour's business. */
export class SmartTableCellView implements NodeView {
  readonly dom = document.createElement('td');
  readonly contentDOM = document.createElement('div');
  private viewContainer: HTMLElement | null = null;
  private verifyTip: HTMLElement | null = null;
  private dataTypeManager: CellTypeRecord;
  private dataTypeBehaviorManager: CellTypeBehavior | null = null;
  private initialized = false;
  private destroyed = false;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    public decos: readonly Decoration[],
  ) {
    this.dataTypeManager = recordOf(node);
    this.contentDOM.className = 'contentDOM';
    this.dom.className = this.dataTypeManager.type;
    this.dom.append(this.contentDOM);
    this.styleCell();
    this.uncover();
    if (!this.dataTypeManager.canInput) this.dom.contentEditable = 'false';
    this.dom.addEventListener('click', this.onClick);
    if (this.dataTypeManager.deferredRender) VisibilityObserver.observe(this.dom, () => this._init());
    else this._init();
  }

  private get context(): CellContext {
    const { node, view, getPos, decos } = this;
    return { node, view, getPos, decos };
  }

  /**
   * For what is picked later, which belongs to the cell that was clicked. When its row is moved or deleted, this view
   * goes, or shows a cell of the next row.
   */
  private get clicked(): CellContext {
    const { context, view, getPos } = this;
    const { blockId } = this.node.attrs;
    return {
      ...context,
      getPos() {
        const pos = getPos();
        const { doc } = view.state;
        const isHere = pos !== undefined && doc.nodeAt(pos)?.attrs.blockId === blockId;
        return isHere || !blockId ? pos : findCellById(doc, blockId);
      },
    };
  }

  private styleCell(): void {
    const { dom } = this;
    const { attrs } = this.node;
    dom.style.backgroundColor = attrs.backgroundColor ?? '';
    dom.style.color = attrs.color || textColorOn(attrs.backgroundColor);
    alignContent(dom, this.node);
    if (dom.colSpan !== attrs.colspan) dom.colSpan = attrs.colspan;
    if (dom.rowSpan !== attrs.rowspan) dom.rowSpan = attrs.rowspan;
  }

  /** The layer that shows the cell's value mustn't hide what else there is. */
  private uncover(): void {
    const { node } = this;
    this.dom.classList.toggle('holds-more', recordOf(node).needViewContainer && holdsMore(node));
  }

  private layer(className: string): HTMLElement {
    const layer = document.createElement('div');
    layer.className = className;
    layer.contentEditable = 'false';
    this.dom.append(layer);
    return layer;
  }

  private createBehavior(typeInfo: CellTypeInfo): void {
    const { type, needViewContainer, needVerify } = this.dataTypeManager;
    if (needViewContainer) this.viewContainer ??= this.layer('viewContainer');
    if (needVerify) this.verifyTip ??= this.layer('verifyTip');
    this.dataTypeBehaviorManager = new cellBehaviors[type](this.verifyTip, this.viewContainer);
    this.dataTypeBehaviorManager.create({ ...this.context, typeInfo });
  }

  private _init(): void {
    if (this.initialized || this.destroyed) return;
    this.initialized = true;
    VisibilityObserver.unobserve(this.dom);
    this.untie = noteLives.current.access.onChange(this.onAccessChange);
    this.createBehavior(typeInfoOf(this.node));
    this.dataTypeBehaviorManager?.syncStyleToViewContainer(this.context);
  }

  private readonly onClick = (evt: MouseEvent): void => {
    // A busy browser tells of cells in sight long after they can be clicked.
    this._init();
    const selectsCells = evt.shiftKey || evt.ctrlKey || evt.metaKey;
    if (this.view.endDragSmartTableColumn || selectsCells) return;
    if (!this.dataTypeManager.canInput) this.takeCaret(evt.target as Element);
    this.dataTypeBehaviorManager?.onClick({ evt, ...this.clicked });
  };

  /** Beside a value that isn't typed the browser puts the caret into the next cell, which Delete would change. */
  private takeCaret(pressed: Element): void {
    const { view, node } = this;
    const { selection, doc, tr } = view.state;
    const pos = this.getPos();
    if (!view.editable || pos === undefined) return;
    // Who writes elsewhere goes on there.
    if (pressed.closest('input, button, vq-todo')) {
      beginAt(this);
      return;
    }
    const isHere = selection.from > pos && selection.to < pos + node.nodeSize;
    if (!isHere && node.firstChild?.isTextblock)
      view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(pos + 2))).setMeta('addToHistory', false));
  }

  private untie?: Untie;
  private readonly onAccessChange = (): void => {
    this.dataTypeBehaviorManager?.onEditableChange({ ...this.context, editable: this.view.editable });
  };

  _onEnter(): void {
    this._init();
    this.dataTypeBehaviorManager?.onEnter(this.clicked);
  }

  update(node: Node, decos: readonly Decoration[]): boolean {
    if (this.destroyed || node.type !== this.node.type) return false;
    const before = { node: this.node, decos: this.decos };
    const [oldTypeInfo, newTypeInfo] = [typeInfoOf(before.node), typeInfoOf(node)];
    const isOtherType = oldTypeInfo.type !== newTypeInfo.type;
    // A column that is converted keeps its elements; any other cell of another type is built anew.
    if (isOtherType && !node.attrs.changeType) return false;
    this.node = node;
    this.decos = decos;
    if (node !== before.node) {
      this.uncover();
      if (node.attrs.changeType) this.clearChangeMark();
      const change = { ...this.context, oldTypeInfo, newTypeInfo };
      if (isOtherType) this.convert(change);
      else if (oldTypeInfo !== newTypeInfo && !deepEqual(oldTypeInfo, newTypeInfo))
        this.dataTypeBehaviorManager?.afterTypeConfigChange(change);
    }
    this.dataTypeBehaviorManager?.update({ ...this.context, context: before });
    if (node.attrs !== before.node.attrs) {
      this.styleCell();
      const isRestyled = styleAttributes.some(name => node.attrs[name] !== before.node.attrs[name]);
      if (this.initialized && isRestyled)
        this.dataTypeBehaviorManager?.syncStyleToViewContainer(this.context);
    }
    return true;
  }

  private clearChangeMark(): void {
    writeSoon(this.view, {
      kind: 'silent',
      getPos: this.getPos,
      apply: (tr, pos, cell) => cell.attrs.changeType && tr.setNodeAttribute(pos, 'changeType', false),
    });
  }

  private convert(change: TypeChange): void {
    this.dataTypeBehaviorManager?.beforeTransformType(change);
    this.dataTypeBehaviorManager?.destroy();
    this.dom.classList.remove(this.dataTypeManager.type);
    this.dataTypeManager = recordOf(change.node);
    this.dom.classList.add(this.dataTypeManager.type);
    if (this.dataTypeManager.canInput) this.dom.removeAttribute('contenteditable');
    else this.dom.contentEditable = 'false';
    if (this.initialized) this.createBehavior(change.newTypeInfo);
    else if (!this.dataTypeManager.deferredRender) this._init();
    this.dataTypeBehaviorManager?.afterTransformType(change);
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    return type !== 'selection' && !this.contentDOM.contains(target);
  }

  /** The right button opens the cell's menu, also over a control, and a file can be dropped there. */
  stopEvent(event: Event): boolean {
    const { target } = event;
    return (
      (event as MouseEvent).button !== 2 &&
      !(event instanceof DragEvent) &&
      target instanceof Element &&
      !!this.viewContainer?.contains(target) &&
      target.matches('input, button, button *')
    );
  }

  destroy(): void {
    this.dataTypeBehaviorManager?.destroy();
    this.destroyed = true;
    this.dataTypeBehaviorManager = null;
    this.dom.removeEventListener('click', this.onClick);
    this.untie?.();
    VisibilityObserver.unobserve(this.dom);
  }
}
