import type { MindMapRoot } from '../../base/tree/treeRecord';
import { neighboursOf } from '../tree/shownNodes';

export interface Capabilities {
  couldIncreaseIndent: boolean;
  couldDecreaseIndent: boolean;
  couldDeleteNode: boolean;
}

/** What can be done with a node where it stands. */
export function capabilitiesOf(tree: MindMapRoot, id: string): Capabilities {
  const { parent, grandParent, previousSibling, nextSibling } = neighboursOf(tree, id);
  return {
    couldIncreaseIndent: Boolean(previousSibling),
    // A node moves out behind its parent, so it may not have siblings below it.
    couldDecreaseIndent: Boolean(grandParent && !nextSibling),
    couldDeleteNode: Boolean(parent),
  };
}
