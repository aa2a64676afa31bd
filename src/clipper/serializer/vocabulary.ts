import {
  getAttribute,
  isElement,
  nextSibling,
  nodeName,
  nodeType,
  nodeValue,
  parentNode,
  previousSibling,
  queryAll,
  queryFirst,
  textContent,
} from '../page/dom';
import { hasOwn } from '../page/hasOwn';
import { isLargePicture, isPictureToCome } from '../utils/waitingPicture';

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
  MARQUEE: 'div',
  MENU: 'ul',
  DIR: 'ul',
  LABEL: 'span',
  LEGEND: 'span',
  HIGHLIGHT: 'span',
  CANVAS: 'img',
  VIDEO: 'img',
};

const isButton = (element: Element | null | undefined) =>
  element ? nodeName(element).toUpperCase() === 'BUTTON' : false;

/** Many pages don't say what a button unfolds: it has a text behind it, and there are several such pairs. */
function isOneOfQuestions(button: Element): boolean {
  const { nextElementSibling: text, previousElementSibling: before, parentElement: box } = button;
  if (!text || isButton(text) || !queryFirst(text, 'p')) return false;
  const isAlone = !before && !text.nextElementSibling;
  const others = isAlone
    ? [box?.nextElementSibling?.firstElementChild, box?.previousElementSibling?.firstElementChild]
    : [text.nextElementSibling, before?.previousElementSibling];
  return others.some(isButton);
}

/** The button that unfolds what follows it. One behind a text only unfolds more of the same; others open menus. */
const isQuestion = (button: Element) =>
  (getAttribute(button, 'aria-expanded') === null
    ? isOneOfQuestions(button)
    : button.nextElementSibling !== null || button.previousElementSibling === null) &&
  getAttribute(button, 'aria-haspopup') === null &&
  button.closest('nav, header') === null;

/** The name of what is shown of several things that share a place. */
const isOpenTab = (button: Element) =>
  getAttribute(button, 'role') === 'tab' && getAttribute(button, 'aria-selected') === 'true';

/** Questions that fold their answers away, and columns that can be sorted, are buttons all over. */
function isHeadingText(button: Element): boolean {
  if (isQuestion(button) || isOpenTab(button)) return true;
  for (let outer = parentNode(button); isElement(outer); outer = parentNode(outer))
    if (/^(?:H[1-6]|TH|DT|SUMMARY|LEGEND|CAPTION)$/i.test(nodeName(outer)))
      return textContent(outer)?.trim() === textContent(button)?.trim();
  return false;
}

const isBlank = (node: Node) => nodeType(node) === 8 || (nodeType(node) === 3 && !nodeValue(node)?.trim());

/** The box of the button, without what only wraps it, such as what places its explanation. */
function boxOf(button: Element): Node | null {
  let box = parentNode(button);
  while (box && /^span$/i.test(nodeName(box))) box = parentNode(box);
  return box;
}

