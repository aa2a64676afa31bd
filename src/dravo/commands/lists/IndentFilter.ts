/*
 * Climbs from each leaf of the content towards the root and removes the indenting quotes on the
 * way. A quote around a single block hands its margin to that block; another becomes a div, so
 * later leaves don't meet it as a quote again.
 */
import { changeTagName, flattenElement } from '../../base/dom/changeNodes';
import { inlineObjects, isBlockNode, isBlockquote, isInvalidParent } from '../../base/dom/nodeKinds';
import { getNodeLeaves } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Other editors indent by quotes of this margin. */
const step = 40;

/** Turns quotes that only indent into the margin of what they hold. */
export class IndentFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.IndentFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const leaf of getNodeLeaves(content, inlineObjects)) {
      let node: Node = leaf;
      while (node.parentNode && !isInvalidParent(node.parentNode)) {
        const parent = node.parentNode as HTMLElement;
        if (!isBlockquote(parent) || parent.style.marginLeft !== `${step}px`) node = parent;
        else if (parent.childNodes.length === 1 && isBlockNode(node)) {
          // A missing margin counts as 0. The block then meets its next parent: within two such
          // quotes it gets 40px, then 80px.
          node.style.marginLeft = `${(Number.parseInt(node.style.marginLeft, 10) || 0) + step}px`;
          flattenElement(parent);
        } else node = changeTagName(parent, 'div');
      }
    }
  }
}
