/*
 * Normalizes incoming content twice, first as markup text and then as a parsed fragment, with
 * options that depend on where it comes from.
 */
import { format } from '../../base/editor/format';
import { normalizeDom } from '../../base/normalize/normalizeDom';
import { normalizeHtml } from '../../base/normalize/normalizeHtml';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Brings what comes in into the editor's form. */
export class NormalizeFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.NormalizeFilter');
  }

  override prepareContentsHtml(text: string): string {
    return normalizeHtml(text);
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { context, config } = this.editor!;
    // The clipboard is checked first, so noNormalize spares only other content; a paste is
    // normalized in any case.
    if (context.format === format.CLIPBOARD)
      normalizeDom(content, { externalContent: context.copyPaste.externalContent });
    else if (!config.noNormalize) normalizeDom(content, { partial: true });
  }
}
