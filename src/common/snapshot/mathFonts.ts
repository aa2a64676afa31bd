/*
 * Holds the formula fonts as inline data and writes font-face rules for those families that are
 * asked for. The data makes this module large, so fontRules imports it only when it is needed.
 */
import ams from 'katex/dist/fonts/KaTeX_AMS-Regular.woff2?inline';
import mainBold from 'katex/dist/fonts/KaTeX_Main-Bold.woff2?inline';
import mainItalic from 'katex/dist/fonts/KaTeX_Main-Italic.woff2?inline';
import mainRegular from 'katex/dist/fonts/KaTeX_Main-Regular.woff2?inline';
import mathItalic from 'katex/dist/fonts/KaTeX_Math-Italic.woff2?inline';
import size1 from 'katex/dist/fonts/KaTeX_Size1-Regular.woff2?inline';
import size2 from 'katex/dist/fonts/KaTeX_Size2-Regular.woff2?inline';
import size3 from 'katex/dist/fonts/KaTeX_Size3-Regular.woff2?inline';
import size4 from 'katex/dist/fonts/KaTeX_Size4-Regular.woff2?inline';

/**
 * Several entries may share a family: asking for KaTeX_Main gives three rules. Their weight or
 * style tells them apart, and without it the browser would take them for the same face. An entry
 * without a look gets the normal weight and style.
 */
const fonts: readonly [family: string, source: string, look?: string][] = [
  ['KaTeX_AMS', ams],
  ['KaTeX_Main', mainRegular],
  ['KaTeX_Main', mainBold, 'font-weight: 700;'],
  ['KaTeX_Main', mainItalic, 'font-style: italic;'],
  ['KaTeX_Math', mathItalic, 'font-style: italic;'],
  ['KaTeX_Size1', size1],
  ['KaTeX_Size2', size2],
  ['KaTeX_Size3', size3],
  ['KaTeX_Size4', size4],
];

/** The fonts of formulas. A page that was opened from a file can't read them from its own style sheet. */
export const mathFontRules = (names: ReadonlySet<string>): string =>
  fonts
    .filter(([family]) => names.has(family))
    .map(
      ([family, source, look = '']) =>
        `@font-face { font-family: ${family}; ${look} src: url("${source}"); }`,
    )
    .join('\n');
