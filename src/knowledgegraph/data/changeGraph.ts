import type { GraphEdge, GraphNode } from '../base/graphTypes';
import { pairKey, reversePairKey } from './dedupeGraphEdges';

/**
 * Gives the first edge between the two notes of `changed` its new type, and its direction with it.
 * Nothing when there is no such edge, or when it has that type already.
 */
export function changeEdgeType<Edge extends GraphEdge>(
  edges: readonly Edge[],
  changed: GraphEdge,
): Edge | undefined {
  const key = pairKey(changed);
  const edge = edges.find(candidate => pairKey(candidate) === key || reversePairKey(candidate) === key);
  if (!edge || Number(edge.edgeType) === Number(changed.edgeType)) return undefined;
  delete edge.hasReverseLink;
  edge.edgeType = changed.edgeType;
  if (pairKey(edge) !== key) {
    [edge.source, edge.target] = [edge.target, edge.source];
    edge.sourceNodeGuid = changed.sourceNodeGuid;
    edge.destinationNodeGuid = changed.destinationNodeGuid;
  }
  return edge;
}

/** Gives the notes their new titles; returns those that got one. */
export function changeTitles<Node extends GraphNode>(
  nodes: readonly Node[],
  titles: Readonly<Record<string, string>>,
): Node[] {
  return nodes.filter(node => {
    const title = Object.hasOwn(titles, node.nodeGuid) && titles[node.nodeGuid];
    if (title) node.nodeTitle = title;
    return Boolean(title);
  });
}
