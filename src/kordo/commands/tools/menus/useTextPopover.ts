import { autoUpdate, flip, offset, shift, size, useFloating } from '@floating-ui/react';
import { useLayoutEffect } from 'react';
import { getEditorInstance } from '../../../base/editor/editorInstance';

/** The box around a stretch of the note's text, in the window. */
export function textRect(from: number, to = from): DOMRect {
  const view = getEditorInstance()?.view;
  if (!view || Math.max(from, to) > view.state.doc.content.size) return new DOMRect();
  const start = view.coordsAtPos(from);
  const end = view.coordsAtPos(to);
  const left = Math.min(start.left, end.left);
  return new DOMRect(left, start.top, Math.max(end.right - left, 0), end.bottom - start.top);
}

/** Places a panel at a stretch of text, or at any other box; it follows the page and stays inside the window. */
export function usePopoverAt(rect: () => DOMRect, key: unknown) {
  const { refs, floatingStyles, update } = useFloating({
    placement: 'bottom-start',
    middleware: [
      offset(8),
      flip({ padding: 8 }),
      shift({ padding: 8 }),
      size({
        padding: 8,
        apply: ({ availableHeight, elements }) => {
          elements.floating.style.maxHeight = `${Math.max(availableHeight, 120)}px`;
        },
      }),
    ],
    whileElementsMounted: autoUpdate,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says when the box is another one
  useLayoutEffect(() => {
    refs.setPositionReference({
      getBoundingClientRect: rect,
      contextElement: getEditorInstance()?.view.dom,
    });
    update();
  }, [refs, update, key]);
  return { setPopover: refs.setFloating, style: floatingStyles };
}
