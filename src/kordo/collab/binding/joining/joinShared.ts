/*
 * Parts the top-level blocks of `whole` by the version whose writers made them and hands the
 * groups to `joinAll`; its callbacks look up in the shared types what stood there before a
 * version's `older` state was left.
 */
import { Fragment, type Node } from 'prosemirror-model';
import type { Doc } from 'yjs';
import { marksFromShared } from '../sharedMarks';
import type { Mapping } from '../sharedTypes';
import { type Joined, joinAll } from './joinVersions';
import { addedSince, contentIn, isUntouched, type LaterVersion, namesSetSince } from './sharedVersions';

/** Joins the versions that stand side by side in a shared note, of which `whole` shows all. */
export function joinShared(
  whole: Node,
  later: readonly LaterVersion[],
  doc: Doc,
  mapping: Mapping,
): Omit<Joined, 'isRelated'> {
  const { schema } = whole.type;
  const blocks = whole.children;
  // Without a shared item the client counts as -1, which Yjs gives to nobody, so such a block goes
  // with the first version.
  const versionOf = (block: Node) =>
    later.find(({ writers }) => writers.has(mapping.elementOf(block)?._item?.id.client ?? -1));
  return joinAll(
    blocks.filter(block => !versionOf(block)),
    later.map(version => ({
      blocks: blocks.filter(block => versionOf(block) === version),
      isOutdated: block => isUntouched(mapping.elementOf(block), version.older),
      lineBefore: (line, unknown) => {
        // Unknown content gives undefined, not an empty line; a part without a node is dropped.
        const content = contentIn(mapping.elementOf(line), version.older, unknown)?.flatMap(part => {
          if (!('text' in part)) return mapping.nodeOf(part) ?? [];
          return schema.text(part.text, marksFromShared(schema, part.formats));
        });
        return content && line.copy(Fragment.from(content));
      },
      addedSince: (line, other) => addedSince(doc, mapping.elementOf(line), mapping.elementOf(other)),
      setSince: block => namesSetSince(mapping.elementOf(block), version.older),
    })),
  );
}
