import { EventAction, EventCategory, EventLabel } from '../../../common/analytics/vocabulary';
import { parseInert } from '../../../common/dom/inertDocument';
import { getLogger } from '../../../common/log/loggers';
import { HostNotifier } from '../host/hostNotifier';

/** What people write in markdown, and how analytics calls it. */
export const markdownUsageLabels: { readonly [construct: string]: string } = {
  code: EventLabel.MdInlineCode,
  bold: EventLabel.MdInlineBold,
  highlight: EventLabel.MdInlineHighlight,
  italic: EventLabel.MdInlineItalic,
  emoji: EventLabel.MdInlineEmoji,
  h1: EventLabel.MdHeading1,
  h2: EventLabel.MdHeading2,
  h3: EventLabel.MdHeading3,
  h4: EventLabel.MdHeading4,
  h5: EventLabel.MdHeading5,
  h6: EventLabel.MdHeading6,
  blockquote: EventLabel.MdBlockquote,
  hr: EventLabel.MdHorizontalRule,
  orderedlist: EventLabel.MdOrderedList,
  unorderedlist: EventLabel.MdUnorderedList,
  todolist: EventLabel.MdTaskList,
  codeblock: EventLabel.MdCodeblock,
  mathblock: EventLabel.MdFormula,
  images: EventLabel.MdImages,
  subscript: EventLabel.MdInlineSubscript,
  supscript: EventLabel.MdInlineSuperscript,
  superscript: EventLabel.MdInlineSuperscript,
  link: EventLabel.MdInlineLink,
  strikethrough: EventLabel.MdInlineStrikethrough,
};

export type MarkdownMethod = 'input' | 'paste';

export function trackMarkdownUsage(construct: string, method: MarkdownMethod): void {
  try {
    HostNotifier.send('analytics', {
      category: EventCategory.BrimLeaf,
      action: EventAction.Markdown,
      label: markdownUsageLabels[construct],
      segments: { method },
    });
  } catch (error) {
    getLogger('markdown').error('markdownAnalytic error:', error);
  }
}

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
