import type { MindMapNode } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';
import type { TreeLayout } from '../TreeLayout';
import { type HistoryActionType, type HistoryEntry, HISTORY_ACTION_TYPE as TYPE } from './historyTypes';
import { applyChanges, joinChanges, type RecordChange } from './treeChanges';

/** After these the selection goes to the node, or to the place that it has left. */
const leading: ReadonlySet<HistoryActionType> = new Set([
  ...[TYPE.ADD_CHILD_NODE, TYPE.ADD_SIBLING_NODE, TYPE.ADD_PARENT_NODE],
  ...[TYPE.DELETE_NODE, TYPE.DELETE_CURRENT_NODE, TYPE.DRAG_NODE],
  ...[TYPE.CHANGE_NODE_LINK, TYPE.CHANGE_NODE_REMARK, TYPE.DELETE_NODE_ICON],
]);

const writingOf = ({ payload }: HistoryEntry) => ('writing' in payload ? payload.writing : undefined);

/** How many steps hold what was written in one text. */
export const countWritten = (entries: Iterable<HistoryEntry>, writings: readonly unknown[]): number =>
  [...entries].filter(entry => writings.includes(writingOf(entry))).length;

/** What is stored while a text is being written belongs to the step that the first of it began. */
export function joinEntries(newest: HistoryEntry | undefined, entry: HistoryEntry): HistoryEntry | undefined {
  const writing = writingOf(entry);
  if (!newest || newest.former || !writing || writingOf(newest) !== writing) return;
  const changes = joinChanges(newest.payload.changes, entry.payload.changes);
  return { ...entry, payload: { ...entry.payload, changes } };
}

const labels = { undo: 'tab_with_repeal', redo: 'tab_with_back' };

/** The host's newer tree takes what a step does to the one in which it was made. */
function applyToNewer(
  layout: TreeLayout,
  former: NonNullable<HistoryEntry['former']>,
  step: () => void,
): void {
  const { tree, carryOver } = former;
  const before = structuredClone(tree);
  step();
  const data = carryOver(layout.data, before, tree);
  if (data === layout.data) return;
  layout.keepSteps(carryOver);
  layout.update({ data });
}

/** In the host's newer tree, only the branches that the step had put on a side change it again. */
const shareAs =
  (changes: readonly RecordChange[], side: 'before' | 'after') =>
  ({ children }: MindMapNode): void => {
    for (const { record, [side]: fields } of changes) {
      const branch = 'direction' in fields && children?.find(({ id }) => id === record.id);
      if (branch) Object.assign(branch, { direction: fields.direction });
    }
  };

/** Takes a recorded change back, or makes it again. */
export function applyEntry(layout: TreeLayout, entry: HistoryEntry, way: 'undo' | 'redo'): void {
  const { type, payload, former } = entry;
  const isUndo = way === 'undo';
  const side = isUndo ? 'before' : 'after';
  const change = () => applyChanges(payload.changes, side);
  // What concerns the whole map leaves the selection alone.
  if ('isTreeLayout' in payload) {
    change();
    const treeDirection = isUndo ? payload.prevTreeDirection : payload.currentTreeDirection;
    if (former && treeDirection) layout.changeDirection(treeDirection, shareAs(payload.changes, side));
    else
      layout.showLook({
        treeDirection,
        pathType: isUndo ? payload.prevPathType : payload.currentPathType,
        treeTheme: isUndo ? payload.prevTreeTheme : payload.currentTreeTheme,
      });
    return;
  }
  if (layout.clickedNode) layout.clickedNode = null;
  layout.dispatch('toolbarStatus', { hidden: true });
  if (layout.configs.module)
    layout.track({ action: 'note_editor_block', label: labels[way], category: 'brimleaf_mindmap' });
  const { id } = payload.data;
  const from = locate(layout.data, id);
  const index = from?.parent?.children?.indexOf(from.record) ?? 0;
  if (former) applyToNewer(layout, former, change);
  else change();
  if (leading.has(type)) layout.handler.selectStepped(id, from && { ...from, index });
  layout.update();
}
