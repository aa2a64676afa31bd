import { memo, useEffect, useMemo, useRef } from 'react';
import { useSelector } from 'react-redux';
import { PLATFORM } from '../../core/constants/pageConstants';
import type { MindMapNode } from '../../core/tree/treeRecord';
import { NODE_CLASSNAME, ROOT_NODE_CLASSNAME, SELECTED_NODE_CLASSNAME } from '../constants';
import { listenToTree } from '../gestures/listenToTree';
import { deleteInitialCreationFlag } from '../store/actions';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { Item } from './Item';
import { Settings } from './settings';

/** A node's element holds its own row, then the elements of its shown children. */
const TreeNode = memo(function TreeNode({ data, depth }: { data: MindMapNode; depth: number }) {
  const { id, children, isFolded } = data;
  const isRoot = depth === 1;
  const isSelected = useSelector((state: OutlineState) =>
    isRoot ? state.isAllNodesSelected : state.selectedGroup.has(id),
  );
  const classes = [NODE_CLASSNAME];
  if (isRoot) classes.push(ROOT_NODE_CLASSNAME);
  if (isSelected) classes.push(SELECTED_NODE_CLASSNAME);
  return (
    <div id={id} className={classes.join(' ')}>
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

export function Tree() {
  const data = useSelector((state: OutlineState) => state.data);
  const platform = useSelector((state: OutlineState) => state.platform);
  const readonly = useSelector((state: OutlineState) => state.readonly);
  const isIconSelectorOpen = useSelector((state: OutlineState) => state.isOpenNodeIconSelector);
  const settings = useMemo(() => ({ platform, readonly }), [platform, readonly]);

  useReports(data);
  useEffect(() => (readonly ? undefined : listenToTree()), [readonly]);
  useEffect(() => {
    document.documentElement.classList.toggle('iosFixed', platform === PLATFORM.IOS);
  }, [platform]);

  return (
    <Settings value={settings}>
      <div className={`outline__tree${isIconSelectorOpen ? ' outline__tree--above-icons' : ''}`}>
        <TreeNode data={data} depth={1} />
      </div>
    </Settings>
  );
}
