/*
 * Deletes the marks from the note's text and selects from where the first stood to where the last
 * stood; a single mark gives a caret, and none at all throws.
 */
import type { Editor } from '../../base/editor/Editor';

/** Takes "|", or "‹" and "›", out of the note's text, and selects what they marked. */
export function selectMarked({ field }: Editor): void {
  const points: [Node, number][] = [];
  const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  for (const text of texts)
    for (let at = text.data.search(/[|‹›]/); at >= 0; at = text.data.search(/[|‹›]/)) {
      const parent = text.parentNode!;
      // Offsets count without the marks: "a‹bc›d" gives 1 and 3.
      text.deleteData(at, 1);
      if (text.data || parent.childNodes.length > 1) points.push([text, at]);
      else {
        text.replaceWith(document.createElement('br'));
        points.push([parent, 0]);
      }
    }
  field.focus();
  document.getSelection()!.setBaseAndExtent(...points[0], ...points.at(-1)!);
}
