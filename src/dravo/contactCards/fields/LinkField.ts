/*
 * Lets a value be edited as a line of text and shows it as a link otherwise. `setup` puts both
 * forms into the value's place and hides one of them. Leaving the line rebuilds the link from its
 * text, and `getHTML` builds the markup to be saved from the same text.
 */
import { isWindowLeft } from '../../../common/dom/isWindowLeft';
import { addressRuns } from '../../../common/trust/addresses';
import { plainText } from '../../base/dom/plainText';
import { setStyle } from '../../base/styles/styleText';
import { findSubElementByName } from '../FieldInfo';
import { setupPlainTextFieldFormFieldInfo } from '../setupPlainTextFieldFormFieldInfo';
import { Field } from './Field';

/**
 * An address that `addressRuns` matches becomes a plain text node, so callers can't count on
 * getting an element.
 */
export function createLink(href: string, text: string): Node {
  if (addressRuns(href)) return document.createTextNode(text);
  const link = document.createElement('a');
  link.setAttribute('href', href);
  link.textContent = text;
  return link;
}

/** Shows its value as a link, and as text while one writes. */
export class LinkField extends Field {
  private hasLine = false;

  createRepresentationElement(value: string): Node {
    return createLink(value, value);
  }

  getValue(): string {
    return plainText(this.fieldInfo.node)
      .replace(/\s*\n\s*/g, ' ')
      .trim();
  }

  override setup(): void {
    const info = this.fieldInfo;
    const { container, template } = info;
    const place = findSubElementByName(container, 'value');
    if (!place) return;
    // `getValue` reads whatever `info.node` is: first the stored place, and the new line from
    // below on. The text must be taken before `replaceChildren` empties the place.
    info.node = place;
    const line = document.createElement('div');
    line.textContent = this.getValue();
    setStyle(place, 'text-decoration', 'none');
    const preview = document.createElement('div');
    preview.className = 'vq-editable-preview';
    const shown = document.createElement('span');
    preview.append(shown);
    place.replaceChildren(line, preview);
    info.node = line;
    this.hasLine = true;
    setupPlainTextFieldFormFieldInfo(info);

    const showLine = (isShown: boolean) => {
      line.classList.toggle('vq-editable-hidden', !isShown);
      preview.classList.toggle('vq-editable-hidden', isShown);
    };
    // Takes the place of the empty method of `Field`, so `History` can refresh the link after a
    // step in a field without focus.
    this.showValue = () => {
      const value = this.getValue();
      const representation = this.createRepresentationElement(value);
      if (representation instanceof Element) representation.setAttribute('tabindex', '-1');
      shown.replaceChildren(...(value ? [representation] : []));
      line.textContent = value;
      // Without a value the line stays visible, as an empty preview would offer nothing to press.
      showLine(!value);
    };
    this.showValue();
    const edit = () => {
      showLine(true);
      line.focus();
    };
    preview.addEventListener('click', ({ target }) => {
      if (!template.config.readOnly && !(target as Element).closest('a')) edit();
    });
    // The Tab key finds no line that isn't shown. A press may be the begin of a selection.
    let isPressed = false;
    // A press moves the focus before the click arrives. The flag keeps that focus from opening the
    // line, and the timeout clears it afterwards, so focus by the Tab key still opens it.
    preview.addEventListener('mousedown', () => {
      isPressed = true;
      setTimeout(() => (isPressed = false));
    });
    preview.addEventListener('focus', () => isPressed || edit());
    line.addEventListener('focus', () => showLine(true));
    line.addEventListener('blur', event => {
      // If only the window was left, the line stays open for further writing.
      if (!isWindowLeft(event)) this.showValue();
    });
    container.classList.add('vq-editable-container');
  }

  override getHTML(): string | null {
    // Without a place for its value it was never edited.
    if (!this.hasLine) return super.getHTML();
    const value = this.getValue();
    if (!value) return '&nbsp;';
    const holder = document.createElement('div');
    // Built anew instead of read from the preview, so the `tabindex` set there isn't saved.
    holder.append(this.createRepresentationElement(value));
    return holder.innerHTML;
  }
}
