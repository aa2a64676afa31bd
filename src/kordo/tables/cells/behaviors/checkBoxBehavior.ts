import { Fragment } from 'prosemirror-model';
import { asUndoStep } from '../../../base/commands/undoSteps';
import type { CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { leavesIn } from '../cellValues';
import { type CellContext, CellTypeBehavior, type EditableChange } from './CellTypeBehavior';
import { writeSoon } from './cellWrites';

export class CheckBoxTypeBehaviorManager extends CellTypeBehavior {
  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    this.addBox(context);
  }

  /** While the note could only be read, the cell got none. */
  onEditableChange(change: EditableChange): void {
    if (change.editable) this.addBox(change);
  }

  /** The box goes before what a stored cell holds without one: looking at a note takes nothing from it. */
  private addBox({ view, getPos, node }: CellContext): void {
    const { p, todo } = view.state.schema.nodes;
    const hasBox = (cell: typeof node) => leavesIn(cell).some(({ type }) => type === todo);
    if (hasBox(node)) return;
    writeSoon(view, {
      kind: 'silent',
      getPos,
      apply(tr, pos, cell) {
        if (hasBox(cell)) return;
        const box = Fragment.from(todo.create({ checked: false }));
        if (cell.firstChild!.type === p) tr.insert(pos + 2, box);
        else tr.insert(pos + 1, p.create(null, box));
      },
    });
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
}
