/*
 * Holds the resource hashes that a search sent and marks the attachment nodes that carry them. A
 * meta with a resource list starts a new marking, one with clear ends it, and a document change in
 * between builds the marks again from the stored hashes, so that blocks added later are marked
 * too.
 */
import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { pluginKeys } from '../base/editor/pluginKeys';
import { hasRole } from '../base/schema/nodeRoles';

interface FindBlockState {
  /** Resources that the host's search found. */
  resourceHashList: string[] | null;
  /** Those in whose content it found something. */
  deepFindResourceHashList: string[] | null;
  decorations: DecorationSet;
}

declare module '../base/editor/pluginKeys' {
  interface PluginStates {
    findBlock: FindBlockState;
  }
}

const nothing: FindBlockState = {
  resourceHashList: null,
  deepFindResourceHashList: null,
  decorations: DecorationSet.empty,
};

function markBlocks(doc: Node, plain: readonly string[], deep: readonly string[]): DecorationSet {
  // Node decorations are compared by their spec too, so the time makes the marks of a later run
  // differ from earlier ones with the same hashes.
  const time = Date.now();
  const decorations: Decoration[] = [];
  doc.descendants((node, pos) => {
    const { hash } = node.attrs;
    // A hash in both lists counts as deep, and a block gets one mark, not two.
    const isDeep = deep.includes(hash);
    if (hasRole(node, 'attachment') && (isDeep || plain.includes(hash))) {
      const spec = isDeep ? { deepFindBlock: true, time } : { findBlock: true, time };
      decorations.push(Decoration.node(pos, pos + node.nodeSize, {}, spec));
    }
    // Only tables, rows and cells are entered; attachments inside other nodes are not reached.
    return hasRole(node, 'table', 'row', 'cell');
  });
  return DecorationSet.create(doc, decorations);
}

/** Marks the pictures and files that the host's search found. */
export function findBlockPlugin(): Plugin<FindBlockState> {
  return new Plugin<FindBlockState>({
    key: pluginKeys.findBlock,
    state: {
      init: () => nothing,
      apply(tr, state) {
        const meta = tr.getMeta(pluginKeys.findBlock);
        if (meta?.clear) return nothing;
        const plain: string[] | null = meta?.resource ?? (tr.docChanged ? state.resourceHashList : null);
        if (!plain) return state;
        // Both lists come from the same search: a new one without deep hits gets an empty list,
        // not the hits of the search before.
        const deep: string[] =
          (meta?.resource ? meta.deepFindResource : state.deepFindResourceHashList) ?? [];
        return {
          resourceHashList: plain,
          deepFindResourceHashList: deep,
          decorations: markBlocks(tr.doc, plain, deep),
        };
      },
    },
    props: {
      decorations: state => pluginKeys.findBlock.getState(state)?.decorations,
    },
  });
}
