/*
 * Turns likely heading lines into heading elements, then spaces and indents the note's blocks. The
 * caret and the reading place are taken down before the blocks change and put back afterwards, and
 * the host is told last.
 */
import { matches } from '../../base/dom/nodeKinds';
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { normalize } from '../../base/range/normalize';
import { ReadingPlace } from '../../base/range/ReadingPlace';
import { formatStyle } from './formatStyle';
import { type Heading, headingOf } from './headingOf';
import { textBlocks } from './noteBlocks';

/** A bold line that is longer is no heading. */
const longestHeading = 30;

const hasBold = (block: HTMLElement) =>
  block.querySelector('b') !== null ||
  [...block.childNodes].some(node => matches(node, '*') && node.style.fontWeight === 'bold');

interface HeadingRecord {
  block: HTMLElement;
  headlineType: Heading;
}

const textOf = (block: HTMLElement) => block.textContent?.trim() ?? '';

/**
 * Keeps the blocks whose trimmed text headingOf gives a level for.
 */
const matchHeaderWithRegex = (blocks: HTMLElement[]): HeadingRecord[] =>
  blocks.flatMap(block => {
    const headlineType = headingOf(textOf(block));
    return headlineType ? [{ block, headlineType }] : [];
  });

/**
 * Bold lines of up to 30 characters all become h1, as they have no number to tell a level by.
 */
const matchHeaderWithMark = (blocks: HTMLElement[]): HeadingRecord[] =>
  blocks
    .filter(block => hasBold(block) && textOf(block).length <= longestHeading)
    .map(block => ({ block, headlineType: 'h1' }));

/** Makes headings of numbered lines or, where there are none, of short bold ones. */
function applyHeadings(field: HTMLElement): void {
  const blocks = textBlocks(field).map(({ block }) => block);
  const numbered = matchHeaderWithRegex(blocks);
  // One numbered line is enough for the bold ones to be ignored.
  for (const { block, headlineType } of numbered.length ? numbered : matchHeaderWithMark(blocks)) {
    if (!block.textContent) continue;
    const heading = document.createElement(headlineType);
    // The child nodes are moved, not copied, so a caret noted within one of them still points into
    // the note.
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
    const { field, selection } = this.editor!;
    // A clone outlives the removal of the selection's ranges below. Without focus in the field no
    // caret is restored.
    const left = document.activeElement === field ? this.editor!.getRange()?.cloneRange() : undefined;
    const { endContainer, endOffset } = normalize(left) ?? {};
    const place = new ReadingPlace(field);
    place.note();
    // Headings come first, since formatStyle doesn't indent them. Each step has its own try, so
    // the second runs even if the first fails.
    for (const [name, format] of Object.entries({ markdown: applyHeadings, style: formatStyle }))
      try {
        format(field);
      } catch (error) {
        this.log.severe(`format ${name} error: `, error);
      }
    document.getSelection()?.removeAllRanges();
    // A heading is a new element, with the text that it had. Of an empty line that has gone the range keeps the place.
    if (endContainer?.isConnected) selection.select(endContainer, endOffset);
    else if (left) selection.select(left.endContainer, left.endOffset);
    place.restore();
    pageCommands().notifyAsync('contentChanged', { module: 'content' });
    pageCommands().notify('aiFormatingDone', { result: true });
    return true;
  }
}
