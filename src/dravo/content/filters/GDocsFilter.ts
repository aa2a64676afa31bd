/*
 * For pasted content, looks for a bold element of normal weight just below the first element and
 * turns it into a plain div.
 */
import { changeTagName } from '../../base/dom/changeNodes';
import { isB } from '../../base/dom/nodeKinds';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** One word processor wraps all that it copies in a bold element that isn't bold. */
export class GDocsFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.GDocsFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { config, context } = this.editor!;
    if (context.format !== format.CLIPBOARD) return;
    const isInBrowser = config.client === 'web' || config.client === 'pelvane';
    // In the two browser clients the normal weight is enough; elsewhere the id must have the
    // prefix, too. An empty paste gives an empty list, and nothing happens.
    const wrapper = [...(content.firstElementChild?.children ?? [])].find(
      (child): child is HTMLElement =>
        isB(child) &&
        child.style.fontWeight === 'normal' &&
        (isInBrowser || child.id.startsWith('docs-internal-guid-')),
    );
    if (!wrapper) return;
    const block = changeTagName(wrapper, 'div');
    for (const name of ['style', 'id']) block.removeAttribute(name);
  }
}
