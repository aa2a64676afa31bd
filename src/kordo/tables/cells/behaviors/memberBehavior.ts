/*
 * Lets the user fill a cell with members, stored as membercapsule nodes in the cell's content. A
 * click or Enter opens a contact popup on desktop or a sheet on mobile, and both report to the
 * same onChange. That handler reads the cell afresh, combines it with the reported choice and
 * replaces the whole content in one undoable write. While a popup is known, content changes move
 * it along with the cell.
 */
import { Fragment, type Node } from 'prosemirror-model';
import { deepEqual } from '../../../../common/data/deepEqual';
import { debounce } from '../../../../common/timing/debounce';
import { platform } from '../../../base/config/platform';
import { popupHelpers } from '../../../base/editor/popupHelpers';
import { editorStore } from '../../../base/store/editorStore';
import {
  type CellClick,
  type CellContext,
  type CellUpdate,
  FocusTypeBehaviorManager,
} from './CellTypeBehavior';
import { publishCell } from './cellAwareness';
import { belowCell, isOnCellEdge, withCellSheets, withPicks } from './cellPickers';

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

/**
 * Collects the capsules at any depth in document order, with repeats. Other content, such as typed
 * text, is passed over.
 */
function membersIn(cell: Node): Member[] {
  const members: Member[] = [];
  cell.descendants(({ type, attrs: { name, avatar, uuid } }) => {
    if (type.name === 'membercapsule') members.push({ name: name ?? '', avatar, uuid });
  });
  return members;
}

export class MemberTypeBehaviorManager extends FocusTypeBehaviorManager {
  /**
   * The key of the desktop picker in the store. It stays empty until one is opened, and a mobile
   * sheet doesn't set it.
   */
  private popup = '';

  /** The cell may have grown. A picker that was closed meanwhile stays so. */
  private readonly movePicker = debounce(({ view, getPos }: CellUpdate) => {
    const picker = editorStore.getState().contact.popups[this.popup];
    if (picker) popupHelpers.updateContact(this.popup, { ...picker, ...belowCell(view, getPos()) });
  }, 200);

  onClick(click: CellClick): void {
    click.evt.stopPropagation();
    if (!isOnCellEdge(click)) this.onEnter(click);
  }

  onEnter({ node, view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const selectedOptions = membersIn(node);
    // The choice as the picker last reported it. It is passed to withPicks beside the new report
    // and the members now in the document, so it has to be renewed with each report.
    let known = selectedOptions;
    const onChange = ({ selectedOptions: picked, creatingOption }: MemberReport) => {
      const { schema, doc } = view.state;
      const at = getPos();
      const cell = at === undefined ? null : doc.nodeAt(at);
      if (!cell) return;
      const members = withPicks(membersIn(cell), known, picked, ({ uuid }) => uuid);
      known = picked;
      // Only the ids and their order are compared, so a different name or avatar alone causes no
      // write.
      const ids = (some: Member[]) => some.map(({ uuid }) => uuid);
      // Who confirms without a choice leaves the cell as it is, also with a name that was only typed.
      if (!creatingOption && deepEqual(ids(members), ids(membersIn(cell)))) return;
      const capsules = members.map(({ name, avatar, uuid }) =>
        schema.nodes.membercapsule.create({ name, avatar, uuid }),
      );
      // Text is added after the capsules only if creatingOption is an object with a name. A plain
      // string gets past the check above but adds nothing, which leaves the capsules alone in the
      // cell.
      const typed = typeof creatingOption === 'object' ? creatingOption?.name : undefined;
      const content = Fragment.from(typed ? [...capsules, schema.text(typed)] : capsules);
      this._asyncReplaceCellContent({ view, getPos, content, kind: 'undoable' });
    };
    if (platform.getIsMobileClient())
      withCellSheets(sheets => sheets.showCellMemberSheet(view, getPos, { selectedOptions }, onChange));
    else {
      // The position is asked for at each call, so the picker can tell when the cell has been
      // deleted.
      const isGone = () => getPos() === undefined;
      const picker = { defaultSelected: selectedOptions, keyWord: node.textContent, onChange, isGone };
      this.popup = popupHelpers.createContactPopup({ ...picker, ...belowCell(view, pos) });
    }
    view.dispatch(publishCell(view.state.tr.setMeta('addToHistory', false), pos));
  }

  protected _nodeContentChange(update: CellUpdate): void {
    if (this.popup) this.movePicker(update);
  }

  destroy(): void {
    // A move that is still waiting for its 200 ms would otherwise run for a destroyed cell.
    this.movePicker.cancel();
  }
}
