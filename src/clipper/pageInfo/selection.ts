export interface FoundSelection {
  selection: Selection;
  /** The frame that holds it, when the page itself has none. */
  frame?: HTMLIFrameElement | HTMLFrameElement;
}

const isFilled = (selection: Selection | null | undefined): selection is Selection =>
  Boolean(selection && selection.rangeCount > 0 && !selection.isCollapsed);

/** The page's selection, else the first one in a frame of its own site. */
export function findSelection(): FoundSelection | null {
  const own = window.getSelection();
  if (isFilled(own)) return { selection: own };

  const { href } = location;
  const base = (/^https?:\/\/[^/]*/i.exec(href)?.[0] ?? href).toLowerCase();
  const frames = [...document.querySelectorAll('iframe'), ...document.querySelectorAll('frame')];
  for (const frame of frames) {
    if (frame.src && !frame.src.toLowerCase().startsWith(base)) continue;
    try {
      const { contentDocument } = frame;
      if (!contentDocument) {
        console.warn('iframe contained no Document object.');
        continue;
      }
      const selection = contentDocument.getSelection();
      if (isFilled(selection)) return { selection, frame };
    } catch {
      // A frame that is closed to the page has no selection for it.
    }
  }
  return null;
}

export function rangesOf(selection: Selection | undefined): Range[] {
  return Array.from({ length: selection?.rangeCount ?? 0 }, (_, i) => (selection as Selection).getRangeAt(i));
}
