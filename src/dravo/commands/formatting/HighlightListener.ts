import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Pasted text often says that its ground is white: what is written there would hide the page's own. */
export class HighlightListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.HighlightListener');
  }

  override handleNativeSelectionChange(): void {
    const { field } = this.editor!;
    const start = this.editor!.getRange()?.startContainer;
    const element = start instanceof HTMLElement ? start : start?.parentElement;
    if (!element || element === field || !field.contains(element)) return;
    if (element.style.backgroundColor && getComputedStyle(element).backgroundColor === 'rgb(255, 255, 255)')
      element.style.backgroundColor = '';
  }
}
