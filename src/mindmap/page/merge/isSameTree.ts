import { deepEqual } from '../../../common/data/deepEqual';
import { ofDrawing } from '../../base/tree/nodeRecords';

/** Whoever draws the tree computes these anew, and each device has addresses of its own for an image. */
const passing = new Set<string>([...ofDrawing, 'pos', 'baseUrl']);
/** The theme that follows the page is stored under the name of the look that it had last. */
const usualTheme = new Set(['light', 'ztv_theme0', 'default']);

/** Who writes a tree may leave these out. */
const isNothing = (field: string, value: unknown): boolean =>
  value === null ||
  value === '' ||
  (field === 'isFolded' && value === false) ||
  (field === 'display' && value === true) ||
  (Array.isArray(value) && value.length === 0);

const meaningOf = (tree: object): unknown =>
  JSON.parse(
    JSON.stringify(tree, function (this: object, field, value) {
      const isPassing = passing.has(field) || (field === 'url' && 'hash' in this);
      const isUsual = field === 'treeTheme' && usualTheme.has(value);
      return isPassing || isUsual || isNothing(field, value) ? undefined : value;
    }),
  );

/** Whether two trees, or parts of them, differ in nothing but how they were last drawn. */
export const isSameTree = (one: object, other: object): boolean =>
  deepEqual(meaningOf(one), meaningOf(other));

/** Whether a field has the same value in both. */
export const isSame = (one: unknown, other: unknown): boolean =>
  one === other || isSameTree({ it: one }, { it: other });
