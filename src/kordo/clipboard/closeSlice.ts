import { Fragment, Slice } from 'prosemirror-model';

/** Gives the outermost nodes of one side what they must hold, from the depth on where they are closed. */
function fillSide(
  fragment: Fragment,
  side: 'first' | 'last',
  open: number,
  from: number,
  depth = 0,
): Fragment {
  const node = side === 'first' ? fragment.firstChild : fragment.lastChild;
  if (depth >= from || !node || node.isLeaf) return fragment;
  let content = fillSide(node.content, side, open, from, depth + 1);
  if (depth >= open) {
    const start = node.type.contentMatch;
    content = (start.fillBefore(content) ?? Fragment.empty).append(content);
    content = content.append(
      start.matchFragment(content)?.fillBefore(Fragment.empty, true) ?? Fragment.empty,
    );
  }
  return fragment.replaceChild(side === 'first' ? 0 : fragment.childCount - 1, node.copy(content));
}

/** The slice with its sides open no further than this. */
export function closeSlice({ content, openStart, openEnd }: Slice, maxStart: number, maxEnd: number): Slice {
  const start = Math.min(openStart, maxStart);
  const end = Math.min(openEnd, maxEnd);
  return new Slice(fillSide(fillSide(content, 'first', start, openStart), 'last', end, openEnd), start, end);
}
