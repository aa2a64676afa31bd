/*
 * Walks the parsed HTML in document order and sends one usage report, with `paste` as its source,
 * for each visited element that the table gives a name to.
 */
import { parseInert } from '../../../common/dom/inertDocument';
import { trackMarkdownUsage } from '../../base/analytics/markdownUsage';

/**
 * Keys are in capitals because `nodeName` of an HTML element is. A function looks at the element
 * itself, and its `undefined` means that nothing is reported.
 */
const constructs: { readonly [tag: string]: string | ((element: Element) => string | undefined) } = {
  UL: element => (element.classList.contains('contains-task-list') ? 'todolist' : 'unorderedlist'),
  OL: 'orderedlist',
  H1: 'h1',
  H2: 'h2',
  H3: 'h3',
  H4: 'h4',
  H5: 'h5',
  H6: 'h6',
  IMG: 'images',
  BLOCKQUOTE: 'blockquote',
  PRE: 'codeblock',
  EQ: 'mathblock',
  STRONG: 'bold',
  EM: 'italic',
  MARK: 'highlight',
  S: 'strikethrough',
  A: 'link',
  CODE: element => (element.parentElement?.tagName === 'PRE' ? undefined : 'code'),
  HR: 'hr',
  SUP: 'supscript',
  SUB: 'subscript',
  // `<span class="mdEmoji">` counts as `emoji`; other spans stand for no construct and stay
  // unreported.
  SPAN: element => (element.classList.contains('mdEmoji') ? 'emoji' : undefined),
};

/** Reports what pasted markdown, rendered to HTML, is made of. */
export function trackMarkdownInHtml(html: string): void {
  const walker = document.createTreeWalker(parseInert(html), NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  let node = walker.nextNode();
  while (node) {
    const construct = node instanceof Text ? undefined : constructs[node.nodeName];
    const found = typeof construct === 'function' ? construct(node as Element) : construct;
    if (found) trackMarkdownUsage(found, 'paste');
    // The inside of a code block is nobody's markdown.
    node = node.nodeName === 'PRE' ? walker.nextSibling() : walker.nextNode();
  }
}
