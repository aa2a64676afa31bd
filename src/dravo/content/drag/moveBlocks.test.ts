/*
 * Checks that a list item moved behind a plain block gets a list of its own there, and that its
 * old list goes only if nothing is left in it.
 */
import { expect, test } from 'vitest';
import { createDragState } from '../../base/drag/DragState';
import { moveBlocks } from './moveBlocks';

/**
 * It has no text, so a list holding just this would look empty if text alone were counted.
 */
const picture = '<img src="data:,">';

test.each([
  ['the rest of a list', `<ul><li>${picture}</li><li id="moved">a</li></ul>`, `<ul><li>${picture}</li></ul>`],
  ['nothing of a list without more', '<ul><li id="moved">a</li></ul>', ''],
])('an item that is dragged out leaves %s', (_, list, left) => {
  const note = document.createElement('vq-note');
  note.innerHTML = `<div id="target">b</div><div>c</div>${list}`;
  document.body.append(note);
  const [target, moved] = ['target', 'moved'].map(id => document.getElementById(id));
  expect(moveBlocks({ ...createDragState(), dragType: 'list', target: moved, dropTarget: target })).toBe(
    true,
  );
  for (const element of [target, moved]) element?.removeAttribute('id');
  expect(note.innerHTML).toBe(`<div>b</div><ul><li>a</li></ul><div>c</div>${left}`);
  note.remove();
});
