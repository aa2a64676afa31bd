import { applySprings } from './applySprings';
import { createBodies } from './bodies';
import { createRepulsion } from './createRepulsion';
import { createSeparation } from './createSeparation';
import { placeAround } from './placeAround';
import { placeGroups } from './placeGroups';
import { placeLinked } from './placeLinked';
import { placeNodes } from './placeNodes';

/**
 * All that the layout thread runs. The functions get each other from this record instead of importing
 * each other, so that their source texts alone make up the thread's program.
 */
export interface LayoutTools {
  applySprings: typeof applySprings;
  createBodies: typeof createBodies;
  createRepulsion: typeof createRepulsion;
  createSeparation: typeof createSeparation;
  placeAround: typeof placeAround;
  placeGroups: typeof placeGroups;
  placeLinked: typeof placeLinked;
  placeNodes: typeof placeNodes;
}

export const layoutTools: LayoutTools = {
  applySprings,
  createBodies,
  createRepulsion,
  createSeparation,
  placeAround,
  placeGroups,
  placeLinked,
  placeNodes,
};
