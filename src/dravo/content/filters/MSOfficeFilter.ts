/*
 * Turns lines pasted from office programs into plain divs without class or style, after rebuilding
 * their lists. For outside content in two of the clients, a last pass then fills empty lines that
 * would collapse.
 */
import {
  dropHolders,
  hasOfficeStyle,
  rebuildPastedLists,
} from '../../../common/foreignMarkup/rebuildPastedLists';
import { changeTagName } from '../../base/dom/changeNodes';
import { isEmptyContent, isSeeminglyEmpty } from '../../base/dom/emptiness';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/**
 * Mso counts only at the start of a class name: "MsoNormal" matches, "xMso" does not.
 */
const isOffice = (element: Element) => hasOfficeStyle(element) || /(?:^|\s)Mso/.test(element.className);

/** A browser hands an office program's empty lines on as blocks without height. */
function keepEmptyLines(content: DocumentFragment): void {
  for (const line of content.querySelectorAll('div, p')) {
    // Skips lines at the top level, lines that hold other lines, and lines with content.
    if (line.parentNode === content || line.querySelector('div, p') || !isEmptyContent(line)) continue;
    if (!line.firstChild) line.append(document.createElement('br'));
    else if (line.innerHTML !== '<br>') line.textContent = '\u00a0';
  }
}

export class MSOfficeFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.MSOfficeFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (this.editor!.context.format !== format.CLIPBOARD) return;
    // Has to come before the loop, which removes the classes and styles that tell office lines
    // from others.
    rebuildPastedLists(content);
    for (const line of content.querySelectorAll<HTMLElement>('div, p')) {
      if (!isOffice(line)) continue;
      // Decided before the line is changed. A table without text still counts as content, or
      // replaceChildren would delete it.
      const isEmptyLine = isSeeminglyEmpty(line) && !line.querySelector('table');
      dropHolders(line);
      for (const name of ['class', 'style']) line.removeAttribute(name);
      if (isEmptyLine) line.replaceChildren(document.createElement('br'));
      if (line.localName === 'p') changeTagName(line, 'div');
    }
    const { config, context } = this.editor!;
    if (context.copyPaste.externalContent && ['web', 'pelvane'].includes(config.client))
      keepEmptyLines(content);
  }
}
