/*
 * Checks `setFeatures` on a small tree and path table of its own, so the page's shared features
 * stay as they are.
 */
import { expect, test } from 'vitest';
import { setFeatures } from './features';

test('switching on takes the ancestors along, switching off leaves them', () => {
  const tree = { tables: { enabled: false, children: { smart: { enabled: false } } } };
  const paths = { smartTables: 'tables.smart' };
  setFeatures({ smartTables: true }, paths, tree);
  expect(tree).toEqual({ tables: { enabled: true, children: { smart: { enabled: true } } } });
  // The parent stays on: switching off touches only the last segment of the path.
  setFeatures({ smartTables: false }, paths, tree);
  expect(tree).toEqual({ tables: { enabled: true, children: { smart: { enabled: false } } } });
  expect(() => setFeatures({ unknown: true }, paths, tree)).toThrow('cannot find given featureName');
});
