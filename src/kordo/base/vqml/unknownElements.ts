/** What no block or mark of the editor can show, and no text stands for. */
export const unknownElements = 'audio, video, svg, math, map';

export const isUnknownElement = (element: Element | null): boolean => !!element?.matches(unknownElements);
