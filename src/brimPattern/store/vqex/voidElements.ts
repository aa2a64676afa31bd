const voidElements = new Set(
  'area base br col command embed hr img input keygen link meta param source track wbr'.split(' '),
);

/** HTML writes such an element without an end, XML closes it in its one tag. */
export const isVoid = (name: string): boolean => voidElements.has(name.toLowerCase());
