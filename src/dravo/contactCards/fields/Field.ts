import { closest } from '../../base/dom/walkNodes';
import { EditorLogger } from '../../base/log/editorLog';
import { getStyle } from '../../base/styles/styleText';
import { type FieldInfo, iterateFields, subElements, TEMPLATE_STYLE_ATTR_CONTEXT_NAME } from '../FieldInfo';

const log = new EditorLogger('dravo.template.Field');
const images = ['card-image', 'profile-image'];

/** Markup that is read again knows no link within a link, and no lines within a paragraph. */
function keepParseable(place: HTMLElement, container: HTMLElement): void {
  const around = closest(place, 'a');
  if (around && container.contains(around)) {
    const link = place.querySelector('a');
    if (link) around.setAttribute('href', link.getAttribute('href') ?? '');
    else around.removeAttribute('href');
    link?.replaceWith(...link.childNodes);
  }
  const lines = closest(place, 'p, h1, h2, h3, h4, h5, h6') ? [...place.querySelectorAll('div')] : [];
  for (const [i, line] of lines.entries()) {
    if (i) line.before(document.createElement('br'));
    line.replaceWith(line.textContent ?? '');
  }
}

/** A value of the card: how it is edited, and how it comes back into the note. */
export class Field {
  private loaded?: { html: string | null; context?: string };

  constructor(readonly fieldInfo: FieldInfo) {}

  setup(): void {}

  /** The text was changed while nobody writes in it. */
  showValue(): void {}

  /** The field shows its value in a simpler form. Until somebody changes it, the note keeps the stored one. */
  markLoaded(): void {
    this.loaded = { html: this.getHTML(), context: this.context };
  }

  private get context(): string | undefined {
    const { contextNode } = this.fieldInfo;
    return contextNode && getStyle(contextNode, TEMPLATE_STYLE_ATTR_CONTEXT_NAME);
  }

  getHTML(): string | null {
    return this.fieldInfo.node.innerHTML;
  }

  /** Writes the value into its place in the note as it was loaded. */
  copyCurrentValueToDom(content: ParentNode): void {
    const { index, type, name } = this.fieldInfo;
    const target = iterateFields(content)[index];
    if (!target) {
      log.severe(`No matching container found for ${name} @ index ${index}`);
      return;
    }
    if (target.type !== type) log.severe(`Wrong field type at correct field index! ${type} @ index ${index}`);
    const [context, html] = [this.context, this.getHTML()];
    if (context && context !== this.loaded?.context) this.writeContext(target.node, context);
    // What can't be written in changes only with the fields that it holds, which save themselves.
    const canBeWritten = this.fieldInfo.node.matches('.vq-editable');
    if (images.includes(name) || !canBeWritten || html === this.loaded?.html) return;
    const [place = target.node] = subElements(target.node, 'value');
    place.innerHTML = html || '&nbsp;';
    keepParseable(place, target.node);
  }

  private writeContext(target: HTMLElement, name: string): void {
    const [place] = subElements(target, 'context');
    if (!place) {
      log.severe(`No matching context node for ${name}`);
      return;
    }
    // Others look for the markers beside it by their exact text.
    const style = place.getAttribute('style')!;
    const stored = new RegExp(`(${TEMPLATE_STYLE_ATTR_CONTEXT_NAME}\\s*:\\s*)[^;]*`);
    place.setAttribute(
      'style',
      stored.test(style)
        ? style.replace(stored, `$1${name}`)
        : `${style.replace(/;?\s*$/, ';')}${TEMPLATE_STYLE_ATTR_CONTEXT_NAME}:${name};`,
    );
    place.textContent = this.fieldInfo.template.opt.localization[`${name}-label`] || name;
  }
}

/** Is shown as it was stored, and can't be edited. */
export class NoopField extends Field {}
