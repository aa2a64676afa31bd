/*
 * Builds a markdown-it parser by swapping, adding and switching off rules, then sets how the
 * resulting tokens become HTML. Block rules split the text into tokens, blank lines are put back
 * among them, and inline rules then fill their children. The order of registration decides which
 * rule sees a character first.
 */
import MarkdownParser, { type MarkdownIt } from 'markdown-it';
import { full as emoji } from 'markdown-it-emoji';
import mark from 'markdown-it-mark';
import { EMPTY_IMAGE_URL } from '../../base/resources/resourceUrls';
import { bold, code, formulaSource, path } from '../../base/text/markdownRules';
import { bareHeading, blankLines, fence, hr, noQuote, paragraph, terminate, underlined } from './blockRules';
import { address, codeSpan, formula, noEmoji, password, script, withoutPatterns } from './inlineRules';
import { list } from './listRule';

/** Writes a formula as the clipboard has it. */
type FormulaWriter = (source: string) => string;

/** Markdown as people paste it into notes: CommonMark, with each line a paragraph, and with what notes have more. */
export function createMarkdownParser(writeFormula: FormulaWriter): MarkdownIt {
  const parser = new MarkdownParser();
  const { block, inline, renderer } = parser;

  // A line that defines a link would vanish.
  parser.disable(['table', 'code', 'reference']);
  parser.core.ruler.after('block', 'blank_lines', blankLines);
  // "at" keeps the built-in name, so rules can still be switched by it, but replaces the alt list,
  // which names the rules this one may interrupt.
  block.ruler.at('fence', fence, { alt: ['paragraph', 'reference', 'blockquote', 'list'] });
  block.ruler.at('hr', hr, { alt: ['paragraph', 'reference', 'blockquote', 'list'] });
  block.ruler.at('list', list, { alt: ['paragraph', 'reference', 'blockquote'] });
  block.ruler.before('heading', 'bare_heading', bareHeading);
  block.ruler.before('blockquote', 'no_quote', noQuote);
  block.ruler.at('lheading', underlined);
  block.ruler.at('paragraph', paragraph);
  // Answers only silent calls, so it serves purely through its alt list.
  block.ruler.after('paragraph', 'terminate', terminate, { alt: ['paragraph', 'blockquote'] });

  inline.State = withoutPatterns(inline.State);
  // Each "after text" goes directly behind "text", so the last added runs first: code, password,
  // path, address.
  inline.ruler.after('text', 'address', address);
  inline.ruler.after('text', 'path', path);
  inline.ruler.after('text', 'password', password);
  // Added after the disable call above, which would otherwise switch off this inline rule along
  // with the block rule "code".
  inline.ruler.after('text', 'code', code);
  inline.ruler.before('emphasis', 'bold', bold);
  inline.ruler.before('escape', 'math_inline', formula);
  inline.ruler.before('escape', 'formula_source', formulaSource);
  inline.ruler.at('backticks', codeSpan);
  inline.ruler.after('emphasis', 'sup', script('^', 'sup'));
  inline.ruler.after('emphasis', 'sub', script('~', 'sub'));
  parser.use(mark).use(emoji);
  // Needs the emoji plugin's rule to exist already, and must run before it to retype text it
  // should skip.
  parser.core.ruler.before('emoji', 'no_emoji', noEmoji);

  renderer.rules.emoji = (tokens, i) => `<span class="mdEmoji">${tokens[i].content}</span>`;
  // The writer's result goes in unescaped, so it must be finished markup.
  renderer.rules.math_inline = (tokens, i) => `<eq>${writeFormula(tokens[i].content)}</eq>`;
  const { image } = renderer.rules;
  renderer.rules.image = (tokens, i, ...rest) => {
    if (!tokens[i].attrGet('src')) tokens[i].attrSet('src', EMPTY_IMAGE_URL);
    return image!(tokens, i, ...rest);
  };
  renderer.rules.blank_line = () => '<p><br></p>';
  renderer.rules.softbreak = () => '</p><p>';
  return parser;
}
