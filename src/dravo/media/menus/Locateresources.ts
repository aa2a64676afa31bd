import { SingleCommand } from '../../base/plugins/SingleCommand';
import { updateHighlightPosition } from '../../base/store/actions';
import { dispatch, store } from '../../base/store/pageStore';

interface Hit {
  y: number;
  top?: number;
}

/** Adds what the host found within files to the marks of a search. */
export class Locateresources extends SingleCommand {
  constructor() {
    super('Locateresources', 'locateresources');
  }

  override execCommand(_: string, hits: Hit[]): boolean {
    const { positions } = store.getState().highlightBar;
    const found = hits.map(hit => [{ top: hit.y, ...hit }]);
    dispatch(updateHighlightPosition([...positions, ...found]));
    return true;
  }
}
