import { parseInert } from '../../../common/dom/inertDocument';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { withoutInvalidXml } from '../../../common/text/withoutInvalidXml';
import { flattenElement, wrap } from '../../base/dom/changeNodes';
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isBr, isLi, matches } from '../../base/dom/nodeKinds';
import { format } from '../../base/editor/format';
import { parseSafely } from '../../base/editor/parseSafely';
import { mergeSiblingUls } from '../../base/lists/normalizeLists';
import { INVALID_HTML_CHARS } from '../../base/normalize/normalizeHtml';
import { objectLine } from '../../base/normalize/partialNormalize';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { getStyle, removeStyle } from '../../base/styles/styleText';
import { sanitize } from './sanitize';

const startTag = /<\s*vq-note\b[^>]*>/;
const endTag = /<\/\s*vq-note\s*>/;
const emptyRoot = /<\s*vq-note\s*\/\s*>/;
const xhtml = 'http://www.w3.org/1999/xhtml';

/** What the note as a whole says beside its content. */
const rootAttributes = ['bgcolor', 'title', 'lang', 'dir', 'text'];
const editorAttributes = ['id', 'class', 'contenteditable'];
const isEditorAttribute = (name: string) =>
  editorAttributes.includes(name) || /^(?:data-|x-apple-data-detectors)/.test(name);

/** The newer editor knows raised and lowered text by its tags alone. */
function writeScriptsAsTags(content: HTMLElement): void {
  for (const element of content.querySelectorAll<HTMLElement>(':is(span, a)[style*="vertical-align"]')) {
    const tag = { super: 'sup', sub: 'sub' }[getStyle(element, 'vertical-align')];
    if (!tag) continue;
    removeStyle(element, 'vertical-align');
    if (getStyle(element, 'font-size') === 'smaller') removeStyle(element, 'font-size');
    wrap(element, content.ownerDocument.createElement(tag));
    if (element.localName === 'span' && !element.attributes.length) flattenElement(element);
  }
}

/** The mark of a selection may stand before the box. */
const startsWithBox = (item: Element) => /^(?:<(?!vq-todo)[^>]*>)*<vq-todo/.test(item.innerHTML);

/** To the newer editor one box makes a check list of all items: those without are written as lists of their own. */
function partByBoxes(list: Element): void {
  if (!list.querySelector('vq-todo')) return;
  const items = [...list.children].filter(isLi);
  const boxes = items.map(startsWithBox);
  for (let i = items.length - 1; i > 0; i--) {
    if (boxes[i] === boxes[i - 1]) continue;
    const nodes = [...list.childNodes];
    const rest = list.cloneNode(false) as Element;
    rest.append(...nodes.slice(nodes.indexOf(items[i])));
    list.after(rest);
  }
}

/** Reads the stored note, and writes it. */
export class VqmlFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.VqmlFilter');
  }

  private get isVqml(): boolean {
    return this.editor?.context.format === format.VQML;
  }

  override prepareContentsHtml(text: string): string {
    if (!text) return text;
    const start = startTag.exec(text);
    const end = endTag.exec(text);
    if (this.isVqml) this.keepRootAttributes(start?.[0] ?? '');
    if (emptyRoot.test(text)) return '';
    // A note that was cut off still has its text.
    if (start) return text.slice(start.index + start[0].length, end?.index).trim();
    if (this.isVqml) {
      this.log.info('html:');
      this.log.severe('Cannot find vq-note node in VQML');
    }
    return text.trim();
  }

  /** The field stands for the root while the note is edited. */
  private keepRootAttributes(tag: string): void {
    const root = parseSafely(`${tag}</vq-note>`, format.VQML).firstElementChild;
    for (const name of rootAttributes) {
      const value = root?.getAttribute(name);
      if (value) this.editor?.field.setAttribute(name, value);
      else this.editor?.field.removeAttribute(name);
    }
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const only = content.firstElementChild;
    if (
      content.childNodes.length === 1 &&
      only?.localName === 'span' &&
      !only.attributes.length &&
      only.firstChild
    )
      flattenElement(only);
  }

  override cleanContentsDom(copy: HTMLElement): void {
    if (!this.isVqml) return;
    for (const line of copy.querySelectorAll(`:scope > [${objectLine}]:not([style])`)) {
      // After an embedded file a line break gives the caret its place.
      const [object, ...others] = [...line.childNodes].filter(node => !isBr(node));
      if (matches(object, 'img, vq-media, a') && !others.length) line.replaceWith(object);
    }
    // The copy's own element is the field, which the writer replaces.
    for (const child of [...copy.childNodes]) sanitize(child);
  }

  override cleanContentsHtml(text: string): string {
    return this.isVqml ? this.write(parseInert(text.replaceAll(zeroWidthSpace, ''))) : text;
  }

  private write(content: HTMLElement): string {
    const root = document.implementation.createDocument(xhtml, 'vq-note').documentElement;
    for (const name of rootAttributes) {
      const value = this.editor?.field.getAttribute(name);
      if (value) root.setAttribute(name, value);
    }
    for (const element of content.querySelectorAll('*')) {
      if (element.localName === 'vq-cursor') element.remove();
      else
        for (const name of element.getAttributeNames())
          if (isEditorAttribute(name)) element.removeAttribute(name);
    }
    for (const copied of content.querySelectorAll('[style*="-vq-clipboard"]'))
      removeStyle(copied, '-vq-clipboard');
    writeScriptsAsTags(content);
    for (const list of content.querySelectorAll('ul')) partByBoxes(list);
    // As they are when the note is read again.
    mergeSiblingUls(content);
    while (content.firstChild) root.append(content.firstChild);
    const markup = new XMLSerializer()
      .serializeToString(root)
      .replace(INVALID_HTML_CHARS, '')
      // Only the root declares it: all that it holds is of the same kind.
      .replace(` xmlns="${xhtml}"`, '')
      .replace(/<(vq-todo|vq-media)\b([^>]*[^>/]|)><\/\1>/g, '<$1$2 />');
    return vqmlDoctype + withoutInvalidXml(markup);
  }
}
