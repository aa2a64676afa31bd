/*
 * Runs blocks through quoteTextOfNode and then quoteLabel, so the stored form and its reading are
 * checked together.
 */
import { expect, test } from 'vitest';
import { block, p } from '../../base/testing/noteView';
import { quoteTextOfNode } from '../comments/commentSelection';
import { quoteLabel } from './quoteLabel';

// Rows that expect 模块 leave no text of their own, so the general block label steps in.
test.each([
  ['callout', p('yes|no'), 'yes|no'],
  ['bookmark', { title: 'Home' }, 'Home'],
  ['bookmark', {}, '模块'],
  ['onlinevideo', {}, '模块'],
  ['baidupan', {}, '模块'],
  ['baidumap', { toName: 'Park' }, ' - Park'],
  ['img', { url: 'https://a.b/c.png' }, '模块'],
  ['file', { hash: 'a1', filename: 'a.pdf' }, 'a.pdf'],
  ['image', { hash: 'a1' }, '模块'],
])('a comment on a %s (%#) says what that is', (type, content, label) => {
  expect(quoteLabel(type, quoteTextOfNode(block(type, content)))).toBe(label);
});
