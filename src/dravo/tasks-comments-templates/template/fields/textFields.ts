/*
 * Gives the title and text fields of a card their value as plain text, and two of them a shared
 * setup.
 */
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
    setupPlainTextFieldFormFieldInfo(this.fieldInfo);
  }
}

export class PlainTextArea extends Field {
  override setup(): void {
    // The flag must be there before the setup, which gets the same object.
    this.fieldInfo.isMultiline = true;
    setupPlainTextFieldFormFieldInfo(this.fieldInfo);
  }

  override getHTML(): string {
    return plainTextHTMLFromElement(this.fieldInfo.node, true);
  }
}
