/*
 * Checks which window messages reach the manager's commands. One receiver is set up for all cases,
 * and real message events are sent to the window. Only a well-formed call of a known operation,
 * from the app's origin and not from a frame in the page, may arrive.
 */
import { expect, test, vi } from 'vitest';
import type { Mediator } from '../../../common/host/mediator/Mediator';
import { receiveFrameMessages } from './frameMessages';

const run = vi.fn();
receiveFrameMessages({ run, registry: {} } as unknown as Mediator);

const opt = JSON.stringify({ name: 'template-close', argument: {} });
const frame = document.createElement('iframe');
// A frame has a contentWindow only while it is in the document.
document.body.append(frame);

test.each([
  ['the app', { origin: 'null', data: { name: 'run', opt } }, true],
  ['another site', { origin: 'https://elsewhere.example', data: { name: 'run', opt } }, false],
  ['a frame in the page', { origin: 'null', source: frame.contentWindow, data: { name: 'run', opt } }, false],
  ['the app, of what is no operation', { origin: 'null', data: { name: 'registry', opt } }, false],
  ['the app, garbled', { origin: 'null', data: { name: 'run', opt: '{' } }, false],
])('a message of %s', (_, message, isHeard) => {
  // The mock is shared, so calls of the case before must go.
  run.mockClear();
  window.dispatchEvent(new MessageEvent('message', message));
  expect(run.mock.calls).toEqual(isHeard ? [['template-close', {}]] : []);
});
