import { MarkType, NodeType } from 'prosemirror-model';
import { freezeDeep } from '../src/common/testing/freezeDeep';

// A note, its history and what was handed out share their attributes: whoever changes one in place changes all.

const nodes = NodeType.prototype as unknown as { computeAttrs(attrs: unknown): object };
const { computeAttrs } = nodes;
nodes.computeAttrs = function (attrs) {
  return freezeDeep(computeAttrs.call(this, attrs));
};

const { create } = MarkType.prototype;
MarkType.prototype.create = function (attrs) {
  const mark = create.call(this, attrs);
  freezeDeep(mark.attrs);
  return mark;
};
