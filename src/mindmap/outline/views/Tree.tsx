/*
 * Draws the whole outline as nested elements, one per node, from the tree in the store. The
 * outermost component reads the store, shares platform, readonly and edition with the items
 * through a context, and attaches the listeners for reading or editing. Below it, each node draws
 * its own row and then its children, and follows its selection mark by itself, so marking a node
 * needn't draw the tree anew.
 */
import { memo, useEffect, useMemo } from 'react';
import { useSelector } from 'react-redux';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { NODE_CLASSNAME, ROOT_NODE_CLASSNAME, SELECTED_NODE_CLASSNAME } from '../constants';
import type { Edition } from '../Edition';
import { listenToReader, listenToTree } from '../gestures/listenToTree';
import type { OutlineState } from '../store/OutlineState';
import { dataSelector, isOpenNodeIconSelector, platformSelector, readonlySelector } from '../store/selectors';
import { Item } from './Item';
import { useIsSelected } from './nodeMarks';
import { Settings } from './settings';

/**
 * The assumed height of one row in pixels, used for estimates only.
 */
const rowHeight = 29;

/**
 * Starts at 1 for the node's own row. A node with two childless children counts 3, which reserves
 * 3 * 29 = 87 pixels.
 */
const countRows = ({ children }: MindMapNode): number =>
  (children ?? []).reduce((rows, child) => rows + countRows(child), 1);

/** A node's element holds its own row, then the elements of its shown children. */
const TreeNode = memo(function TreeNode({ data, depth }: { data: MindMapNode; depth: number }) {
  // The memo compares by reference: a node is drawn again when its record is another object. A
  // record changed in place would go unnoticed here.
  const { id, children } = data;
  const isRoot = depth === 1;
  const isSelected = useIsSelected(id);
  const classes = [NODE_CLASSNAME];
  if (isRoot) classes.push(ROOT_NODE_CLASSNAME);
  if (children?.length) classes.push('outline__node--open');
  if (isSelected) classes.push(SELECTED_NODE_CLASSNAME);
  return (
    <div
      id={id}
      className={classes.join(' ')}
      // What it takes until it first comes into sight.
      style={{ containIntrinsicHeight: `auto ${rowHeight * countRows(data)}px` }}
    >
      <Item data={data} depth={depth} />
      {children?.map(child => (
        <TreeNode key={child.id} data={child} depth={depth + 1} />
      ))}
    </div>
  );
});

export function Tree({ edition }: { edition: Edition }) {
  const data = useSelector(dataSelector);
  const platform = useSelector(platformSelector);
  const readonly = useSelector(readonlySelector);
  const isIconSelectorOpen = useSelector(isOpenNodeIconSelector);
  // Used as the root's key: a new value makes React build all rows from scratch instead of
  // updating them.
  const containerKey = useSelector((state: OutlineState) => state.highlightBar.searches);
  // Context consumers render again whenever the value is a new object, so it is renewed only if
  // one of its three parts changes.
  const settings = useMemo(() => ({ platform, readonly, edition }), [platform, readonly, edition]);

  // What the chosen function returns is React's cleanup, which runs before the other kind of
  // listening begins.
  useEffect(() => (readonly ? listenToReader() : listenToTree()), [readonly]);

  const classes = ['outline__tree'];
  if (isIconSelectorOpen) classes.push('outline__tree--above-icons');
  if (!readonly) classes.push('outline__tree--editable');
  return (
    <Settings value={settings}>
      <div className={classes.join(' ')}>
        <TreeNode key={containerKey} data={data} depth={1} />
      </div>
    </Settings>
  );
}
