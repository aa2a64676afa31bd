import { format } from '../../base/editor/format';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { createSummary, type SummaryValue } from './createSummary';

/** Puts the host's summary of the note above it. */
export class Summary extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Summary', 'summary');
  }

  override execCommandInternal(_: string, value?: SummaryValue): true {
    const { field } = this.editor!;
    // What stands at a fixed place would cover the summary.
    for (const element of field.querySelectorAll<HTMLElement>('[style*="position"]'))
      if (['absolute', 'fixed'].includes(element.style.position)) element.style.removeProperty('position');
    const markup = createSummary(value ?? {}).map(({ outerHTML }) => outerHTML);
    field.prepend(this.editor!.plugins.importContents(markup.join(''), format.CLIENT_HTML));
    window.scrollTo(window.scrollX, 0);
    return true;
  }

  /** The text of all summaries, with its special characters still written as references. */
  override queryCommandValue(): string | undefined {
    const blocks = [...this.editor!.field.children].filter(block =>
      block.getAttribute('style')?.includes('--vq-summary'),
    );
    if (!blocks.length) return;
    const markup = blocks.map(({ outerHTML }) => outerHTML).join('');
    return markup.replace(/<[^>]*>/g, '').replaceAll('&nbsp;', ' ');
  }
}
