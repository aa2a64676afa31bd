import { trackError } from '../base/analytics';
import type { GraphData } from '../base/graphTypes';

/** Prepares the host's record for drawing, in place. Null when there is nothing to draw. */
export function parseGraphData(data: GraphData | null | undefined): GraphData | null {
  if (!data?.nodes) return null;
  try {
    for (const node of data.nodes) node.id = node.nodeGuid;
    for (const edge of data.edges!) {
      if (edge.source) continue;
      edge.source = edge.sourceNodeGuid;
      edge.target = edge.destinationNodeGuid;
    }
    return data;
  } catch (error) {
    trackError({ label: 'error_data_parse', segments: { error } });
    throw new Error('Can`t parse data!', { cause: error });
  }
}
