import { zeroWidthSpace } from '../../base/dom/emptiness';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Leaves out the character that holds a size chosen for text not yet written. */
export class FontSizeFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.FontSizeFilter');
  }

  override cleanContentsHtml(markup: string): string {
    return markup.replace(zeroWidthSpace, '');
  }
}
