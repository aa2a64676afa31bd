import { changeTagName } from '../../base/dom/changeNodes';
import { getTagName } from '../../base/dom/nodeKinds';
import { format } from '../../base/editor/format';
import { createListItem, type ListKind } from '../../base/lists/listQueries';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { getStyle } from '../../base/styles/styleText';

interface OpenList {
  element: HTMLElement;
  level: number;
}

const officePrefix = 'o\\:p';

/** Office programs write lists as paragraphs that say how deep they stand and which sign they have. */
class OfficeLists {
  private open: OpenList[] = [];

  close(): void {
    this.open = [];
  }

  place(line: HTMLElement, level: number, kind: ListKind): void {
    const list = this.listFor(line, level, kind);
    const item = createListItem();
    const paragraph = changeTagName(line, 'div');
    for (const name of ['class', 'style']) paragraph.removeAttribute(name);
    item.append(paragraph);
    list.append(item);
  }

  private listFor(line: HTMLElement, level: number, kind: ListKind): HTMLElement {
    while (this.open.length && this.open.at(-1)!.level > level) this.open.pop();
    const last = this.open.at(-1);
    if (last?.level === level && getTagName(last.element) === kind) return last.element;
    const element = document.createElement(kind);
    if (!last) line.before(element);
    else if (last.level < level) last.element.append(element);
    else {
      this.open.pop();
      last.element.parentNode!.append(element);
      if (last.element.parentNode === line.parentNode) last.element.after(element);
    }
    this.open.push({ element, level });
    return element;
  }
}

const isOffice = (element: Element) =>
  (element.getAttribute('style') ?? '').includes('mso') || /(?:^|\s)Mso/.test(element.className);

/** Takes the written sign of an item away, and tells by it which list it is. */
function takeMarker(line: Element): ListKind {
  const marker = line.querySelector('span[style*="mso-list:"]');
  if (!marker || !/ignore/i.test(getStyle(marker, 'mso-list'))) return 'ul';
  const kind = /[a-z0-9]+[.)]/i.test(marker.textContent ?? '') ? 'ol' : 'ul';
  const around = marker.parentElement;
  if (around?.localName === 'span' && around.childNodes.length === 1) around.remove();
  else marker.remove();
  return kind;
}

export class MSOfficeFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.MSOfficeFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (this.editor!.context.format !== format.CLIPBOARD) return;
    const lists = new OfficeLists();
    for (const line of content.querySelectorAll<HTMLElement>('div, p')) {
      if (!isOffice(line)) {
        lists.close();
        continue;
      }
      const isEmptyLine = !line.textContent?.trim() && !line.querySelector('img');
      for (const mark of line.querySelectorAll(officePrefix)) mark.remove();
      const level = /level(\d+)/i.exec(getStyle(line, 'mso-list'))?.[1];
      if (level) lists.place(line, Number(level), takeMarker(line));
      else {
        lists.close();
        for (const name of ['class', 'style']) line.removeAttribute(name);
        if (isEmptyLine) line.replaceChildren(document.createElement('br'));
        if (line.localName === 'p') changeTagName(line, 'div');
      }
    }
  }
}
