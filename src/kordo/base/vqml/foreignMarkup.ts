import DOMPurify from 'dompurify';

/** What no block or mark of the editor can show, and no text stands for. */
export const unknownElements = 'audio, video, svg, math, map';

export const holdsUnknownElements = (parent: ParentNode): boolean =>
  parent.querySelector(unknownElements) !== null;

const purify = DOMPurify(window);

/**
 * Markup that the page will show as it is, without anything in it that runs, loads a page or restyles
 * what is around it. The note's own elements stay.
 */
export function cleanForeignBlock(html: string): string {
  return purify.sanitize(html, {
    USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: true },
    FORBID_TAGS: ['style', 'form'],
    ADD_ATTR: ['hash', 'target'],
    CUSTOM_ELEMENT_HANDLING: { tagNameCheck: /^vq-/, attributeNameCheck: /^(?!on)[a-z-]+$/ },
    ALLOWED_URI_REGEXP:
      /^(?:(?:https?|ftp|mailto|tel|cid|file|content|corvanta|sabrotel|vq-resource):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  });
}
