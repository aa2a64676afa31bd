import { UndirectedGraph } from 'graphology';
import louvain from 'graphology-communities-louvain';

/** Always the same numbers, so that a graph looks the same each time it is opened. */
function fixedRandom(): () => number {
  let state = 1;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}

/** Groups the notes by their links: from each note's id to the number of its community. */
export function findCommunities(
  ids: readonly string[],
  edges: readonly { source: string; target: string }[],
): Map<string, number> {
  const graph = new UndirectedGraph();
  for (const id of ids) graph.mergeNode(id);
  for (const { source, target } of edges) if (source !== target) graph.mergeEdge(source, target);
  if (graph.size === 0) return new Map(ids.map((id, number) => [id, number]));
  return new Map(Object.entries(louvain(graph, { rng: fixedRandom() })));
}
