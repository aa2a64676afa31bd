import { memo, useEffect, useMemo, useRef } from 'react';
import { useSelector } from 'react-redux';
import { debounce } from '../../../common/timing/debounce';
import { PLATFORM } from '../../base/pageConstants';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { NODE_CLASSNAME, ROOT_NODE_CLASSNAME, SELECTED_NODE_CLASSNAME } from '../constants';
import type { Edition } from '../Edition';
import { listenToTree } from '../gestures/listenToTree';
import { toDataUrl } from '../picture/drawOutline';
import { changeImgBase64, deleteInitialCreationFlag } from '../store/actions';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { Item } from './Item';
import { useIsSelected } from './nodeMarks';
import { Settings } from './settings';

const rowHeight = 29;

const countRows = ({ children, isFolded }: MindMapNode): number =>
  (isFolded ? [] : (children ?? [])).reduce((rows, child) => rows + countRows(child), 1);

/** A node's element holds its own row, then the elements of its shown children. */
const TreeNode = memo(function TreeNode({ data, depth }: { data: MindMapNode; depth: number }) {
  const { id, children, isFolded } = data;
  const isRoot = depth === 1;
  const isSelected = useIsSelected(id);
  const classes = [NODE_CLASSNAME];
  if (isRoot) classes.push(ROOT_NODE_CLASSNAME);
  else if (!isFolded && children?.length) classes.push('outline__node--parent');
  if (isSelected) classes.push(SELECTED_NODE_CLASSNAME);
  return (
    <div
      id={id}
      className={classes.join(' ')}
      // What it takes until it first comes into sight.
      style={{ containIntrinsicHeight: `auto ${rowHeight * countRows(data)}px` }}
    >
      <Item data={data} depth={depth} />
      {!isFolded && children?.map(child => <TreeNode key={child.id} data={child} depth={depth + 1} />)}
    </div>
  );
});

/** Tells the page what became of the tree. */
function useReports(data: MindMapNode): void {
  const previous = useRef<MindMapNode>(undefined);
  const counted = useRef<number>(undefined);
  useEffect(() => {
    const { eventManager, nodeAmount } = appStore.getState();
    if (!previous.current) {
      eventManager?.dispatch('mounted');
      eventManager?.dispatch('triggerPopupNotify');
    } else if (previous.current !== data) {
      if (counted.current !== undefined && counted.current !== nodeAmount)
        eventManager?.dispatch('mindMappingAnalytics', {
          action: 'node_statistics',
          label: String(nodeAmount),
          category: 'mindmap_outline',
        });
      // Taking the mark of a new document away is a change that reports itself.
      if ('initCreated' in data) appStore.dispatch(deleteInitialCreationFlag());
      else eventManager?.dispatch('updated');
    }
    counted.current = nodeAmount;
    previous.current = data;
  }, [data]);
}

const savePicture = debounce(async () => {
  // Without a new picture the note keeps the one it has.
  const picture = await toDataUrl().catch(() => '');
  if (picture && appStore.getState().module) appStore.dispatch(changeImgBase64(picture));
}, 1000);

/** A note shows the outlines in it as pictures; no one else asks for them. */
function usePicture(...changes: unknown[]): void {
  const isInNote = useSelector((state: OutlineState) => state.module);
  useEffect(() => {
    if (isInNote) savePicture();
  }, [isInNote, ...changes]);
}

export function Tree({ edition }: { edition: Edition }) {
  const data = useSelector((state: OutlineState) => state.data);
  const platform = useSelector((state: OutlineState) => state.platform);
  const readonly = useSelector((state: OutlineState) => state.readonly);
  const isIconSelectorOpen = useSelector((state: OutlineState) => state.isOpenNodeIconSelector);
  const searches = useSelector((state: OutlineState) => state.highlightBar.searches);
  const settings = useMemo(() => ({ platform, readonly, edition }), [platform, readonly, edition]);

  const resources = useSelector((state: OutlineState) => state.resourcesBaseUrlList);

  useReports(data);
  usePicture(data, resources);
  useEffect(() => (readonly ? undefined : listenToTree()), [readonly]);
  useEffect(() => {
    document.documentElement.classList.toggle('iosFixed', platform === PLATFORM.IOS);
  }, [platform]);

  return (
    <Settings value={settings}>
      <div className={`outline__tree${isIconSelectorOpen ? ' outline__tree--above-icons' : ''}`}>
        <TreeNode key={searches} data={data} depth={1} />
      </div>
    </Settings>
  );
}
