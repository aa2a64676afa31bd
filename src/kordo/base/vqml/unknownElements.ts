import DOMPurify from 'dompurify';

/** What no block or mark of the editor can show, and no text stands for. */
const unknownElements =
  'audio, video, svg, math, canvas, map, input, select, textarea, meter, progress, embed:not([hash]):not([data-hash])';

export const holdsUnknownElements = (parent: ParentNode): boolean =>
  parent.querySelector(unknownElements) !== null;

const purify = DOMPurify(window);

/** A drawing or formula as one piece of markup that runs nothing. */
export const cleanDrawing = (element: Element): string =>
  purify.sanitize(element.outerHTML, {
    USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: true },
  });
