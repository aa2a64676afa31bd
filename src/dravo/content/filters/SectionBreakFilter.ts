import { BasePlugin } from '../../base/plugins/BasePlugin';
import { setMetadata } from '../../base/styles/metadata';

const marker = '-corvanta-vqcp-section-break';

/** A section break is hidden where the note is read. */
export class SectionBreakFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.SectionBreakFilter');
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const element of copy.querySelectorAll<HTMLElement>(`[style*="${marker}"], [data${marker}]`)) {
      element.style.display = 'none';
      // The browser has just dropped a marker that stood in the style.
      setMetadata(element, marker, true);
    }
  }
}
