export const isTextNode = (node: Node | null | undefined): node is Text => node?.nodeType === Node.TEXT_NODE;

/** A text of what collapses; a no-break space does not. */
export const isWhitespaceNode = (node: Node | null | undefined): node is Text =>
  isTextNode(node) && /^[ \t\r\n]*$/.test(node.data);

export const isElementNode = (node: Node | null | undefined): node is HTMLElement =>
  node?.nodeType === Node.ELEMENT_NODE;

export const getTagName = (node: Node | null | undefined): string => node?.nodeName.toLowerCase() ?? '';

declare const tested: unique symbol;

/** An element that passed a test. One that fails it is still an element to the compiler. */
export type Tested = HTMLElement & { readonly [tested]?: true };

type NodeTest = (node: Node | null | undefined) => node is Tested;

const tagTest = (...tags: string[]): NodeTest => {
  return (node): node is Tested => tags.includes(getTagName(node));
};

export const isA = tagTest('a');
export const isB = tagTest('b');
export const isBlockquote = tagTest('blockquote');
export const isBr = tagTest('br');
export const isDiv = tagTest('div');
export const isHeader = tagTest('h1', 'h2', 'h3', 'h4', 'h5', 'h6');
export const isHr = tagTest('hr');
export const isImg = tagTest('img');
export const isLi = tagTest('li');
export const isList = tagTest('ol', 'ul');
export const isP = tagTest('p');
export const isTable = tagTest('table');
export const isTd = tagTest('td', 'th');
export const isVqnote = tagTest('vq-note');
export const isVqtable = tagTest('vq-table');

export const matches = (node: Node | null | undefined, selector: string): node is Tested =>
  isElementNode(node) && node.matches(selector);

/** A code block as it is edited, as it is stored once its metadata stands in attributes, or as either editor stores it. */
export const isCodeBlock = (node: Node | null | undefined): node is Tested =>
  matches(node, '.vq-code, [data-vq-codeblock], div[style*="-vq-codeblock"]');

export const isRevealedCrypt = (node: Node | null | undefined): node is Tested =>
  matches(node, '.vq-crypt-revealed');

const blockElements = new Set(
  (
    'address article aside blockquote body caption center col colgroup dd details dialog div dl dt fieldset ' +
    'figcaption figure footer form h1 h2 h3 h4 h5 h6 header hr li main menu nav ol p pre section summary ' +
    'table tbody td tfoot th thead tr ul vq-note vq-table magic-drawing'
  ).split(' '),
);

export const isBlockNode = (node: Node | null | undefined): node is Tested =>
  blockElements.has(getTagName(node));

export const isInlineNode = (node: Node | null | undefined): boolean =>
  isTextNode(node) || (isElementNode(node) && !isBlockNode(node));

/** Elements that stand in a line like a character: the caret goes beside them. */
export const inlineObjects: readonly string[] =
  'br img embed object input video audio canvas vq-media vq-todo vq-crypt vq-cursor'.split(' ');

export const tableObjects: readonly string[] =
  'table tbody thead tfoot tr td th col colgroup caption vq-table'.split(' ');

export const isInlineObject = tagTest(...inlineObjects);
export const isBlockObject = tagTest('hr', 'table', 'vq-table', 'magic-drawing');
export const isImageLikeElement = tagTest('img', 'embed', 'object', 'video', 'audio', 'canvas', 'vq-media');

/** The caret never enters it. */
export const isUneditable = (node: Node | null | undefined): node is Tested =>
  matches(node, '[contenteditable="false"]');

/** Holds paragraphs: a new paragraph within it is a `div`, not another of its kind. */
export const isNoteSection = tagTest('vq-note', 'li', 'td', 'th', 'blockquote');

/** The top of the content, above which nothing is rebuilt. */
export const isInvalidParent = (node: Node | null | undefined): boolean =>
  !isElementNode(node) || isVqnote(node);

/** The newer editor keeps its cards in links. */
export const newerCard = ':is(a[hreflang^="{"], a[style*="--vq-type"])';

/** Carries formatting and nothing else. */
export const isInlineStyleNode = tagTest(
  ...'span font b strong i em u ins s strike del sub sup big small tt'.split(' '),
);

/** Says what its text is: code, as the newer editor stores it, or a quotation. */
export const isPhrase = tagTest(...'abbr acronym bdo cite code dfn kbd q samp'.split(' '));

/** An inline element around text, links and the markers of comments included. */
export const isInlineWrapper = (node: Node | null | undefined): node is Tested =>
  isInlineStyleNode(node) || isA(node) || getTagName(node) === 'vq-comment';

/** Stands for something else while the note is edited: its filter knows it by its class and its attributes. */
export const isEditorElement = (node: Node | null | undefined): node is Tested =>
  matches(
    node,
    'vq-media, .vq-media, .vq-crypt, .vq-todo, .tasklist, .vq-code, .vq-phone, .vq-richlink, .vq-richlink-pending',
  );
