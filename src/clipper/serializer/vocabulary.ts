import { getAttribute, nodeName } from '../page/dom';

const names = (text: string): ReadonlySet<string> => new Set(text.split(' '));

/** Written under their own name. */
const allowedElements = names(
  'A ABBR ACRONYM ADDRESS AREA B BDO BIG BLOCKQUOTE BR CAPTION CENTER CITE CODE COL COLGROUP DD DEL DFN DIV DL DT EM ' +
    'FONT H1 H2 H3 H4 H5 H6 HR I IMG INS KBD LI MAP OL P PRE Q S SAMP SMALL SPAN STRIKE STRONG SUB SUP TABLE TBODY ' +
    'TD TFOOT TH THEAD TR TT U UL VAR',
);

/** Newer blocks, written as `div`. */
const html5Elements = names(
  'ARTICLE ASIDE DETAILS FOOTER FIGURE FIGCAPTION HEADER HGROUP NAV SECTION SUMMARY',
);

/** Dropped with their content, unless they are written under another name. */
const disallowedElements = names(
  'APPLET BASE BASEFONT BGSOUND BLINK BODY BUTTON DIR EMBED FIELDSET FORM FRAME FRAMESET HEAD HTML IFRAME ILAYER ' +
    'INPUT ISINDEX LABEL LAYER LEGEND LINK MARQUEE MENU META NOEMBED NOFRAMES NOSCRIPT OBJECT OPTGROUP OPTION PARAM ' +
    'PLAINTEXT SCRIPT SELECT STYLE TEXTAREA TITLE XML',
);

const renamed: Record<string, string | undefined> = {
  BODY: 'div',
  HTML: 'div',
  FORM: 'div',
  FIELDSET: 'div',
  IFRAME: 'div',
  EMBED: 'div',
  LABEL: 'span',
  LEGEND: 'span',
  HIGHLIGHT: 'span',
  CANVAS: 'img',
  VIDEO: 'img',
};

/** The name under which an element is written; its own name when it is to be dropped. */
export function transformNode(element: Element): string {
  const name = nodeName(element).toUpperCase();
  if (name === 'INPUT' && getAttribute(element, 'type')?.toLowerCase() === 'image') return 'img';
  const other = Object.hasOwn(renamed, name) ? renamed[name] : undefined;
  if (other) return other;
  if (html5Elements.has(name)) return 'div';
  return disallowedElements.has(name) || allowedElements.has(name) ? name.toLowerCase() : 'span';
}

export const nodeAllowed = (name: string): boolean => !disallowedElements.has(name.toUpperCase());

const disallowedAttributes = names('id class accesskey data dynsrc tabindex style');

const i18n = 'lang xml:lang dir';
const general = `title ${i18n}`;
const cells = 'align char charoff';

const attributesOf: Record<string, ReadonlySet<string> | undefined> = {};
const admit = (elements: string, attributes: string) => {
  for (const element of elements.split(' ')) attributesOf[element] = names(attributes);
};
admit('a', `${general} charset coords href hreflang name rel rev shape target type`);
admit(
  'abbr acronym address b big center cite code dd dfn dt em i kbd s samp small span strike strong sub sup tt u var',
  general,
);
admit('area', `${general} alt coords href nohref shape target`);
admit('bdo', 'title dir lang');
admit('blockquote q', `${general} cite`);
admit('br', 'title clear');
admit('caption h1 h2 h3 h4 h5 h6 p', `${general} align`);
admit('col', `${general} ${cells} span valign width`);
admit('colgroup tbody tfoot thead', `${general} ${cells} valign`);
admit('del ins', `${general} cite datetime`);
admit('div', `${general} corvanta_attachment_url corvanta_attachment_name align`);
admit('dl', `${general} compact`);
admit('font', `${general} color face size`);
admit('hr', `${general} align noshade size width`);
admit('img', `${general} align alt border height hspace ismap longdesc name src usemap vspace width`);
admit('li', `${general} type value`);
admit('map', `${i18n} name title`);
admit('ol', `${general} compact start type`);
admit('pre', `${general} width`);
admit('table', `${general} align bgcolor border cellpadding cellspacing summary width`);
admit('td th', `${general} ${cells} abbr bgcolor colspan height nowrap rowspan valign width`);
admit('tr', `${general} ${cells} bgcolor valign`);
admit('ul', `${general} compact type`);

export function attributeAllowed(element: string, attribute: string): boolean {
  const name = attribute.toLowerCase();
  if (name.startsWith('on') || name.startsWith('data-') || disallowedAttributes.has(name)) return false;
  return Object.hasOwn(attributesOf, element) && (attributesOf[element]?.has(name) ?? false);
}
