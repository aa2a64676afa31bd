import { zeroWidthSpace } from '../dom/emptiness';
import { isBlockNode } from '../dom/nodeKinds';
import { getAncestor } from '../dom/walkNodes';
import { currentRange } from '../range/rangePoints';

/** A new line and what a browser changes by itself. */
const ownSteps = /^(?:insert(?:Paragraph|LineBreak|ReplacementText)$|format)/;

/** Where a person has written last: what is written elsewhere, or over something, is a step of its own to undo. */
export class WritingPlace {
  private last: Range | null = null;
  private wasFormat = false;

  /** The editor has written, or moved the caret itself. */
  note(): void {
    this.last = currentRange()?.cloneRange() ?? null;
  }

  /** Others' changes may make the line anew: run after that, the answer notes the place again if one was still there. */
  hold(): () => void {
    const isLeft = this.isLeft();
    return () => isLeft || this.note();
  }

  /** Whether this input doesn't go on with the last one. `mayStretch`: a keyboard selects what it will delete. */
  isNew({ inputType, isComposing }: InputEvent, mayStretch: boolean): boolean {
    // A running composition selects and deletes its own text.
    if (isComposing || inputType.includes('Composition')) return false;
    const { wasFormat } = this;
    this.wasFormat = inputType.startsWith('format');
    return wasFormat || ownSteps.test(inputType) || this.isLeft(mayStretch && inputType.startsWith('delete'));
  }

  isLeft(mayStretch = false): boolean {
    const { last } = this;
    const now = currentRange();
    if (!last || !now || !(now.collapsed || mayStretch)) return true;
    const { endContainer: node, endOffset: offset } = now;
    if (node === last.endContainer && offset === last.endOffset) return false;
    if (getAncestor(node, isBlockNode, true) !== getAncestor(last.endContainer, isBlockNode, true))
      return true;
    const between = last.cloneRange();
    if (last.comparePoint(node, offset) < 0) between.setStart(node, offset);
    else between.setEnd(node, offset);
    return between.toString().replaceAll(zeroWidthSpace, '') !== '';
  }
}
