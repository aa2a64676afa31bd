/*
 * Turns a spacing mode and a kind of block into CSS text or into numbers. Both forms share the
 * table of recommended values, take the height of one line for "sameLineHeight", and read any
 * other mode as a factor of 10 pixels. The line height joins a value from the store with the font
 * size found on the page at the time of the call, so a result holds only until one of them
 * changes.
 */
import { editorStore } from '../store/editorStore';

/** Empty for none, "recommend", "sameLineHeight", or how many times 10 pixels. */
export type SpacingMode = string | number | null | undefined;
export type SpacingKind =
  'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6' | 'p' | 'li' | 'blockquote' | 'smarttable' | '';

export function noteBaseFontSize(): number {
  const note = document.getElementById('vq-note');
  const size = note && Number.parseFloat(getComputedStyle(note).fontSize.replace(/[^\d.]/g, ''));
  // Without the note element, or with a size that is no number or 0, 14 pixels are assumed.
  return size || 14;
}

/** The height of a line of the note's text. */
function lineSpacing(): number {
  // A line height of 1.5 in text of 16 pixels gives 24.
  return Number(editorStore.getState().noteInformation.lineHeight) * noteBaseFontSize();
}

const recommended: { readonly [kind: string]: readonly [top: number, bottom: number] } = {
  h1: [28, 8],
  h2: [14, 6],
  h3: [10, 4],
};

const borders = (top: number, bottom: number) =>
  `border-top:${top}px solid transparent;border-bottom:${bottom}px solid transparent;`;

/** The spacing of a block as CSS text. */
export function paragraphSpacingStyle(mode: SpacingMode, kind: SpacingKind): string {
  // A mode of 0 goes on and yields explicit zero widths; null, undefined and the empty string
  // yield no CSS.
  if (!mode && mode !== 0) return '';
  const tableExtra = kind === 'smarttable' ? 'margin-top:28px;' : '';
  const isText = kind === 'p' || kind === 'li';
  const textExtra = isText ? 'padding-top:0px!important;padding-bottom:0px!important' : '';
  if (mode === 'recommend') {
    if (recommended[kind]) return borders(...recommended[kind]);
    return kind === 'blockquote' ? 'margin-top:2px; margin-bottom:2px;' : borders(2, 2) + tableExtra;
  }
  if (mode === 'sameLineHeight') {
    if (isText) return borders(0, 0) + textExtra;
    const space = lineSpacing();
    // A blockquote takes its space as a margin, other kinds as a transparent border.
    return kind === 'blockquote'
      ? `margin-top:0px; margin-bottom:${space}px;`
      : borders(0, space) + tableExtra;
  }
  // Both named modes have returned by now, so the mode counts as a number: "1.5" gives 15 pixels
  // below the block.
  const space = 10 * Number(mode);
  return kind === 'blockquote'
    ? `margin-top:0px; margin-bottom:${space}px;`
    : `border-top:0px solid transparent;border-bottom: ${space}px solid transparent;${tableExtra}${textExtra}`;
}

export interface SpacingMetrics {
  borderTop: number;
  borderBottom: number;
  marginTop?: number;
  marginBottom?: number;
}

/** The spacing in numbers, for an export that has one value before and one after each block. */
export function paragraphSpacingMetrics(mode: SpacingMode, kind: SpacingKind = ''): SpacingMetrics {
  if (mode === 'recommend') {
    // Kinds outside the table, h4 to h6 among them, fall back to 2 above and below; h1 gives 28
    // and 8.
    const [borderTop, borderBottom] = recommended[kind] ?? [2, 2];
    return recommended[kind]
      ? { borderTop, borderBottom }
      : { borderTop, borderBottom, marginTop: 2, marginBottom: 2 };
  }
  if (mode === 'sameLineHeight') {
    const space = kind === 'p' ? 0 : lineSpacing();
    return kind === 'blockquote'
      ? { borderTop: 0, borderBottom: 0, marginTop: 0, marginBottom: space }
      : { borderTop: 0, borderBottom: space, marginTop: 0, marginBottom: 0 };
  }
  // No mode at all counts as 0, and a mode of 2 gives 20 for both the border and the margin below.
  const space = 10 * Number(mode ?? 0);
  return { borderTop: 0, borderBottom: space, marginTop: 0, marginBottom: space };
}
