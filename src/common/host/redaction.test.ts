import { expect, test } from 'vitest';
import { createLogFilter, filterFields } from './redaction';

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
  ['a member that is text', { user: 'secret' }, ['user.authToken'], { user: '#removed#' }],
])('redacts %s', (_, value, fields, expected) => {
  const before = structuredClone(value);
  expect(filterFields(value, fields)).toEqual(expected);
  expect(value).toEqual(before);
});

test('no program logs a setup’s texts, nor what gives access to the note or its user', () => {
  const text = { html: 'SECRET', vqml: 'SECRET' };
  const note = { guid: 'g1', title: 'SECRET', content: 'SECRET', vqml: 'SECRET', shareKey: 'SECRET' };
  const user = { authToken: 'SECRET', businessAuthToken: 'SECRET' };
  const shown = createLogFilter({})('setup', {
    ...text,
    title: 'SECRET',
    note,
    rte: text,
    template: text,
    user,
  });
  expect(shown).toMatchObject({ note: { guid: 'g1' } });
  expect(JSON.stringify(shown)).not.toContain('SECRET');
});

test('only keys of the table are redacted', () => {
  const filter = createLogFilter({ ec_paste: ['value'] });
  expect(filter('ec_paste', { value: 'secret' })).toEqual({ value: '#removed#' });
  expect(filter('ec_Paste', 'kept')).toBe('kept');
  expect(filter('toString', 'kept')).toBe('kept');
});
