import { setAttributes, svgElement } from '../../base/ui/svgElement';
import { generatePathByType } from '../layout/generatePathByType';
import type { LayoutLink } from '../layout/LayoutNode';
import { sizeOf } from '../layout/measureNode';
import { boxWidth } from '../layout/nodeBox';
import { DRAG_PLACEHOLDER_ID, spacingOfNonSiblingNodes, TREE_DIRECTION } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';

const { LEFT, ORGANIZATION, DENDRIFORM } = TREE_DIRECTION;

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
  return generatePathByType(layout.pathType, { source: start, target: end, direction });
}

/** The lines lie below every node. They are drawn anew in their order; each is kept as long as its child. */
export function updateNodePath(layout: TreeLayout, known: Map<string, SVGPathElement>): void {
  const { links, theme, groupContainer } = layout;
  const gone = new Set(known.keys());
  for (const link of links) {
    const { id } = link.target.data;
    gone.delete(id);
    let path = known.get(id);
    if (!path) {
      path = svgElement('path', { class: 'mindmap__link', fill: 'none', 'stroke-width': 2 });
      known.set(id, path);
      groupContainer.prepend(path);
    }
    setAttributes(path, { d: pathOf(link, layout) ?? '', stroke: link.target.color ?? theme.PATH.color });
  }
  for (const id of gone) {
    known.get(id)?.remove();
    known.delete(id);
  }
}
