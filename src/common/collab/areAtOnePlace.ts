import { compareIDs, type Item } from 'yjs';

/** Neither writer knew of the other's, or it would stand beside that. */
export const areAtOnePlace = (a: Item, b: Item): boolean =>
  compareIDs(a.origin, b.origin) && compareIDs(a.rightOrigin, b.rightOrigin);
