import type { Node, NodeType } from 'prosemirror-model';
import type { Attrs, KordoNodeSpec } from './specTypes';

/** The attributes as this client has them: some never leave it, some follow from both sides. */
export function withPrivateAttrs(type: NodeType, shared: Attrs, before: Node | undefined): Attrs {
  if (!before || before.type !== type) return shared;
  const result = { ...shared };
  const specs = (type.spec as KordoNodeSpec).attrs ?? {};
  for (const name in specs) {
    const { yUpdate, yPrivate } = specs[name];
    if (yUpdate) result[name] = yUpdate(before.attrs, shared);
    else if (yPrivate) result[name] = before.attrs[name];
  }
  // The identifier that this page made up for a block that came without one.
  if ('blockId' in specs) result.blockId ??= before.attrs.blockId;
  return result;
}
