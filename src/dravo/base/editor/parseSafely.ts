import DOMPurify from 'dompurify';
import { addressTest } from '../../../common/dom/addressTest';

const tags = 'vq-note vq-media vq-todo vq-crypt acronym big center font strike tt embed object param'.split(
  ' ',
);
const attributes =
  'hash cipher hint checked usemap longdesc rev target charset hreflang shape coords charoff char abbr axis ' +
  'compact noshade hspace vspace text xml:lang xml:space contenteditable classid codebase data';

const purify = DOMPurify(window);

// What is embedded would run: only the host's own resources are.
purify.addHook('uponSanitizeElement', node => {
  if (!(node instanceof Element) || !/^(?:embed|object)$/.test(node.localName)) return;
  for (const name of ['src', 'data'])
    if (!/^(?:corvantacid|vq-resource|content):/i.test(node.getAttribute(name) ?? ''))
      node.removeAttribute(name);
});

/** Markup from outside, without what could run in it. It loads nothing until it is in the page. */
export function parseSafely(markup: string): DocumentFragment {
  return purify.sanitize(markup, {
    USE_PROFILES: { html: true },
    ADD_TAGS: tags,
    ADD_ATTR: attributes.split(' '),
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'option', 'textarea'],
    ALLOWED_URI_REGEXP: addressTest('corvantacid|vq-resource|blob'),
    RETURN_DOM_FRAGMENT: true,
  })!;
}
