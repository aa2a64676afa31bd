import type { ResolvedPos } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { unobserved } from '../../base/editor/frameworkInternals';
import { firstReaching } from '../../base/geometry/readingPlace';

/** The style sheet has the browser pass over a block with this attribute, which keeps the height below. */
const far = 'data-far';
const keptHeight = '--kept-height';

/** Blocks that stay on either side of the selection, and window heights on either side of the window. */
const besideSelection = 30;
const besideWindow = 2;

export const isFar = (block: Element): boolean => block.hasAttribute(far);

function* from(first: Element | null | undefined, last: Element | null | undefined): Generator<Element> {
  for (let block = first; block; block = block.nextElementSibling) {
    yield block;
    if (block === last) return;
  }
}

/**
 * At each key the browser walks all text before the caret and lays out all blocks. In a very long note it is
 * shown only those near the window and the selection; the others are empty boxes of their own height, until
 * the view is asked for a place in one (`NoteView`).
 */
export class FarBlocks {
  /** Blocks brought back since far ones were last put away. */
  returned = 0;

  constructor(private readonly view: EditorView) {}

  /** The browser types, composes and moves the caret only in what it is shown. */
  *nearSelection(share = 1): Generator<Element> {
    const { doc, selection } = this.view.state;
    const beside = ($pos: ResolvedPos, side: 'previousElementSibling' | 'nextElementSibling') => {
      const index = Math.min($pos.index(0), doc.childCount - 1);
      let block = this.view.nodeDOM($pos.depth ? $pos.before(1) : $pos.posAtIndex(index)) as Element | null;
      for (let kept = 0; kept < share * besideSelection && block?.[side]; ) {
        block = block[side];
        if (!block?.classList.contains('hiddenBlock')) kept++;
      }
      return block;
    };
    yield* from(
      beside(selection.$from, 'previousElementSibling'),
      beside(selection.$to, 'nextElementSibling'),
    );
    // Where the keys for the note's start and end lead.
    for (const index of [0, doc.childCount - 1]) {
      const block = this.view.nodeDOM(index ? doc.content.size - doc.lastChild!.nodeSize : 0);
      if (block instanceof Element) yield block;
    }
  }

  /** Reads the layout. */
  nearWindow(share = 1): Iterable<Element> {
    const { children } = this.view.dom;
    const beside = share * besideWindow * window.innerHeight;
    return from(firstReaching(children, -beside), firstReaching(children, window.innerHeight + beside));
  }

  /** Any block that comes back costs a layout of the whole note: none does until one is missing from the nearer half. */
  lacks(near: 'nearSelection' | 'nearWindow'): boolean {
    return [...this[near](0.5)].some(isFar);
  }

  bringBack(blocks: Iterable<Element>): void {
    const away = [...blocks].filter(isFar) as HTMLElement[];
    if (!away.length) return;
    this.returned += away.length;
    unobserved(this.view, () => {
      for (const block of away) {
        block.removeAttribute(far);
        block.style.removeProperty(keptHeight);
      }
    });
  }

  /** Puts away those that were never laid out, as if each were one line. Answers which. */
  guess(blocks: readonly HTMLElement[]): HTMLElement[] {
    const near = new Set(this.nearSelection());
    const leaving = blocks.filter(block => !near.has(block));
    unobserved(this.view, () => {
      for (const block of leaving) block.setAttribute(far, '');
    });
    return leaving;
  }

  /** Those of the laid-out blocks that are near neither. */
  putAway(blocks: readonly Element[]): void {
    const near = new Set([...this.nearSelection(), ...this.nearWindow()]);
    const leaving = blocks.filter(block => !near.has(block) && !isFar(block)) as HTMLElement[];
    // The used height, which a zoomed note's rectangles would not give. A folded block has none.
    const heights = leaving.map(block => getComputedStyle(block).height);
    unobserved(this.view, () => {
      for (const [i, block] of leaving.entries()) {
        block.setAttribute(far, '');
        // It is told in six digits, and the layout rounds down: thousands of blocks would add that up.
        if (heights[i] !== 'auto')
          block.style.setProperty(keptHeight, `${Number.parseFloat(heights[i]) + 0.001}px`);
      }
    });
  }
}
