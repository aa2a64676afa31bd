/*
 * Text fields of a card, from one line to many. Setup picks the element that is written in and
 * then hands it to the shared plain-text setup; getHTML reads that same element again.
 */
import { subElements } from '../FieldInfo';
import { plainTextHTMLFromElement } from '../plainTextHTMLFromElement';
import { setupPlainTextFieldFormFieldInfo } from '../setupPlainTextFieldFormFieldInfo';
import { Field } from './Field';

export class TitleField extends Field {
  override getHTML(): string {
    return plainTextHTMLFromElement(this.fieldInfo.node);
  }
}

export class PlainTextField extends TitleField {
  override setup(): void {
    const info = this.fieldInfo;
    // What stands beside the value is its label.
    info.node = subElements(info.container, 'value')[0] ?? info.node;
    if (info.isMultiline && !info.node.matches('div')) {
      // Written over lines that stand right in a span, letters go nowhere.
      const lines = document.createElement('div');
      // The spread copies the live list first, as each node leaves it when it moves.
      lines.append(...info.node.childNodes);
      info.node.append(lines);
      info.node = lines;
    }
    setupPlainTextFieldFormFieldInfo(info);
  }
}

export class PlainTextArea extends PlainTextField {
  override setup(): void {
    // Has to come first: the setup above reads it to wrap the lines and to normalize them.
    this.fieldInfo.isMultiline = true;
    super.setup();
  }

  override getHTML(): string {
    return plainTextHTMLFromElement(this.fieldInfo.node, true);
  }
}
