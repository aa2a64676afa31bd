/*
 * Subscribes one function twice with another between them; running the first removal again finds
 * its entry gone, so the later subscription still hears the event.
 */
import { expect, test } from 'vitest';
import { EventManager } from './EventManager';

test('a removal takes one subscription away, however often it runs', () => {
  const events = new EventManager();
  const heard: string[] = [];
  const twice = () => heard.push('twice');
  const [remove] = [twice, () => heard.push('other'), twice].map(handler => events.subscribe('e', handler));
  remove();
  remove();
  events.dispatch('e');
  expect(heard).toEqual(['other', 'twice']);
});
