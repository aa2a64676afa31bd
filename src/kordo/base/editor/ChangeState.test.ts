import { beforeEach, expect, test } from 'vitest';
import { ChangeState } from './ChangeState';

let state: ChangeState;
beforeEach(() => {
  state = ChangeState.forceCreateInstance();
});

test('only the note element counts, and only after it was initialised', () => {
  expect(state.contentHasChanges({ vqmlString: '<vq-note>a</vq-note>' })).toBe(false);
  state.initVQMLString('<!DOCTYPE a><vq-note>a</vq-note>');
  expect(state.contentHasChanges({ vqmlString: '<!DOCTYPE b><vq-note>a</vq-note>\n' })).toBe(false);
  expect(state.contentHasChanges({ vqmlString: '<vq-note>b</vq-note>', reset: false })).toBe(true);
  expect(state.contentHasChanges({ vqmlString: '<vq-note>b</vq-note>' })).toBe(true);
  expect(state.contentHasChanges({ vqmlString: '<vq-note>b</vq-note>' })).toBe(false);
});

test('a comment document that is gone is a change', () => {
  state.initCommentYDocString('abc');
  expect(state.commentHasChanges()).toBe(true);
  expect(state.prevCommentYDocString).toBe('');
});

test('the page has one', () => {
  expect(new ChangeState()).toBe(state);
});
