import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';

export interface Capabilities {
  couldIncreaseIndent: boolean;
  couldDecreaseIndent: boolean;
  couldDeleteNode: boolean;
}

const none: Capabilities = {
  couldIncreaseIndent: false,
  couldDecreaseIndent: false,
  couldDeleteNode: false,
};

/** What can be done with a node where it stands. */
export function capabilitiesOf(tree: MindMapRoot, id: string): Capabilities {
  const parent: MindMapNode | undefined = id ? locate(tree, id)?.parent : undefined;
  if (!parent) return none;
  const siblings = parent.children ?? [];
  return {
    couldIncreaseIndent: siblings[0]?.id !== id,
    // A node moves out behind its parent, so it may not have siblings below it.
    couldDecreaseIndent: siblings.at(-1)?.id === id && parent.id !== tree.id,
    couldDeleteNode: true,
  };
}
