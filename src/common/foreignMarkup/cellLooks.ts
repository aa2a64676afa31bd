import { codeFont } from '../dom/codeFont';

const cellRule = /\.((?:xl|font|[ps]|li)\d+)\s*\{([^{}]*)\}/g;

/**
 * Excel writes what its cells look like, bold ones and coloured ones, into rules for their classes, and a Mac's own
 * programs do so with lines and words. Outside a page, Safari's engine reads no rules.
 */
export function readCellLooks(root: ParentNode): void {
  for (const { textContent } of root.querySelectorAll('style'))
    for (const [, name, looks] of textContent!.matchAll(cellRule)) {
      // On a Mac each line names its font. Code keeps it, other text takes the note's.
      const own = codeFont.test(looks) ? looks : looks.replace(/\bfont:[^;]*/, '');
      for (const part of root.querySelectorAll<HTMLElement>(`.${name}`))
        part.style.cssText = `${own};${part.style.cssText}`;
    }
}
