import DOMPurify from 'dompurify';
import { addressTest } from '../../../common/dom/addressTest';
import { vqmlElements } from './vqmlElements';

const noteAttributes = new Set([...vqmlElements.values()].flatMap(names => [...names]));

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
    ADD_TAGS: [...vqmlElements.keys(), 'embed', 'object', 'param'],
    ADD_ATTR: [...noteAttributes, 'contenteditable', 'data'],
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'option', 'textarea'],
    ALLOWED_URI_REGEXP: addressTest('corvantacid|vq-resource|blob'),
    RETURN_DOM_FRAGMENT: true,
  })!;
}
