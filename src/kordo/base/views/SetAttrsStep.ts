/*
 * A document step that swaps a node's attributes by replacing its opening token. Its inverse,
 * mapping and JSON form let it be undone, carried over other changes and stored.
 */
import { Fragment, type Node, type Schema, Slice } from 'prosemirror-model';
import { type Mappable, Step, StepResult } from 'prosemirror-transform';
import type { Attrs } from '../schema/specTypes';

/** Replaces all attributes of the node at a position; its content stays in place. */
export class SetAttrsStep extends Step {
  constructor(
    readonly pos: number,
    readonly attrs: Attrs | null,
  ) {
    super();
  }

  apply(doc: Node): StepResult {
    const node = nodeStartingAt(doc, this.pos);
    if (!node) return StepResult.fail('No node at given position');
    const updated = node.type.create(this.attrs, null, node.marks);
    // Open by 1 at its end, the slice holds just an opening token, which replaces the one at pos
    // while the old content and closing token remain. A leaf is a single token, so its slice is
    // closed.
    const slice = new Slice(Fragment.from(updated), 0, node.isLeaf ? 0 : 1);
    return StepResult.fromReplace(doc, this.pos, this.pos + 1, slice);
  }

  invert(doc: Node): SetAttrsStep {
    return new SetAttrsStep(this.pos, nodeStartingAt(doc, this.pos)?.attrs ?? null);
  }

  map(mapping: Mappable): SetAttrsStep | null {
    const { pos, deletedAfter } = mapping.mapResult(this.pos, 1);
    return deletedAfter ? null : new SetAttrsStep(pos, this.attrs);
  }

  toJSON() {
    return { stepType: 'setAttrs', pos: this.pos, attrs: this.attrs };
  }

  static fromJSON(_schema: Schema, json: { pos?: unknown; attrs?: unknown }): SetAttrsStep {
    // A null passes, since its typeof is 'object'; the node then gets its type's default
    // attributes.
    if (typeof json.pos !== 'number' || typeof json.attrs !== 'object')
      throw new RangeError('Invalid input for SetAttrsStep.fromJSON');
    return new SetAttrsStep(json.pos, json.attrs);
  }
}

Step.jsonID('setAttrs', SetAttrsStep);

/**
 * Text nodes are ruled out because NodeType.create throws for them.
 */
function nodeStartingAt(doc: Node, pos: number): Node | null {
  const node = pos >= 0 && pos < doc.content.size ? doc.nodeAt(pos) : null;
  return node?.isText ? null : node;
}
