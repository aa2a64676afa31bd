/*
 * Converts the colours of incoming content when dark mode is on, and those of the outgoing copy
 * back to light. The setting is read anew at each call, so with dark mode off neither conversion
 * runs.
 */
import {
  convertDomToDarkMode,
  convertDomToLightMode,
  stripExternalPastePlainTextColors,
} from '../../base/colours/darkmode';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';

/** Shows a note's colours on a dark page, and stores them light. */
export class DarkModeFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.DarkModeFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { context } = this.editor!;
    if (isDarkmodeEnabled()) convertDomToDarkMode(content);
    // Independent of dark mode: this also runs on a light page, but only for a paste from outside.
    if (context.format === format.CLIPBOARD && context.copyPaste.externalContent)
      stripExternalPastePlainTextColors(content);
  }

  override cleanContentsDom(copy: HTMLElement): void {
    if (isDarkmodeEnabled()) convertDomToLightMode(copy);
  }
}
