/*
 * An attribute step that remembers which value it expects to replace. Applying and inverting share
 * one calculation of the outcome, so an undo step expects what was really written.
 */
import type { Node } from 'prosemirror-model';
import { AttrStep, type Mappable, type StepResult } from 'prosemirror-transform';
import type { AttrSpec } from '../schema/specTypes';

/** A writer's change of one attribute. Taken back, it leaves alone what the host has made of that since. */
export class ChangeAttrStep extends AttrStep {
  constructor(
    pos: number,
    attr: string,
    readonly before: unknown,
    value: unknown,
  ) {
    super(pos, attr, value);
  }

  private valueIn(doc: Node): unknown {
    return doc.nodeAt(this.pos)?.attrs[this.attr];
  }

  private result(doc: Node): unknown {
    const now = this.valueIn(doc);
    // Say 1 became 2: the inverse has before 2 and value 1. If the node holds 3 by then, the 3
    // stays, unless the attribute's spec has a join to merge them.
    if (now === this.before) return this.value;
    const spec: AttrSpec | undefined = doc.nodeAt(this.pos)?.type.spec.attrs?.[this.attr];
    return spec?.join ? spec.join(this.before, now, this.value) : now;
  }

  apply(doc: Node): StepResult {
    return new AttrStep(this.pos, this.attr, this.result(doc)).apply(doc);
  }

  invert(doc: Node): ChangeAttrStep {
    // Needs the document as it was before this step, since the value to restore is read from it.
    return new ChangeAttrStep(this.pos, this.attr, this.result(doc), this.valueIn(doc));
  }

  map(mapping: Mappable): ChangeAttrStep | null {
    const { pos, deletedAfter } = mapping.mapResult(this.pos, 1);
    return deletedAfter ? null : new ChangeAttrStep(pos, this.attr, this.before, this.value);
  }
}
