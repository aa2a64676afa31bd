/*
 * Works out from the outline's state which toolbar actions fit one node. Indenting and deleting
 * are left to `capabilitiesOf`, undo and redo follow from whether the history has steps, and the
 * link is read from the tree.
 */
import type { RelatedUrl } from '../../base/tree/treeRecord';
import { findNodeById } from '../tree/findNodeById';
import { capabilitiesOf } from './capabilities';
import type { OutlineState } from './OutlineState';

/** What the host's toolbar offers for a node. */
export interface ToolbarStatus {
  hidden: boolean;
  canIncreaseIndent: boolean;
  canDecreaseIndent: boolean;
  canEditLink: boolean;
  canDeleteNode: boolean;
  undo: boolean;
  redo: boolean;
  /**
   * Undefined as well when the id isn't among the shown nodes.
   */
  relatedUrl?: RelatedUrl;
  /**
   * `toolbarStatusOf` answers false; a press on a row passes its own value to `reportStatus`.
   */
  canEditRichText: boolean;
  canEditNodeIcon: boolean;
  canInsertImage: boolean;
}

export function toolbarStatusOf(state: OutlineState, id: string): ToolbarStatus {
  const { couldIncreaseIndent, couldDecreaseIndent, couldDeleteNode } = capabilitiesOf(state.data, id);
  return {
    hidden: false,
    canIncreaseIndent: couldIncreaseIndent,
    canDecreaseIndent: couldDecreaseIndent,
    canEditLink: true,
    canDeleteNode: couldDeleteNode,
    undo: state.past.length > 0,
    redo: state.future.length > 0,
    relatedUrl: findNodeById(id, state.data)?.relatedUrl,
    canEditRichText: false,
    canEditNodeIcon: true,
    canInsertImage: !state.isMindmapInBrimLeaf,
  };
}
