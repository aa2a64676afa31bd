/*
 * Checks how the forms that the host saved are compared with those it asks about, and which
 * documents of the note are remembered. Each test starts from an emptied page instance; what one
 * question stores decides the answer to the next, so the order of the calls matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { p } from '../testing/noteView';
import { ChangeState } from './ChangeState';

let state: ChangeState;
beforeEach(() => {
  // The constructor hands back an instance that exists already, so without clearing it the saved
  // forms would carry over into the next test.
  state = ChangeState.forceCreateInstance();
});

test('only the note element counts, and only after it was initialised', () => {
  expect(state.contentHasChanges({ vqmlString: '<vq-note>a</vq-note>' })).toBe(false);
  state.initVQMLString('<!DOCTYPE a><vq-note>a</vq-note>');
  expect(state.contentHasChanges({ vqmlString: '<!DOCTYPE b><vq-note>a</vq-note>\n' })).toBe(false);
  // With `reset` false the saved note stays at a, so the next question reports b again; that one
  // stores b, and the third finds no difference.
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

test.each(['vqmlString', 'yDocString', 'commentYDocString'] as const)(
  'a change of %s is told until the host has read it, and never by another form',
  form => {
    const note = (text: string) => `<vq-note>${text}</vq-note>`;
    const ask = (text: string, reset: boolean) => {
      const saved = { vqmlString: note('a'), yDocString: note('a'), commentYDocString: note('a') };
      const forms = { ...saved, [form]: note(text), reset };
      return [state.contentHasChanges(forms), state.commentHasChanges(forms)];
    };
    const isComment = form === 'commentYDocString';
    expect(ask('b', false), 'not loaded yet').toEqual([false, false]);
    state.initVQMLString(() => note('a'));
    state.initYDocString(note('a'));
    state.initCommentYDocString(note('a'));
    expect(ask('a', false)).toEqual([false, false]);
    // The first two rounds leave a saved and the third stores b after comparing, which is why a
    // counts as the change at the end.
    for (const reset of [false, false, true]) expect(ask('b', reset)).toEqual([!isComment, isComment]);
    expect(ask('b', false)).toEqual([false, false]);
    expect(ask('a', true)).toEqual([!isComment, isComment]);
  },
);

test('other devices may still have what the host handed over, and what it asked for lately', () => {
  const [first, ...later] = ['a', 'b', 'c', 'd', 'e'].map(text => p(text));
  state.loaded(first);
  expect([state.savedDoc, state.olderDocs]).toEqual([first, []]);
  for (const doc of later) for (let times = 0; times < 2; times++) state.saved(doc);
  expect([state.loadedDoc, state.savedDoc]).toEqual([first, later[3]]);
  // After e the list is e, d, c, a: the last three saves and the loaded one, so b has dropped out.
  // The second save of the same node adds nothing.
  expect(state.olderDocs).toEqual([later[2], later[1], first]);
  state.loaded(first);
  expect(state.olderDocs).toEqual([]);
});
