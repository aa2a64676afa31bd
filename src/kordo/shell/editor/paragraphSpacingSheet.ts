import { paragraphSpacingStyle, type SpacingKind, type SpacingMode } from '../../base/looks/paragraphSpacing';
import { watchLayout } from '../../base/store/watchStore';

/**
 * The blocks that have a spacing: those directly in the note, and the items of its lists. A line that
 * belongs to a book's passage has none.
 */
const selectors: readonly (readonly [kind: SpacingKind, selector: string])[] = [
  ['', '.kordo > .kordo-block:not(ol, ul, .p, .heading, vq-blockquote), .kordo > :is(hr, vq-table)'],
  ['p', '.kordo > .p > .p-content:not([data-summary])'],
  ...([1, 2, 3, 4, 5, 6] as const).map(level => [`h${level}`, `.kordo > h${level}`] as const),
  ['li', '.kordo > :is(ol, ul) li.kordo-block'],
  ['blockquote', '.kordo > vq-blockquote'],
  ['smarttable', '.kordo > vq-smarttable'],
];

/** High contrast would show the transparent borders that space the blocks. */
const unseen = `@media (forced-colors: active) {
  ${selectors.map(([, selector]) => selector).join()} {border-top-color: Canvas; border-bottom-color: Canvas}
}`;

const ruleTexts = (mode: SpacingMode) => [
  ...selectors.map(([kind, selector]) => `${selector} {${paragraphSpacingStyle(mode, kind)}}`),
  unseen,
];

/**
 * Spaces the note's blocks as its page settings say. A style sheet does it for all blocks at once, so that
 * typing in a long note has nothing to do with it.
 */
export function followParagraphSpacing(): void {
  const sheet = document.head.appendChild(document.createElement('style'));
  watchLayout(
    ({ noteInformation: note, client }) => [note.paragraphSpacing, note.lineHeight, client.defaultFontSize],
    ({ currValue: [mode] }) => {
      const text = mode || mode === 0 ? ruleTexts(mode).join('\n') : '';
      if (sheet.textContent !== text) sheet.textContent = text;
    },
  );
}
