import { BasePlugin } from '../../base/plugins/BasePlugin';

/** In a window of another width the hits stand elsewhere. */
export class SearchResizeListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    super('dravo.listeners.SearchResizeListener');
  }

  override handleWindowResize(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.editor?.queryCommandValue('search'), 300);
  }
}
