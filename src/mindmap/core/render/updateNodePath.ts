import { setAttributes, svgElement } from '../../base/ui/svgElement';
import { generatePathByType } from '../layout/generatePathByType';
import type { LayoutLink } from '../layout/LayoutNode';
import { sizeOf } from '../layout/measureNode';
import { boxWidth } from '../layout/nodeBox';
import { DRAG_PLACEHOLDER_ID, spacingOfNonSiblingNodes, TREE_DIRECTION } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';

const { LEFT, RIGHT, ORGANIZATION, DENDRIFORM } = TREE_DIRECTION;

/** From the end of the parent's box to the near end of the child's. */
function pathOf({ source, target }: LayoutLink, layout: TreeLayout): string | undefined {
  if (target.data.id === DRAG_PLACEHOLDER_ID) return;
  const positions = layout.allPositionMap;
  const [from, to] = [positions.get(source.data.id), positions.get(target.data.id)];
  if (!from || !to) return;
  const { direction } = to;
  const { width, height } = sizeOf(source.data);
  let start = { x: from.x, y: source.y + source.ySize - spacingOfNonSiblingNodes(source) };
  let end = { x: to.x, y: to.y };
  if (direction === LEFT) {
    start = { x: from.x, y: from.y };
    end = { x: to.x, y: to.y + boxWidth(target) };
  } else if (direction === ORGANIZATION) start = { x: from.x, y: from.y + height };
  else if (direction === DENDRIFORM && source.depth === 0) start = { x: from.x - 2, y: width / 2 };
  // Only below the root does the line run down a trunk: from another node's edge its box would cover it.
  const way = direction === DENDRIFORM && source.depth > 0 ? RIGHT : direction;
  return generatePathByType(layout.pathType, { source: start, target: end, direction: way });
}

/** A line as it was last drawn: in a large map, asking the page for each takes longer than working it out. */
export interface DrawnPath {
  element: SVGPathElement;
  d?: string;
  stroke?: string;
}

/** The lines lie below every node. Each is kept as long as its child. */
export function updateNodePath(layout: TreeLayout, known: Map<string, DrawnPath>): void {
  const { links, theme, groupContainer } = layout;
  const gone = new Set(known.keys());
  for (const link of links) {
    const { id } = link.target.data;
    gone.delete(id);
    let path = known.get(id);
    if (!path) {
      path = { element: svgElement('path', { class: 'mindmap__link', fill: 'none', 'stroke-width': 2 }) };
      known.set(id, path);
      groupContainer.prepend(path.element);
    }
    const d = pathOf(link, layout) ?? '';
    const stroke = link.target.color ?? theme.PATH.color;
    if (path.d === d && path.stroke === stroke) continue;
    Object.assign(path, { d, stroke });
    setAttributes(path.element, { d, stroke });
  }
  for (const id of gone) {
    known.get(id)?.element.remove();
    known.delete(id);
  }
}
