/*
 * Checks the outline by writing each tree as a line of text, with children in brackets.
 */
import { expect, test } from 'vitest';
import { block, p } from '../testing/noteView';
import { type HeadingTreeNode, headingTreeOf } from './HeadingTree';

/**
 * A dash stands for an entry without a heading: the root or a skipped level.
 */
const shapeOf = ({ node, children }: HeadingTreeNode): string =>
  `${node?.textContent ?? '-'}${children.length ? `(${children.map(shapeOf).join(' ')})` : ''}`;

test.each([
  ['a skipped level', '1 3 2', '-(1(-(3) 2))'],
  ['a note that begins low', '3 2 1', '-(-(-(3) 2) 1)'],
  ['sections side by side', '1 2 2 1 2', '-(1(2 2) 1(2))'],
  ['a heading between what was skipped', '1 4 3 4', '-(1(-(-(4) 3(4))))'],
])('the outline of %s', (_what, levels, expected) => {
  const headings = levels.split(' ').map(level => block('h', { level: Number(level) }, level));
  // Only headings enter the outline, so the callout must leave no trace in it.
  const quoted = block('callout', p('not a section'));
  expect(shapeOf(headingTreeOf(block('doc', quoted, ...headings)).root)).toBe(expected);
});
