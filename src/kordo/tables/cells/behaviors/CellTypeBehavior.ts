import { Fragment, type Node } from 'prosemirror-model';
import type { Decoration, EditorView } from 'prosemirror-view';
import { deepEqual } from '../../../../common/data/deepEqual';
import { editorStore } from '../../../base/store/editorStore';
import { SetAttrsStep } from '../../../base/views/SetAttrsStep';
import type { CellTypeInfo } from '../cellTypes';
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

export const typeOf = (node: Node): string => node.attrs.typeInfo?.type ?? 'text';

export const dataOf = (node: Node): CellTypeInfo['data'] => node.attrs.typeInfo?.data ?? {};

export function hasNode(node: Node, ...types: string[]): boolean {
  let isFound = false;
  node.descendants(({ type }) => {
    isFound ||= types.includes(type.name);
    return !isFound;
  });
  return isFound;
}

/** What a cell of a type does: how its value is checked, drawn, picked and carried over from another type. */
export class CellTypeBehavior {
  constructor(
    protected readonly verifyTip: HTMLElement | null = null,
    protected readonly viewContainer: HTMLElement | null = null,
  ) {}

  create({ typeInfo, node, view, getPos }: CellContext & { typeInfo: CellTypeInfo }): void {
    if (!node.attrs.createTime && view.editable) {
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

  afterTransformType({ newTypeInfo }: TypeChange): void {
    this._updateCellUIStatus(newTypeInfo);
  }

  afterTypeConfigChange(_change: TypeChange): void {}
  syncStyleToViewContainer(_context: CellContext): void {}
  onClick(_click: CellClick): void {}
  onEnter(_context: Omit<CellContext, 'decos'>): void {}
  onEditableChange(_change: EditableChange): void {}
  destroy(): void {}

  isEmpty(node: Node): boolean {
    return node.textContent === '' && node.childCount === 1;
  }

  /** Whether a cell loses nothing when its column gets the type. */
  canTransformWithoutConfirm(node: Node, _newTypeInfo: CellTypeInfo): boolean {
    return this.isEmpty(node);
  }

  protected _updateCellUIStatus({ type }: CellTypeInfo): void {
    this.verifyTip?.classList.remove('show');
    this.viewContainer?.classList.toggle('show', !!getCellTypeRecord(type)?.needViewContainer);
  }

  protected _asyncSetNodeMarkup({
    view,
    getPos,
    attrs,
    kind = 'follow-up',
  }: Pick<CellContext, 'view' | 'getPos'> & { attrs: object; kind?: WriteKind }): void {
    writeSoon(view, {
      kind,
      getPos,
      apply: (tr, pos, cell) => tr.step(new SetAttrsStep(pos, { ...cell.attrs, ...attrs })),
    });
  }

  /** Puts inline content into the cell's one paragraph. */
  protected _asyncReplaceCellContent({
    view,
    getPos,
    content,
    kind = 'follow-up',
  }: Pick<CellContext, 'view' | 'getPos'> & { content: Fragment | string; kind?: WriteKind }): void {
    const inline = typeof content === 'string' ? textFragment(view.state, content) : content;
    writeSoon(view, { kind, getPos, apply: (tr, pos, cell) => replaceText(tr, pos, cell, inline) });
  }

  /** Replaces all blocks of the cell. */
  protected _asyncReplaceBlocks({
    view,
    getPos,
    content,
    kind = 'follow-up',
  }: Pick<CellContext, 'view' | 'getPos'> & { content: Node | readonly Node[]; kind?: WriteKind }): void {
    writeSoon(view, {
      kind,
      getPos,
      apply: (tr, pos, cell) => tr.replaceWith(pos + 1, pos + 1 + cell.content.size, Fragment.from(content)),
    });
  }

  protected _asyncEmptyCellContent({ view, getPos }: Pick<CellContext, 'view' | 'getPos'>): void {
    this._asyncReplaceBlocks({ view, getPos, content: view.state.schema.nodes.p.create() });
  }
}

/** Shows the cell's value while the caret is elsewhere, and what was typed while it is in the cell. */
export class FocusTypeBehaviorManager extends CellTypeBehavior {
  protected _focus({ node }: CellUpdate): void {
    if (getCellTypeRecord(typeOf(node))?.needViewContainer) this.viewContainer?.classList.remove('show');
  }

  protected _blur({ node }: CellUpdate): void {
    if (getCellTypeRecord(typeOf(node))?.needViewContainer) this.viewContainer?.classList.add('show');
  }
}
