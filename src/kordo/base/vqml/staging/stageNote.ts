import { inertDocument, parseInert } from '../../../../common/dom/inertDocument';
import { getLogger } from '../../../../common/log/loggers';
import { escapeMarkup } from '../../../../common/text/escapeMarkup';
import { withoutBreakEnds } from '../../../../common/text/withoutBreakEnds';
import { moveChildren, replaceWithAll } from '../../page/domNodes';
import type { HeadInfo } from '../../tables/headInfos';
import { getStyleProperty, setStyleProperty } from '../styles';
import { unknownElements } from '../unknownElements';
import { normalizeCodeblockDivs } from './codeBlocks';
import { collapseWhitespace } from './collapseWhitespace';
import { formsAsBlocks } from './formsAsBlocks';
import { nodesOf, removeLayoutSpace } from './layoutSpace';
import { oldAttributesAsStyles } from './oldAttributes';
import { convertPreformatted, replacePreElements } from './preformatted';
import { freeTextBesideChips, partFromMeetings } from './textBesideChips';

const log = getLogger('generateNoteDoc');

/** A smart table has one head record a column; older notes may lack some. */
function completeHeadInfos(container: Element): void {
  for (const table of container.querySelectorAll('table[style*="-vq-headInfos"]')) {
    const style = table.getAttribute('style')!.replace(/(^|;)\s*-vq-/g, '$1--vq-');
    const stored = getStyleProperty(style, '--vq-headInfos');
    if (!stored) continue;
    try {
      const infos: HeadInfo[] = JSON.parse(stored);
      const columns = table.querySelector('tr')!.children.length;
      if (infos.length >= columns) continue;
      while (infos.length < columns)
        infos.push({
          style: {},
          text: `列${infos.length + 1}`,
          cellStyle: { height: infos[0].cellStyle.height },
          countType: 'count',
        });
      table.setAttribute('style', setStyleProperty(style, '--vq-headInfos', JSON.stringify(infos)));
    } catch (error) {
      // The parser's message quotes the table's own text.
      log.error('处理列头信息失败', (error as Error).name);
    }
  }
}

const voidTags = /^(?:area|base|br|col|command|embed|hr|img|input|keygen|link|meta|param|source|track|wbr)$/i;

/** Notes are XML, the browser's parser reads HTML: there only void elements close themselves. */
export function openEmptyElements(markup: string, names = /./): string {
  return markup.replace(
    /<([a-z][\w:.-]*)(?![\w:.-])((?:[^"'<>]|"[^"]*"|'[^']*')*?)\/>/gi,
    (tag, name, attributes) =>
      voidTags.test(name) || !names.test(name) || /=[^\s"']*$/.test(attributes)
        ? tag
        : `<${name}${attributes}></${name}>`,
  );
}

/** They hold no text of the note. Nothing else needs taking out: only what a rule reads reaches the page. */
const unreadElements =
  'script, style, iframe, object, applet, frame, frameset, base, link, meta, title, template, noscript';

/** Notes are XML; to the browser's parser such a section is a comment. */
const sectionsAsText = (markup: string) =>
  markup.replace(/<!\[CDATA\[([\s\S]*?)\]\]>/g, (_, text: string) => escapeMarkup(text));

const lineEnd = /<(?:br[^>]*|\/(?:br|div|h\d|li|p|t[dr]))>[ \t]*[\r\n]/i;
const keptAsTheyCame = new RegExp(`<(${unknownElements.replaceAll(', ', '|')})\\b[^]*?</\\1>`, 'gi');

/**
 * Clipped pages and mails break their markup between lines: then no line break in a text is one of the note. This editor
 * breaks none, but keeps a player or a drawing with its own.
 */
const isLaidOut = (markup: string) =>
  lineEnd.test(markup) && lineEnd.test(markup.replace(keptAsTheyCame, ''));

/** The note's elements, outside the page, in the shape that the readers expect. */
export function stageNote(markup: string): HTMLElement {
  const container = parseInert(openEmptyElements(withoutBreakEnds(formsAsBlocks(sectionsAsText(markup)))));
  const unread = container.querySelectorAll(unreadElements);
  if (unread.length || /<[!?]/.test(markup)) {
    for (const element of unread) element.remove();
    for (const comment of nodesOf<Comment>(container, NodeFilter.SHOW_COMMENT)) comment.remove();
    container.normalize();
  }
  for (const root of container.querySelectorAll('vq-note')) replaceWithAll(root, root.childNodes);
  // Empty by definition: what a missing end tag put inside follows them.
  for (const element of Array.from(container.querySelectorAll('vq-media, vq-todo')).reverse())
    element.after(moveChildren(element, inertDocument.createDocumentFragment()));
  if (isLaidOut(markup)) collapseWhitespace(container);
  // It ends the line of a picture or file, which is a block here.
  for (const br of container.querySelectorAll(':scope div > vq-media + br:last-child'))
    if (br.previousSibling === br.previousElementSibling) br.remove();
  if (container.querySelector('pre')) replacePreElements(container);
  normalizeCodeblockDivs(container);
  for (const row of container.querySelectorAll<HTMLTableRowElement>('table tr[style*="-vq-compatible"]')) {
    if (row.style.getPropertyValue('--vq-compatible').trim() !== 'true') continue;
    // Who deletes all rows in the older editor leaves the titles, which need one to write in.
    const isLast = row.closest('table')!.rows.length === 1;
    row.outerHTML = isLast ? `<tr>${'<td></td>'.repeat(row.cells.length)}</tr>` : '';
  }
  completeHeadInfos(container);
  convertPreformatted(container);
  if (/>[ \t\r\n\f]+</.test(markup)) removeLayoutSpace(container);
  if (/\s(?:v?align|bgcolor)\s*=/i.test(markup)) oldAttributesAsStyles(container);
  freeTextBesideChips(container);
  partFromMeetings(container);
  setUnknownAside(container);
  return container;
}

/** Elements that the editor has no form for are kept as they came, as blocks between the others. */
export function setUnknownAside(container: Element): void {
  for (const element of container.querySelectorAll(unknownElements)) {
    if (element.parentElement?.closest(unknownElements)) continue;
    const aside = inertDocument.createElement('foreign-content');
    aside.setAttribute('vqml', element.outerHTML);
    element.replaceWith(aside);
  }
}
