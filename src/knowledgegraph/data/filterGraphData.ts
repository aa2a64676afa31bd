import { trackError } from '../base/analytics';
import { EdgeType, type GraphData, type GraphViewSettings, hasEdgeType } from '../base/graphTypes';
import { log } from '../base/log';

/**
 * The notes whose title holds the keywords, and the kinds of link that the settings show. Links
 * to notes that fell out stay: the clean-up that follows removes them.
 */
export function filterGraphData(
  data: GraphData | null | undefined,
  settings: GraphViewSettings,
): Pick<GraphData, 'nodes' | 'edges'> | null {
  if (!data?.nodes) return null;
  try {
    // A note without a title must not take the whole graph down.
    const nodes = data.nodes.filter(node => (node.nodeTitle ?? '').includes(settings.keywords ?? ''));
    const edges = data.edges!.filter(
      edge =>
        (hasEdgeType(edge, EdgeType.DashLine) && settings.enableRecommend) ||
        (hasEdgeType(edge, EdgeType.SolidLine) && settings.enableBiDirectionLink),
    );
    const recommended = edges.filter(edge => hasEdgeType(edge, EdgeType.DashLine)).length;
    log.info(`filter keeps ${nodes.length} nodes, ${edges.length} edges, ${recommended} recommended`);
    return { nodes, edges };
  } catch (error) {
    trackError({
      label: 'error_data_filter',
      segments: { error, nodes: data.nodes?.length, edges: data.edges?.length, cfg: settings },
    });
    throw new Error('Can`t filter data!', { cause: error });
  }
}
