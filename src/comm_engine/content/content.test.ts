/*
 * Checks the way from a service message and its template to what is shown and reported: rendering,
 * finishing or refusing the HTML, converting records, and the words used for analytics and client
 * types. The log is captured afresh for each test, because part of what is checked is whether a
 * refusal is logged or silent.
 */
import { beforeEach, expect, test } from 'vitest';
import { setLogger } from '../environment/logger';
import {
  clientTypeToContentVariable,
  fromThriftInAppMessage,
  type PotentialMessage,
  toAnalyticsEvent,
} from './conversions';
import { finishHtml } from './finishHtml';
import { findMustacheVariables, renderContent } from './template';

let log: string[];
beforeEach(() => {
  log = [];
  setLogger(record => log.push(record));
});

/**
 * Only the first list item has a name, so the others show whether lookup falls back to the outer
 * one; `none` and `no` are the two kinds of value that open an inverted section.
 */
const data = {
  name: 'Zoë <b>',
  list: [{ name: 'one' }, { other: 2 }, 'three'],
  user: { name: 'Ann', tags: ['x', 'y'] },
  none: [],
  no: false,
};

// In the second case the item { other: 2 } takes the outer name, escaped, and 'three' has neither
// name nor `other` of its own. Once the delimiters change to <% %>, {{name}} is plain text.
test.each([
  ['{{name}} {{{name}}} {{&name}}', 'Zoë &lt;b&gt; Zoë <b> Zoë <b>'],
  ['{{#list}}[{{name}}{{other}}]{{/list}}', '[one][Zoë &lt;b&gt;2][Zoë &lt;b&gt;]'],
  ['{{#user.tags}}{{.}}{{/user.tags}}{{user.tags.length}}', 'xy2'],
  ['{{^none}}a{{/none}}{{^no}}b{{/no}}{{^list}}c{{/list}}{{#no}}d{{/no}}', 'ab'],
  ['{{! a note }}{{> part}}{{=<% %>=}}<% no %>{{name}}', 'false{{name}}'],
  // Names that JavaScript knows and the message doesn't.
  ['[{{constructor}}{{toString}}{{user.hasOwnProperty}}{{list.push}}{{name.constructor.name}}]', '[]'],
  ['[{{#constructor.constructor}}return 1{{/constructor.constructor}}]', '[]'],
])('the template %s gives %s', (template, html) => {
  expect(renderContent(template, data)).toBe(html);
});

test('the names that a template uses', () => {
  const template =
    '{{#list}}{{name}}{{^deep}}{{{raw}}}{{/deep}}{{/list}}{{name}}{{! note }}{{> part}}{{&amp}}';
  // Each name is listed once, in order of first use; notes and partials don't count.
  expect(findMustacheVariables(template)).toEqual(['list', 'name', 'deep', 'raw', 'amp']);
  expect(findMustacheVariables(undefined)).toEqual([]);
});

test('a message that cannot be made, or could run something, has no HTML', () => {
  // The client type given as an argument, 1, wins over the variable of the same name.
  expect(finishHtml('{{commEngine_clientType}}', '{"commEngine_clientType":"x"}', 1)).toBe('windows');
  expect(log).toEqual([]);
  // In turn: a script link, an event handler in unescaped HTML, a section left open, and JSON that
  // is cut off.
  for (const [template, variables] of [
    ['<a href="{{to}}">x</a>', '{"to":"javascript:run()"}'],
    ['{{{html}}}', '{"html":"<img onerror=run() src=x>"}'],
    ['{{#open}}', '{}'],
    ['x', '{"secret'],
  ])
    expect(finishHtml(template, variables, 0)).toBe('');
  expect(log).toHaveLength(4);
  // The broken JSON holds this word, so the log must not quote the variables.
  expect(log.join()).not.toContain('secret');
});

const message = {
  key: 'a',
  placement: 0,
  expires: 2n ** 63n - 1n,
  offline: false,
  priority: 0,
  content: { templateUri: 't' },
};
/**
 * The largest 64-bit integer has no exact double, so Number rounds it up to 2 ** 63.
 */
const held = { key: 'a', placement: 0, expires: 2 ** 63, offline: false };

test('messages of the service become records of the engine, or null', () => {
  const content = { templateUri: 'old', contentVariablesJson: '{"a":1}', html: 'done' };
  expect(fromThriftInAppMessage(message)).toEqual({
    ...held,
    content: { templateUri: 't', contentVariablesJson: '{}' },
  });
  // Content already held is kept whole, finished HTML included, although the message names another
  // template.
  expect(fromThriftInAppMessage(message, { content } as PotentialMessage)).toEqual({ ...held, content });
  expect(fromThriftInAppMessage({ ...message, content: { templateUri: '' } })).toBeNull();
  expect(fromThriftInAppMessage({ ...message, content: undefined })).toBeNull();
  // A lack of content is refused silently, whereas each missing field below is logged once.
  expect(log).toEqual([]);
  for (const missing of ['key', 'placement', 'expires', 'offline'])
    expect(fromThriftInAppMessage({ ...message, [missing]: undefined })).toBeNull();
  expect(log).toHaveLength(4);
  expect(log[0]).toContain('Malformed message from the service:');
});

// A track event without a label gets a fixed word, and types 3 and 9 both fall to the default.
test.each([
  [{ type: 0 }, 'show'],
  [{ type: 1 }, 'dismiss'],
  [{ type: 2, label: 'open' }, 'track-open'],
  [{ type: 2 }, 'track-NO_LABEL'],
  [{ type: 3 }, 'error'],
  [{ type: 9 }, 'error'],
])('the event %o is reported as %s', (event, label) => {
  expect(toAnalyticsEvent({ ...event, messageKey: 'a' })).toEqual({
    category: 'communication_engine',
    action: 'a',
    label,
  });
});

test('client words', () => {
  // A number without a word, such as 7, gives an empty text.
  expect([0, 1, 2, 3, 4, 5, 7].map(clientTypeToContentVariable)).toEqual([
    ...['mac', 'windows', 'ios', 'android', 'web', 'clipper', ''],
  ]);
});
