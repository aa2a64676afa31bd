import { normalizeListItem } from '../../base/lists/normalizeLists';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Gives the lines of list items paragraphs of their own. */
export class ListFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.ListFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const item of content.querySelectorAll('li')) normalizeListItem(item);
  }
}
