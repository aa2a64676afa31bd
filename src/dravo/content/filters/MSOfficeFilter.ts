import { rebuildPastedLists } from '../../../common/word/rebuildPastedLists';
import { changeTagName } from '../../base/dom/changeNodes';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';

const isOffice = (element: Element) =>
  (element.getAttribute('style') ?? '').includes('mso') || /(?:^|\s)Mso/.test(element.className);

export class MSOfficeFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.MSOfficeFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (this.editor!.context.format !== format.CLIPBOARD) return;
    rebuildPastedLists(content);
    for (const line of content.querySelectorAll<HTMLElement>('div, p')) {
      if (!isOffice(line)) continue;
      const isEmptyLine = !line.textContent?.trim() && !line.querySelector('img');
      for (const mark of line.querySelectorAll('o\\:p')) mark.remove();
      for (const name of ['class', 'style']) line.removeAttribute(name);
      if (isEmptyLine) line.replaceChildren(document.createElement('br'));
      if (line.localName === 'p') changeTagName(line, 'div');
    }
  }
}
