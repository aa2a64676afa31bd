import { BasePlugin } from '../../base/plugins/BasePlugin';
import { scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';

/** Keeps the caret where the keyboard doesn't cover it. */
export class SmartScrollListener extends BasePlugin {
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    super('dravo.listeners.SmartScrollListener');
  }

  private scrollSoon(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.editor && scrollSelectionIntoView(this.editor));
  }

  override handleSelectionChange(): void {
    this.log.fine('handleSelectionChange');
    if (this.editor!.config.smartScrollEnabled) this.scrollSoon();
  }

  override handleNativeSelectionChange(): void {
    this.log.fine('handleNativeSelectionChange');
    if (this.editor!.config.smartScrollEnabled && this.editor!.getRange()?.collapsed) this.scrollSoon();
  }

  override handleWindowResize(): void {
    this.log.fine('handleWindowResize');
    scrollSelectionIntoView(this.editor!);
  }
}
