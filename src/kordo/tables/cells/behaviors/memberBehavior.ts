import { Fragment, type Node } from 'prosemirror-model';
import { debounce } from '../../../../common/timing/debounce';
import { platform } from '../../../base/config/platform';
import { popupHelpers } from '../../../base/editor/popupHelpers';
import { showCellMemberSheet } from '../cellSheets';
import type { CellTypeInfo } from '../cellTypes';
import {
  type CellClick,
  type CellContext,
  type CellUpdate,
  FocusTypeBehaviorManager,
  hasNode,
  type TypeChange,
} from './CellTypeBehavior';
import { publishCell } from './cellAwareness';
import { belowCell } from './selectBehavior';

export interface Member {
  uuid: string;
  name: string;
  avatar?: string;
}

export interface MemberReport {
  selectedOptions: Member[];
  creatingOption?: { name: string } | string | null;
  isAddOption?: boolean;
}

export function membersIn(cell: Node): Member[] {
  const members: Member[] = [];
  cell.descendants(({ type, attrs: { name, avatar, uuid } }) => {
    if (type.name === 'membercapsule') members.push({ name, avatar, uuid });
  });
  return members;
}

export class MemberTypeBehaviorManager extends FocusTypeBehaviorManager {
  private popup = '';
  private picker: Record<string, any> = {};

  private readonly movePicker = debounce(({ view, getPos }: CellUpdate) => {
    const place = belowCell(view, getPos());
    if (place) popupHelpers.updateContact(this.popup, { ...this.picker, ...place });
  }, 200);

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const { node } = change;
    if (node.childCount > 1 || node.firstChild!.content.size > 0) this._asyncEmptyCellContent(change);
  }

  onClick(click: CellClick): void {
    click.evt.stopPropagation();
    this.onEnter(click);
  }

  onEnter({ node, view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const current = view.state.doc.nodeAt(pos) ?? node;
    const selectedOptions = membersIn(current);
    const onChange = ({ selectedOptions: members, creatingOption }: MemberReport) => {
      this.picker = { ...this.picker, defaultSelected: members, keyWord: '' };
      const { schema } = view.state;
      const picked = members.map(({ name, avatar, uuid }) =>
        schema.nodes.membercapsule.create({ name, avatar, uuid }),
      );
      const typed = typeof creatingOption === 'object' ? creatingOption?.name : undefined;
      const content = Fragment.from(typed ? [...picked, schema.text(typed)] : picked);
      this._asyncReplaceCellContent({ view, getPos, content, kind: 'undoable' });
    };
    if (platform.getIsMobileClient()) showCellMemberSheet(view, getPos, { selectedOptions }, onChange);
    else {
      this.picker = { defaultSelected: selectedOptions, keyWord: current.textContent, onChange };
      this.popup = popupHelpers.createContactPopup({ ...this.picker, ...belowCell(view, pos) });
    }
    view.dispatch(publishCell(view.state.tr.setMeta('addToHistory', false), pos));
  }

  protected _nodeContentChange(update: CellUpdate): void {
    if (this.popup) this.movePicker(update);
  }

  destroy(): void {
    this.movePicker.cancel();
  }

  isEmpty(node: Node): boolean {
    return !hasNode(node, 'membercapsule');
  }

  canTransformWithoutConfirm(node: Node, { type }: CellTypeInfo): boolean {
    return this.isEmpty(node) || type === 'text';
  }
}
