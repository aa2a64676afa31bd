import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  convertDataAttributesToStyles,
  convertStylesToDataAttributes,
  metadataExportSelectors,
  metadataImportSelectors,
} from '../../base/styles/metadata';

/** The newer editor's formulas, of which a note often has no picture but a placeholder. */
const formulas = 'img[style*="--vq-latex"]';

/** To the newer editor a task list is a picture, of which it writes the name in its own way. */
const taskLists = 'img[style*="--vq-tasks"]';

/** Stored as base64, with "_" for "+". */
function texOf({ style }: HTMLElement): string {
  try {
    const bytes = atob(style.getPropertyValue('--vq-latex').trim().replaceAll('_', '+'));
    return new TextDecoder().decode(Uint8Array.from(bytes, byte => byte.charCodeAt(0)));
  } catch {
    return '';
  }
}

/** Keeps what a note says of its elements where no browser drops it. */
export class MetadataFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.MetadataFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const list of content.querySelectorAll(taskLists))
      list.setAttribute('style', list.getAttribute('style')!.replace('--vq-tasks', '-vq-tasks'));
    for (const selector of metadataImportSelectors)
      for (const element of content.querySelectorAll(selector)) convertStylesToDataAttributes(element);
    for (const formula of content.querySelectorAll<HTMLElement>(formulas))
      formula.setAttribute('aria-label', texOf(formula));
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const selector of metadataExportSelectors)
      for (const element of copy.querySelectorAll(selector)) convertDataAttributesToStyles(element);
    for (const formula of copy.querySelectorAll(formulas)) formula.removeAttribute('aria-label');
  }
}
