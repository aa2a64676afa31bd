/*
 * Holds one field of a template card and writes its current value back into the content of the
 * note. The place is found by the field's index, so the content must yield its fields in the same
 * order as before. Subclasses change how the value is read, while the writing is shared.
 */
import { EditorLogger } from '../../../base/log/editorLog';
import { getStyle, setStyle } from '../../../base/styles/styleText';
import { type FieldInfo, iterateFields, subElements, TEMPLATE_STYLE_ATTR_CONTEXT_NAME } from '../FieldInfo';

const log = new EditorLogger('dravo.template.Field');
const images = ['card-image', 'profile-image'];

/** A value of the card: how it is edited, and how it comes back into the note. */
export class Field {
  constructor(readonly fieldInfo: FieldInfo) {}

  setup(): void {}

  getHTML(): string | null {
    return this.fieldInfo.node.innerHTML;
  }

  /** Writes the value into its place in the note as it was loaded. */
  copyCurrentValueToDom(content: ParentNode): void {
    const { index, type, name, contextNode } = this.fieldInfo;
    const target = iterateFields(content)[index];
    if (!target) {
      log.severe(`No matching container found for ${name} @ index ${index}`);
      return;
    }
    if (target.type !== type) log.severe(`Wrong field type at correct field index! ${type} @ index ${index}`);
    const context = contextNode && getStyle(contextNode, TEMPLATE_STYLE_ATTR_CONTEXT_NAME);
    if (context) this.writeContext(target.node, context);
    // By now the context is written; for a picture nothing else is, and its node stays as the
    // content has it.
    if (images.includes(name)) return;
    const [place = target.node] = subElements(target.node, 'value');
    // An empty or null value becomes a non-breaking space, so that the place isn't left without
    // content.
    place.innerHTML = this.getHTML() || '&nbsp;';
  }

  private writeContext(target: HTMLElement, name: string): void {
    const [place] = subElements(target, 'context');
    if (!place) {
      log.severe(`No matching context node for ${name}`);
      return;
    }
    setStyle(place, TEMPLATE_STYLE_ATTR_CONTEXT_NAME, name);
    place.textContent = this.fieldInfo.template.opt.localization[`${name}-label`] || name;
  }
}
