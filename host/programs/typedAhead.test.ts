/*
 * Follows one field through a cancelled note, a composed word and a fresh start. The module keeps
 * its field and composing flag between calls, so the order of steps matters.
 */
import { expect, test } from 'vitest';
import { endTypingAhead, goOnTypingAhead, keepTypedAhead, typeAhead } from './typedAhead';

/**
 * Looked up each time, since a hand-over drops the old element.
 */
const field = () => document.querySelector<HTMLTextAreaElement>('.typedAhead')!;
const type = (text: string) => field().setRangeText(text, field().value.length, field().value.length, 'end');

test('what is typed before a new note is there comes into it once, and whole', () => {
  const taken: string[] = [];
  const take = (text: string) => taken.push(text);
  endTypingAhead(take);
  typeAhead();
  type('one ');
  // There is no new note after all: the next one gets the text.
  keepTypedAhead();
  endTypingAhead(take);
  typeAhead();
  goOnTypingAhead();
  field().dispatchEvent(new CompositionEvent('compositionstart'));
  type('ni');
  endTypingAhead(take);
  // Both entries come from calls without a field on the page; the third waits for the composition
  // to end.
  expect(taken).toEqual(['', '']);
  field().value = 'one 你';
  field().dispatchEvent(new CompositionEvent('compositionend'));
  expect(taken).toEqual(['', '', 'one 你']);
  endTypingAhead(take);
  typeAhead();
  expect([taken.at(-1), field().value]).toEqual(['', '']);
  field().remove();
});
