import DOMPurify, { type Config } from 'dompurify';
import { attributeRuns } from './attributes';

/**
 * A cleaner of markup text that starts from the library's own lists, which know drawings, formulas and
 * players. Whatever the configuration allows, no address runs. Hooks belong to a sanitizer, so each has its own.
 */
export function sanitizer(config: Config, prepare?: (element: Element) => void): (html: string) => string {
  let purify: typeof DOMPurify | undefined;

  const create = () => {
    const created = DOMPurify(window);
    if (prepare) created.addHook('uponSanitizeElement', node => node instanceof Element && prepare(node));
    created.addHook('uponSanitizeAttribute', ({ localName }, attribute) => {
      if (attributeRuns(localName, attribute.attrName, attribute.attrValue)) attribute.keepAttr = false;
    });
    return created;
  };

  return html => {
    purify ??= create();
    return purify.sanitize(html, { ...config, RETURN_DOM: false, RETURN_DOM_FRAGMENT: false });
  };
}

/**
 * Markup that is stored and shown as it came, layout and all, so only for a box that clips what it paints.
 * Nothing in it runs, loads a page, restyles what is around it or opens above the page. A note's own elements stay.
 */
export const cleanBoxedMarkup = sanitizer({
  USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: true },
  FORBID_TAGS: ['style', 'form'],
  FORBID_ATTR: ['popover', 'popovertarget', 'command', 'commandfor'],
  ADD_ATTR: ['hash', 'target'],
  CUSTOM_ELEMENT_HANDLING: { tagNameCheck: /^vq-/, attributeNameCheck: /^(?!on)[a-z-]+$/ },
  ALLOW_UNKNOWN_PROTOCOLS: true,
});
