import { parseInert } from '../../../common/dom/inertDocument';
import { sanitizer } from '../../../common/trust/sanitizer';
import { platform } from '../config/platform';
import { ResourceManager } from '../resources/ResourceManager';
import { markupStructureSchema } from './htmlStructureSchema';
import { VqmlParser } from './vqmlParser';
import { VqmlSerializer } from './vqmlSerializer';

const standardSchemes = '(?:f|ht)tps?|mailto|tel|callto|cid|xmpp|xxx|corvanta|file|content';

/** Matches an address with one of these schemes, or with none at all. */
const withSchemes = (schemes: string) =>
  new RegExp(`^(?:(?:${schemes}):|[^a-z]|[a-z+.-]+(?:[^a-z+.\\-:]|$))`, 'i');

/** Markup that the page itself renders, a formula say. */
export const sanitizeBasic = sanitizer({ ADD_TAGS: ['span', 'svg'] });

const variable = /var\(--[^()]*(?:\([^()]*\)[^()]*)*\)/g;

const sanitizeEditor = sanitizer(
  {
    ADD_TAGS: ['embed'],
    ADD_ATTR: ['marks', 'capsuletext', 'backgroundcolor', 'hash', 'id', 'src'],
    ALLOWED_URI_REGEXP: withSchemes(`${standardSchemes}|sabrotel|corvantacid|vq-resource|blob:http`),
  },
  element => {
    const style = element.getAttribute('style');
    if (style?.includes('var(--')) element.setAttribute('style', style.replace(variable, ''));
    // An embedded page would run: only the note's own resources are embedded.
    const src = element.localName === 'embed' && element.getAttribute('src');
    if (src && /^\s*(?:https?:|\/\/)/i.test(src) && !isResourceAddress(src)) element.removeAttribute('src');
  },
);

function isResourceAddress(address: string): boolean {
  for (const { url, src } of ResourceManager.getResourceMap().values())
    if (url === address || src === address) return true;
  return false;
}

/** HTML for the editor that it did not write itself. */
export function sanitizeEditorHtml(html: string): string {
  if (!platform.isWin) return sanitizeEditor(html);
  // The sanitizer's style handling drops a bare number there.
  return sanitizeEditor(html.replace(/(--vq-timestamp:)(\d*);/g, "$1'$2';")).replace(
    /(--vq-timestamp:)\s*(?:'(\d*)'|&quot;(\d*)&quot;);/g,
    (_, property, plain = '', quoted = '') => `${property}${plain}${quoted};`,
  );
}

const markupTags =
  'a abbr acronym address area b bdo big blockquote br caption center cite code col colgroup dd del dfn div dl dt em ' +
  'font h1 h2 h3 h4 h5 h6 hr i img image ins kbd li map mark ol p pre q s samp small span strike strong sub sup table ' +
  'tbody td tfoot th thead title tr tt u ul var xmp vq-media vq-crypt vq-todo';

/** Only what note markup has. */
export const sanitizeStrictMarkup = sanitizer({
  ALLOWED_TAGS: markupTags.split(' '),
  ALLOW_DATA_ATTR: false,
  FORBID_ATTR: ['class', 'id', 'tabindex', 'accesskey', 'dynsrc', 'data'],
  ALLOWED_URI_REGEXP: withSchemes(standardSchemes),
});

/** Elements of note markup for any HTML text. */
export function markupFromHtml(html: string): DocumentFragment {
  const { content } = VqmlParser.fromSchema(markupStructureSchema).parse(
    parseInert(sanitizeStrictMarkup(html)),
  );
  return VqmlSerializer.fromSchema(markupStructureSchema).serializeFragment(content);
}
