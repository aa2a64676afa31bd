import type { Mark } from 'prosemirror-model';
import { Transform } from 'prosemirror-transform';

declare module 'prosemirror-transform' {
  interface Transform {
    /** Comment anchors are only set by the one who says so: no paste, typed pattern or copied format adds any. */
    addMark(from: number, to: number, mark: Mark, options?: { canAddCommentMark?: boolean }): this;
  }
}

const { addMark } = Transform.prototype;

Transform.prototype.addMark = function (from, to, mark, { canAddCommentMark = false } = {}) {
  return mark.type.name === 'comment' && !canAddCommentMark ? this : addMark.call(this, from, to, mark);
};
