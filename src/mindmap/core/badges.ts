import type { MindMapNode } from '../base/tree/treeRecord';
import { REMARK_ICON, URL_ICON } from './layoutConstants';
import { type RenderTask, TASK_TYPE } from './render/renderTasks';
import type { NodeStyle } from './themes/TreeTheme';

export const isFilled = (record: object | undefined | null): boolean =>
  Boolean(record && Object.keys(record).length > 0);

/** A small picture at a node's right end that says what the node carries. */
export interface Badge {
  /** The node has the badge when this field holds something. What the pointer does there goes by it too. */
  field: 'relatedUrl' | 'remark';
  className: string;
  /** The room that it takes in the node's box. */
  width: number;
  picture(style: NodeStyle, data: MindMapNode): string;
  task: RenderTask['type'];
}

/** From the outside in. Measuring, drawing and the pointer's gestures all go by this list. */
export const badges: readonly Badge[] = [
  {
    field: 'remark',
    className: 'node__remark-icon',
    width: REMARK_ICON.WIDTH,
    picture: ({ nodeIcon }) => nodeIcon.remark,
    task: TASK_TYPE.UPDATE_NODE_REMARK,
  },
  {
    field: 'relatedUrl',
    className: 'node__link-icon',
    width: URL_ICON.WIDTH,
    picture: ({ nodeIcon }, { relatedUrl }) => (relatedUrl?.type === 'link' ? nodeIcon.link : nodeIcon.note),
    task: TASK_TYPE.UPDATE_NODE_LINK,
  },
];

/** What the node's badges take, up to the given one. */
export function badgesWidth(data: MindMapNode, last?: Badge): number {
  const counted = last ? badges.slice(0, badges.indexOf(last) + 1) : badges;
  return counted.reduce((sum, { field, width }) => sum + (isFilled(data[field]) ? width : 0), 0);
}
