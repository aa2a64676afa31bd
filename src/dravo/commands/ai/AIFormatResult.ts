import { matches } from '../../base/dom/nodeKinds';
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { keepingSelection } from '../../base/range/saveCursor';
import { formatStyle } from './formatStyle';
import { type Heading, headingOf } from './headingOf';
import { textBlocks } from './noteBlocks';

/** A bold line that is longer is no heading. */
const longestHeading = 30;

const hasBold = (block: HTMLElement) =>
  block.querySelector('b') !== null ||
  [...block.childNodes].some(node => matches(node, '*') && node.style.fontWeight === 'bold');

/** Makes headings of numbered lines or, where there are none, of short bold ones. */
function applyHeadings(field: HTMLElement): void {
  const blocks = textBlocks(field).map(({ block }) => ({ block, text: block.textContent?.trim() ?? '' }));
  const numbered = blocks
    .map(({ block, text }) => [block, headingOf(text)] as const)
    .filter(([, kind]) => kind);
  const bold = blocks
    .filter(({ block, text }) => hasBold(block) && text.length <= longestHeading)
    .map(({ block }) => [block, 'h1'] as const);
  for (const [block, kind] of numbered.length ? numbered : bold) {
    if (!block.textContent) continue;
    const heading = document.createElement(kind as Heading);
    heading.append(...block.childNodes);
    block.replaceWith(heading);
  }
}

/** Gives the note headings and an even look. */
export class AIFormatResult extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('AIFormatResult', 'aiformatresult');
  }

  override execCommandInternal(): true {
    const { field } = this.editor!;
    keepingSelection(this.editor!.getRange(), () => {
      for (const [name, format] of Object.entries({ markdown: applyHeadings, style: formatStyle }))
        try {
          format(field);
        } catch (error) {
          this.log.severe(`format ${name} error: `, error);
        }
    });
    pageCommands().notifyAsync('contentChanged', { module: 'content' });
    pageCommands().notify('aiFormatingDone', { result: true });
    return true;
  }
}
