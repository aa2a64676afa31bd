import type { Node } from 'prosemirror-model';
import { asUndoStep } from '../../../base/commands/undoSteps';
import type { CellTypeInfo } from '../cellTypes';
import {
  type CellContext,
  CellTypeBehavior,
  type CellUpdate,
  hasNode,
  type TypeChange,
} from './CellTypeBehavior';
import type { WriteKind } from './cellWrites';

export class CheckBoxTypeBehaviorManager extends CellTypeBehavior {
  private putBox(context: CellContext, kind: WriteKind): void {
    const { p, todo } = context.view.state.schema.nodes;
    this._asyncReplaceBlocks({ ...context, content: p.create(null, todo.create({ checked: false })), kind });
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    if (!hasNode(context.node, 'todo') && context.view.editable) this.putBox(context, 'silent');
  }

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    this.putBox(change, 'follow-up');
  }

  protected _nodeContentChange(update: CellUpdate): void {
    if (!hasNode(update.node, 'todo') && update.view.editable) this.putBox(update, 'follow-up');
  }

  /** Ticks the box, or takes the tick away. */
  onEnter({ view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    const cell = pos === undefined ? null : view.state.doc.nodeAt(pos);
    if (!cell || !view.editable) return;
    cell.descendants((node, offset) => {
      if (node.type.name !== 'todo') return true;
      const { tr } = view.state;
      view.dispatch(asUndoStep(tr.setNodeAttribute(pos! + 1 + offset, 'checked', !node.attrs.checked)));
      return false;
    });
  }

  canTransformWithoutConfirm(_node: Node, { type }: CellTypeInfo): boolean {
    return type === 'text';
  }
}
