import { pageCommands } from '../../base/host/pageCommands';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import type { ClipboardPayload } from './copy';

const noteLink = /(<a\b[^>]*?\shref=")\s*(corvanta:\/\/[^"]*?)\s*"/gi;

const withPublicLinks = (html: string) =>
  html.replace(noteLink, (_, before: string, href: string) => {
    const link = pageCommands().convertCorvantaLinkToPublicLink(href);
    return `${before}${link.replaceAll('"', '&quot;')}"`;
  });

/** Fills the browser's clipboard events, and asks the host for what is to be pasted. */
export class ClipboardListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.ClipboardListener');
  }

  private get intercepts(): boolean {
    return Boolean(this.editor!.config.clipboard.intercept);
  }

  override handleCopy(event: ClipboardEvent): void {
    if (!this.intercepts) return;
    this.editor!.context.precopyRange = this.editor!.getRange()?.cloneRange();
    this.fill(event, 'copy');
  }

  override handleCut(event: ClipboardEvent): void {
    if (this.intercepts) this.fill(event, 'cut');
  }

  private fill(event: ClipboardEvent, command: 'copy' | 'cut'): void {
    const payload = this.editor!.queryCommandValue(command) as ClipboardPayload | undefined;
    if (!payload || !event.clipboardData) return;
    event.clipboardData.setData('text/plain', payload.plain || ' ');
    event.clipboardData.setData('text/html', withPublicLinks(payload.html));
    event.preventDefault();
  }

  /** The browser never pastes by itself: what comes in is cleaned first. */
  override handlePaste(event: ClipboardEvent): boolean {
    event.preventDefault();
    if (this.intercepts) {
      this.editor!.context.prepasteRange = this.editor!.getRange()?.cloneRange();
      pageCommands().notifyAsync('pasteRequested', { plain: false });
    }
    return true;
  }
}
