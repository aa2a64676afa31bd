/*
 * Pins down redaction at two entries: `filterFields` with an explicit field list, then
 * `createLogFilter`, which adds built-in keys and a pass over secret field names. Results are
 * compared whole, or searched for a marker string that must not survive.
 */
import { expect, test } from 'vitest';
import { createLogFilter, filterFields } from './redaction';

// An absent member still leaves its parent behind: for `rte.vqml`, `filterFields` recurses into
// `undefined`, spreads it to `{}` and stores that under `rte`. Plain text in the parent's place
// fails to parse, so it goes whole.
test.each<[string, unknown, string[], unknown]>([
  ['an object', { value: 'secret', other: 1 }, ['value'], { value: '#removed#', other: 1 }],
  [
    'a field inside',
    { rte: { vqml: 'secret', active: true } },
    ['rte.vqml'],
    { rte: { vqml: '#removed#', active: true } },
  ],
  ['each record of a list', [{ name: 'secret' }], ['name'], [{ name: '#removed#' }]],
  ['an absent member', {}, ['rte.vqml'], { rte: {} }],
  ['an empty value', { value: '' }, ['value'], { value: '' }],
  ['everything', 'secret', [], '#removed#'],
  ['JSON text', '{"value":"secret"}', ['value'], '{\n  "value": "#removed#"\n}'],
  ['text that is not JSON', 'secret', ['value'], '#removed#'],
  ['words that read like JSON', '{"key":"secret"}', ['value'], '#removed#'],
  ['a member that is text', { user: 'secret' }, ['user.authToken'], { user: '#removed#' }],
])('redacts %s', (_, value, fields, expected) => {
  const before = structuredClone(value);
  expect(filterFields(value, fields)).toEqual(expected);
  expect(value).toEqual(before);
});

test('what gives access, and what a user has written, is logged under no name', () => {
  const user = { authToken: 'SECRET', businessAuthToken: 'SECRET' };
  const note = { guid: 'g1', title: 'SECRET', content: 'SECRET', vqml: 'SECRET', shareKey: 'SECRET' };
  const resources = [{ hash: 'h1', filename: 'SECRET', url: 'https://a.example/?token=SECRET' }];
  const given = { note, user, rte: { html: 'SECRET', resources }, decrypt: { plainText: 'SECRET' } };
  const filter = createLogFilter({});
  // No table has a row for these keys, so the search by field name works alone here, on an object,
  // a list and JSON text.
  for (const key of ['setup', 'ec_new', 'arg_new', 'qcv_new', 'noti_new'])
    for (const value of [given, [given], JSON.stringify(given)]) {
      const shown = JSON.stringify(filter(key, value));
      expect(shown).toContain('g1');
      expect(shown).toContain('h1');
      expect(shown).not.toContain('SECRET');
    }
  // A host asks whether a command could run with the value that it would hand over.
  for (const name of ['inserttext', 'content', 'createlink'])
    for (const kind of ['ec', 'arg']) expect(filter(`${kind}_${name}`, 'SECRET')).toBe('#removed#');
  // Which forms are asked for is nobody's secret.
  expect(filter('arg_copy', { plain: true })).toEqual({ plain: true });
});

test('only keys of the table are redacted', () => {
  const filter = createLogFilter({ ec_paste: ['value'] });
  expect(filter('ec_paste', { value: 'secret' })).toEqual({ value: '#removed#' });
  expect(filter('ec_Paste', 'kept')).toBe('kept');
  // Looked up as an inherited member, `toString` would pass for a row without fields, its `length`
  // being 0, and the value would be removed.
  expect(filter('toString', 'kept')).toBe('kept');
});
