import { BasePlugin } from '../../base/plugins/BasePlugin';

/** The first to see the text of what goes out. No format needs a change there. */
export class CopyFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.CopyFilter');
  }

  override cleanContentsHtml(markup: string): string {
    return markup;
  }
}
