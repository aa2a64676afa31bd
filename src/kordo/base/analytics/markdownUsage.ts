/*
 * Sends the host one analytics event for a use of markdown, labelled by construct and with the
 * method as a segment. The spellings supscript and superscript share a label.
 */
import { EventAction, EventCategory, EventLabel } from '../../../common/analytics/vocabulary';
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

/**
 * For 'h2' and 'paste', the label is that of MdHeading2 and the segments are { method: 'paste' }.
 * A construct that the table lacks is still sent, with an undefined label.
 */
export function trackMarkdownUsage(construct: string, method: MarkdownMethod): void {
  try {
    HostNotifier.send('analytics', {
      category: EventCategory.BrimLeaf,
      action: EventAction.Markdown,
      label: markdownUsageLabels[construct],
      segments: { method },
    });
  } catch (error) {
    // An error thrown while sending ends here in the log, so counting does not interrupt the
    // caller's work.
    getLogger('markdown').error('markdownAnalytic error:', error);
  }
}
