import { SingleCommand } from '../../base/plugins/SingleCommand';
import { loadBiDirectionalLinkPage, showBiDirectionalLinkPage } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import type { LinkGraph } from '../../base/store/slices/biDirectionalLink';

/** Shows how the note is linked with others, or brings what is shown up to date. */
export class Graph extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Graph', 'graph');
  }

  override execCommand(_: string, graph?: LinkGraph): boolean {
    if (!graph) return false;
    dispatch(graph.type === 'update' ? loadBiDirectionalLinkPage(graph) : showBiDirectionalLinkPage(graph));
    return true;
  }
}
