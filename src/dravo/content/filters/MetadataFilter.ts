import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  convertDataAttributesToStyles,
  convertStylesToDataAttributes,
  metadataExportSelectors,
  metadataImportSelectors,
} from '../../base/styles/metadata';

/** Keeps what a note says of its elements where no browser drops it. */
export class MetadataFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.MetadataFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const selector of metadataImportSelectors)
      for (const element of content.querySelectorAll(selector)) convertStylesToDataAttributes(element);
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const selector of metadataExportSelectors)
      for (const element of copy.querySelectorAll(selector)) convertDataAttributesToStyles(element);
  }
}
