import { expect, test } from 'vitest';
import { block } from '../../base/testing/noteView';
import { quoteTextOfNode } from '../comments/commentSelection';
import { quoteLabel } from './quoteLabel';

test.each([
  ['bookmark', { title: 'Home' }, 'Home'],
  ['bookmark', {}, '模块'],
  ['onlinevideo', {}, '模块'],
  ['baidupan', {}, '模块'],
  ['baidumap', { toName: 'Park' }, ' - Park'],
  ['img', { url: 'https://a.b/c.png' }, '模块'],
  ['file', { hash: 'a1', filename: 'a.pdf' }, 'a.pdf'],
  ['image', { hash: 'a1' }, '模块'],
])('a comment on a block %s with %o is about “%s”', (type, attrs, label) => {
  expect(quoteLabel(type, quoteTextOfNode(block(type, attrs)))).toBe(label);
});
