/** What no block or mark of the editor can show, and no text stands for. */
export const unknownElements = 'audio, video, svg, math, map';

export const holdsUnknownElements = (parent: ParentNode): boolean =>
  parent.querySelector(unknownElements) !== null;
