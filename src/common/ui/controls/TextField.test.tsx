import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { TextField } from './TextField';

test.each([
  ['Enter', { keyCode: 13 }, true],
  ['Enter', { keyCode: 229, isComposing: true }, false],
  // As Safari tells of the key that has ended a word.
  ['Enter', { keyCode: 229 }, false],
  ['Escape', { keyCode: 27 }, true],
  ['Escape', { keyCode: 229 }, false],
])('%s %o ends the writing: %s', (key, init, ends) => {
  const ended: unknown[] = [];
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  flushSync(() =>
    root.render(
      <TextField
        defaultValue="字"
        onEnter={text => ended.push(`Enter ${text}`)}
        onEscape={() => ended.push('Escape')}
      />,
    ),
  );
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init });
  place.querySelector('input')!.dispatchEvent(event);
  expect(ended).toEqual(ends ? [key === 'Enter' ? 'Enter 字' : 'Escape'] : []);
  root.unmount();
  place.remove();
});
