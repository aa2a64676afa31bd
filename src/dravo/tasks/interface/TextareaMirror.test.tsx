/*
 * Renders a mirror in a narrow box and checks which lines it finds for selections in a text area
 * with the same text. The text area itself is never put into the document.
 */
import { createRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { TextareaMirror } from './TextareaMirror';

test.each([
  [0, 0, { line: 1, isFirstLine: true, isLastLine: false }],
  [5, 5, { line: 2, isFirstLine: false, isLastLine: false }],
  [11, 11, { line: 3, isFirstLine: false, isLastLine: true }],
  [5, 10, { line: 2, isLastLine: true, value: 'bb cc', collapsed: false }],
])('the lines of a selection from %i to %i', (start, end, expected) => {
  const container = document.body.appendChild(document.createElement('div'));
  // Five characters fit in a line, so each word has its own: they begin at 0, 4 and 8.
  container.style.cssText = 'width: 5ch; font: 16px / 2 monospace; white-space: pre-wrap';
  const mirror = createRef<TextareaMirror>();
  const root = createRoot(container);
  // Without flushSync the ref could still be empty below.
  flushSync(() => root.render(<TextareaMirror ref={mirror}>aaa bbb ccc</TextareaMirror>));
  const box = Object.assign(document.createElement('textarea'), { value: 'aaa bbb ccc' });
  box.setSelectionRange(start, end);
  expect(mirror.current?.getInfo(box)).toMatchObject({ lineCount: 3, selection: expected });
  box.value = 'another text';
  expect(mirror.current?.getInfo(box)).toBeUndefined();
  root.unmount();
});
