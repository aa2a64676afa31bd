import DOMPurify from 'dompurify';
import { isSafeAttribute } from './attributes';
import { cleanStyle } from './noteStyles';

const list = (names: string) => names.split(' ');

const documentTags = list(
  'a abbr acronym address area article aside b bdi bdo big blockquote br caption center cite code col colgroup ' +
    'dd del details dfn div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd li ' +
    'main map mark nav ol p pre q rp rt ruby s samp section small span strike strong sub summary sup table tbody ' +
    'td tfoot th thead time tr tt u ul var wbr',
);

const documentAttributes = list(
  'abbr align alt bgcolor border cellpadding cellspacing char charoff cite clear color colspan compact coords ' +
    'datetime dir face headers height href hspace lang noshade nowrap reversed rowspan scope shape size span src ' +
    'start style summary title type usemap valign value vspace width',
);

const storedTags = list('vq-note vq-media vq-todo vq-crypt');

const storedAttributes = list(
  'accesskey charset checked cipher hash hint hreflang ismap length longdesc name nohref rel rev tabindex target ' +
    'text xml:lang xml:space',
);

/** What a caller knows how to handle, beyond what documents are made of. */
export interface Further {
  tags?: readonly string[];
  /** `data-*` stands for all of them. */
  attributes?: readonly string[];
  /** Drawings and formulas give way to their text too, and don't go with it. */
  keepsText?: boolean;
}

/** What these hold is no text. */
const withoutText = list(
  'audio head iframe noembed noframes noscript plaintext script style template title video xmp',
);

/**
 * Newer browsers write only the half of `white-space` that differs from the text around. Notes know one way to keep lines:
 * a browser has copied the blanks as they show.
 */
const withWhiteSpace = (style: string) =>
  style.replace(
    /white-space(?:-collapse)?(\s*:\s*)(?:preserve(?:-breaks)?|pre-line|break-spaces)(?=\s*(?:;|$))/gi,
    'white-space$1pre-wrap',
  );

type Cleaner = (markup: string | Node, further?: Further) => DocumentFragment;

function cleaner(own: Required<Pick<Further, 'tags' | 'attributes'>>, loads: boolean): Cleaner {
  let purify: typeof DOMPurify | undefined;
  let attributes: Set<string>;

  const create = () => {
    const created = DOMPurify(window);
    // The library would trim every value and test it as an address: a hint like "pet: first dog" is none.
    created.addHook('uponSanitizeAttribute', (element, attribute) => {
      const { attrName: name } = attribute;
      const value = element.getAttribute(name) ?? '';
      const isListed = attributes.has(name) || (name.startsWith('data-') && attributes.has('data-*'));
      // A picture's name would hide the document's member of that name.
      const hidesMember = name === 'name' && element.localName !== 'a' && value in document;
      attribute.keepAttr = isListed && !hidesMember && isSafeAttribute(element.localName, name, value);
      attribute.forceKeepAttr = attribute.keepAttr;
      if (name !== 'style' || !attribute.keepAttr) return;
      const style = cleanStyle(loads ? value : withWhiteSpace(value), { loads });
      if (style !== value) element.setAttribute('style', style);
    });
    return created;
  };

  return (markup, further = {}) => {
    purify ??= create();
    attributes = new Set([...own.attributes, ...(further.attributes ?? [])]);
    return purify.sanitize(markup, {
      ALLOWED_TAGS: [...own.tags, ...(further.tags ?? [])],
      // Values may hold "-->" and the like: no listed element is read as raw text, where that would matter.
      SAFE_FOR_XML:
        further.tags?.some(tag => /^(?:svg|math|style|xmp|textarea|noscript)$/.test(tag)) ?? false,
      ...(further.keepsText && { FORBID_CONTENTS: withoutText }),
      RETURN_DOM_FRAGMENT: true,
    }) as DocumentFragment;
  };
}

/**
 * Clipboard content, drops, clipped pages and answers of the AI: only what documents are made of, without
 * classes, ids and whatever else could pass for the page's own. Other elements give way to their text. The
 * result belongs to no page, and loads nothing until it is put into one.
 */
export const cleanForeignMarkup = cleaner({ tags: documentTags, attributes: documentAttributes }, false);

/** A note as the host stores it. What can't run or cover the page stays as it is: the next save writes it. */
export const cleanStoredMarkup = cleaner(
  { tags: [...documentTags, ...storedTags], attributes: [...documentAttributes, ...storedAttributes] },
  true,
);
