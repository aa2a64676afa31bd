import type { Attrs, Mark } from 'prosemirror-model';

/** Whether a `fontweight` mark shows as bold: the older editor, and many web pages, write bold that way. */
export const isBoldWeight = ({ fontweight }: Attrs): boolean =>
  /^bold/.test(fontweight) || Number(fontweight) >= 600;

export const showsBold = ({ type, attrs }: Mark): boolean =>
  type.name === 'bold' || (type.name === 'fontweight' && isBoldWeight(attrs));
