import { EdgeType, type GraphData, type GraphEdge, hasEdgeType } from '../base/graphTypes';

/** Names the pair of notes that an edge joins, in its direction. */
export const pairKey = (edge: GraphEdge) => `${edge.sourceNodeGuid}/${edge.destinationNodeGuid}`;
export const reversePairKey = (edge: GraphEdge) => `${edge.destinationNodeGuid}/${edge.sourceNodeGuid}`;

/**
 * Drops links to notes that aren't there, recommendations for notes that are linked already, and
 * the second of two opposite links, which the first then stands for.
 */
export function dedupeGraphEdges(data: GraphData): GraphData & Required<Pick<GraphData, 'nodes' | 'edges'>> {
  if (!Array.isArray(data.nodes)) data.nodes = [];
  if (!Array.isArray(data.edges)) data.edges = [];

  const guids = new Set(data.nodes.map(node => node.nodeGuid));
  const solidPairs = new Set<string>();
  const known = data.edges.filter(edge => {
    if (hasEdgeType(edge, EdgeType.SolidLine) && !solidPairs.has(reversePairKey(edge)))
      solidPairs.add(pairKey(edge));
    return guids.has(edge.sourceNodeGuid) && guids.has(edge.destinationNodeGuid);
  });

  const seen = new Map<string, GraphEdge>();
  const edges = known.filter(edge => {
    const key = pairKey(edge);
    const reverseKey = reversePairKey(edge);
    if (hasEdgeType(edge, EdgeType.DashLine) && (solidPairs.has(key) || solidPairs.has(reverseKey)))
      return false;
    const opposite = seen.get(reverseKey);
    if (opposite) {
      opposite.hasReverseLink = true;
      return false;
    }
    seen.set(key, edge);
    return true;
  });
  return { ...data, nodes: data.nodes, edges };
}
