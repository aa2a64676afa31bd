import type { Fragment, Node } from 'prosemirror-model';
import type { Decoration, EditorView } from 'prosemirror-view';
import { deepEqual } from '../../../../common/data/deepEqual';
import { canWrite } from '../../../base/editor/noteLives';
import { editorStore } from '../../../base/store/editorStore';
import type { CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { recordOf } from '../cellValues';
import { getCellTypeRecord } from '../smartTableFormats';
import { replaceText, textFragment, type WriteKind, writeSoon } from './cellWrites';

export interface CellContext {
  node: Node;
  view: EditorView;
  getPos: () => number | undefined;
  decos: readonly Decoration[];
}

export interface TypeChange extends CellContext {
  oldTypeInfo: CellTypeInfo;
  newTypeInfo: CellTypeInfo;
}

export interface CellUpdate extends CellContext {
  /** The cell as it was. */
  context: { node: Node; decos: readonly Decoration[] };
}

export interface CellClick extends Omit<CellContext, 'decos'> {
  evt: MouseEvent;
}

export interface EditableChange extends CellContext {
  editable: boolean;
}

const hasCaret = (decos: readonly Decoration[]) => decos.some(({ spec }) => spec.focusing);

/** What a cell of a type does: how its value is checked, drawn and picked. */
export class CellTypeBehavior {
  constructor(
    protected readonly verifyTip: HTMLElement | null = null,
    protected readonly viewContainer: HTMLElement | null = null,
  ) {}

  create({ typeInfo, node, view, getPos }: CellContext & { typeInfo: CellTypeInfo }): void {
    // Not while the note is opening: what nobody has touched stays as it was stored.
    if (!node.attrs.createTime && canWrite()) {
      const { userID } = editorStore.getState().user;
      const attrs = { createTime: String(Date.now()), createMember: userID ? String(userID) : null };
      this._asyncSetNodeMarkup({ view, getPos, attrs, kind: 'silent' });
    }
    this._updateCellUIStatus(typeInfo);
  }

  update(update: CellUpdate): void {
    const { node, decos, context } = update;
    const [had, has] = [hasCaret(context.decos), hasCaret(decos)];
    if (had && !has) this._blur(update);
    if (!had && has) this._focus(update);
    if (node === context.node) return;
    if (!deepEqual(node.attrs.cellValue, context.node.attrs.cellValue)) this._cellValueChange(update);
    if (!node.content.eq(context.node.content)) this._nodeContentChange(update);
  }

  protected _focus(_update: CellUpdate): void {}
  protected _blur(_update: CellUpdate): void {}
  protected _cellValueChange(_update: CellUpdate): void {}
  protected _nodeContentChange(_update: CellUpdate): void {}

  /** The cell has got another type, and its content with it; the layers are left clean for the next behaviour. */
  beforeTransformType(_change: TypeChange): void {
    this.viewContainer?.replaceChildren();
    this.viewContainer?.removeAttribute('role');
  }

  afterTransformType(change: TypeChange): void {
    this.syncStyleToViewContainer(change);
  }

  afterTypeConfigChange(change: TypeChange): void {
    this.syncStyleToViewContainer(change);
  }

  syncStyleToViewContainer(_context: CellContext): void {}
  onClick(_click: CellClick): void {}
  onEnter(_context: Omit<CellContext, 'decos'>): void {}
  onEditableChange(_change: EditableChange): void {}
  destroy(): void {}

  protected _updateCellUIStatus({ type }: CellTypeInfo): void {
    this.verifyTip?.classList.remove('show');
    this.viewContainer?.classList.toggle('show', !!getCellTypeRecord(type)?.needViewContainer);
  }

  protected _asyncSetNodeMarkup({
    view,
    getPos,
    attrs,
    kind,
  }: Pick<CellContext, 'view' | 'getPos'> & { attrs: object; kind: WriteKind }): void {
    writeSoon(view, {
      kind,
      getPos,
      apply(tr, pos) {
        for (const [name, value] of Object.entries(attrs)) tr.setNodeAttribute(pos, name, value);
      },
    });
  }

  /** Puts inline content into the cell's one paragraph. */
  protected _asyncReplaceCellContent({
    view,
    getPos,
    content,
    kind,
  }: Pick<CellContext, 'view' | 'getPos'> & { content: Fragment | string; kind: WriteKind }): void {
    const inline = typeof content === 'string' ? textFragment(view.state, content) : content;
    writeSoon(view, { kind, getPos, apply: (tr, pos, cell) => replaceText(tr, pos, cell, inline) });
  }
}

/** Shows the cell's value while the caret is elsewhere, and what was typed while it is in the cell. */
export class FocusTypeBehaviorManager extends CellTypeBehavior {
  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    if (hasCaret(context.decos)) this._focus(context);
  }

  protected _focus({ node }: CellContext): void {
    if (recordOf(node).needViewContainer) this.viewContainer?.classList.remove('show');
  }

  protected _blur({ node }: CellContext): void {
    if (recordOf(node).needViewContainer) this.viewContainer?.classList.add('show');
  }
}
