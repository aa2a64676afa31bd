import { SingleCommand } from '../../base/plugins/SingleCommand';
import { loadBidirectional, showBidirectional } from '../../base/store/ComponentManager';
import type { LinkGraph } from '../../base/store/slices/biDirectionalLink';

/** Shows how the note is linked with others, or brings what is shown up to date. */
export class Graph extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Graph', 'graph');
  }

  override execCommand(_: string, graph?: LinkGraph): boolean {
    if (!graph) return false;
    if (graph.type === 'update') loadBidirectional(graph);
    else showBidirectional(graph);
    return true;
  }
}