function hasTextBeside(button: Element, sibling: (node: Node) => Node | null): boolean {
  const box = boxOf(button);
  const isWord = box && /^p$/i.test(nodeName(box)) ? /^(?:#text|a|b|i|em|strong|code)$/i : /^#text$/;
  for (let inner: Node | null = button; inner && inner !== box; inner = parentNode(inner)) {
    let node = sibling(inner);
    while (node && isBlank(node)) node = sibling(node);
    if (node && isWord.test(nodeName(node)) && textContent(node)?.trim()) return true;
  }
  return false;
}

/** Terms that a press explains are buttons too: without them, their sentence says something else. */
const isInSentence = (button: Element) =>
  hasTextBeside(button, nextSibling) &&
  (hasTextBeside(button, previousSibling) || /^(?:p|li|dd|td)$/i.test(nodeName(boxOf(button) ?? button)));

/**
 * Pages enlarge their pictures at a press: the button is only the frame of one that is large already, or has no
 * size before it comes.
 */
function framesPicture(button: Element): boolean {
  const pictures = Array.from(queryAll<HTMLImageElement>(button, 'img'));
  if (pictures.some(isLargePicture)) return true;
  const [first] = pictures;
  return first && first.width * first.height <= 1 && isPictureToCome(first) && !textContent(button)?.trim();
}

/**
 * Places have their address and number on buttons, labelled "Phone: 01234 567": those say something, and do it. Sizes to
 * choose from and counts of likes are shorter, and colours have no number.
 */
function saysValue(button: Element): boolean {
  const [label, words] = [getAttribute(button, 'aria-label'), textContent(button)].map(
    text => text?.replace(/\s+/g, ' ').trim() ?? '',
  );
  const [, value = ''] = /^[^:：]+[:：]\s*(.*)$/.exec(label) ?? [];
  // A sign may stand before it.
  return value.length > 5 && /\d/.test(value) && words.endsWith(value);
}

/** In conversations, who wrote a message is a button, and the next words are the time. A small picture may tell how they are. */
function namesAuthor(button: Element): boolean {
  const wordsOf = (node: Node) => textContent(node)?.trim() ?? '';
  const name = wordsOf(button);
  // The name may have boxes of its own.
  for (let box: Node | null = button; box && name && wordsOf(box) === name; box = parentNode(box)) {
    let next = nextSibling(box);
    while (next && (isBlank(next) || !wordsOf(next))) next = nextSibling(next);
    if (next) return /^\D{0,12}\d{1,2}:\d{2}/.test(wordsOf(next));
  }
  return false;
}

/** The name under which an element is written; its own name when it is to be dropped. */
export function transformNode(element: Element): string {
  const name = nodeName(element).toUpperCase();
  const isKept = [isHeadingText, isInSentence, framesPicture, saysValue, namesAuthor];
  if (name === 'BUTTON' && isKept.some(test => test(element))) return 'span';
  if (name === 'INPUT' && getAttribute(element, 'type')?.toLowerCase() === 'image') return 'img';
  const other = hasOwn(renamed, name) ? renamed[name] : undefined;
  if (other) return other;
  if (html5Elements.has(name)) return 'div';
  return disallowedElements.has(name) || allowedElements.has(name) ? name.toLowerCase() : 'span';
}

const elementsWithinLine = names(
  'A ABBR ACRONYM B BDO BIG CITE CODE DEL DFN EM FONT I INS KBD Q S SAMP SMALL SPAN STRIKE STRONG SUB SUP TT U VAR',
);

/** Whether an element written under this name stands in a line, with the texts around it. */
export const isWithinLine = (name: string): boolean => elementsWithinLine.has(name.toUpperCase());

export const nodeAllowed = (name: string): boolean => !disallowedElements.has(name.toUpperCase());

const disallowedAttributes = names('id class accesskey data dynsrc tabindex style');

/** The groups without what is refused everywhere. */
const coreAttrs = 'title';
const i18nAttrs = 'lang xml:lang dir';
const attrs = `${coreAttrs} ${i18nAttrs}`;
const cellHAlignAttrs = 'align char charoff';

const attributesOf: Record<string, ReadonlySet<string> | undefined> = {};
const admit = (elements: string, attributes: string) => {
  for (const element of elements.split(' ')) attributesOf[element] = names(attributes);
};
admit('a', `${attrs} charset coords href hreflang name rel rev shape target type`);
admit(
  'abbr acronym address b big center cite code dd dfn dt em i kbd s samp small span strike strong sub sup tt u var',
  attrs,
);
admit('area', `${attrs} alt coords href nohref shape target`);
admit('bdo', `${coreAttrs} dir lang`);
admit('blockquote q', `${attrs} cite`);
admit('br', `${coreAttrs} clear`);
admit('caption h1 h2 h3 h4 h5 h6 p', `${attrs} align`);
admit('col', `${attrs} ${cellHAlignAttrs} span valign width`);
admit('colgroup tbody tfoot thead', `${attrs} ${cellHAlignAttrs} valign`);
admit('del ins', `${attrs} cite datetime`);
admit('div', `${attrs} corvanta_attachment_url corvanta_attachment_name align`);
admit('dl', `${attrs} compact`);
admit('font', `${attrs} color face size`);
admit('hr', `${attrs} align noshade size width`);
admit('img', `${attrs} align alt border height hspace ismap longdesc name src usemap vspace width`);
admit('li', `${attrs} type value`);
admit('map', `${i18nAttrs} name title`);
admit('ol', `${attrs} compact start type`);
admit('pre', `${attrs} width`);
admit('table', `${attrs} align bgcolor border cellpadding cellspacing summary width`);
admit('td th', `${attrs} ${cellHAlignAttrs} abbr bgcolor colspan height nowrap rowspan valign width`);
admit('tr', `${attrs} ${cellHAlignAttrs} bgcolor valign`);
admit('ul', `${attrs} compact type`);

export function attributeAllowed(element: string, attribute: string): boolean {
  const name = attribute.toLowerCase();
  if (name.startsWith('on') || name.startsWith('data-') || disallowedAttributes.has(name)) return false;
  return hasOwn(attributesOf, element) && (attributesOf[element]?.has(name) ?? false);
}
