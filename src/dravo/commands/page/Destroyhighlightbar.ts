import { SingleCommand } from '../../base/plugins/SingleCommand';
import { hiddenHighlightBar } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';

/** Takes away the bar that marks the hits of a search. It has no answer. */
export class Destroyhighlightbar extends SingleCommand {
  /** A search shows the bar in view mode too. */
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Destroyhighlightbar', 'destroyhighlightbar');
  }

  override execCommand(): void {
    dispatch(hiddenHighlightBar());
  }
}
