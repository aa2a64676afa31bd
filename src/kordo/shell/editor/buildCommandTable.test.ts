/*
 * Checks how command modules become entries that can be looked up by name. Small made-up modules
 * go in, and the tests call the resulting entries directly, so no editor or page is needed. They
 * cover names without a module, the dry run that stands in for an enabled query, modules that only
 * tell a value, and the options flag.
 */
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test, vi } from 'vitest';
import { commandNames } from '../../base/commands/commandNames';
import { buildCommandTable } from './buildCommandTable';

/**
 * Empty objects do, because the table only hands the state and the view on to the modules.
 */
const state = {} as EditorState;
const view = {} as EditorView;
const dispatch = () => {};

test('holds every name, and a name without a module answers false', () => {
  const table = buildCommandTable([{}]);
  // The number of command names is fixed here, so adding or removing a name means changing it too.
  expect(table.names.size).toBe(229);
  expect([...table.queryEnabled.keys()]).toEqual([...commandNames]);
  expect(table.execs.size + table.queryValue.size).toBe(0);
  expect(table.queryEnabled.get('bold')?.('bold', 1, state, dispatch, view)).toBe(false);
});

test('judges a command without an enabled query by a dry run', () => {
  // Without a dispatch it is only being asked whether the value fits; with one it runs. The answer
  // "ran" thus shows that the dispatch got through.
  const execCommand = vi.fn(({ value, dispatch }) => (dispatch ? 'ran' : value === 'fits'));
  const table = buildCommandTable([{ delete: { execCommand } }]);
  const enabled = table.queryEnabled.get('delete')!;
  expect(enabled('delete', 'fits', state, dispatch, view)).toBe(true);
  expect(enabled('delete', 'no', state, dispatch, view)).toBe(false);
  expect(table.execs.get('delete')?.('delete', 'fits', state, dispatch, view)).toBe('ran');
});

test('a module with only a value query is never enabled', () => {
  const table = buildCommandTable([{ bounds: { queryCommandValue: () => ({ top: 1 }) } }]);
  expect(table.queryValue.get('bounds')?.('bounds', undefined, state, dispatch, view)).toEqual({ top: 1 });
  expect(table.queryEnabled.get('bounds')?.('bounds', undefined, state, dispatch, view)).toBe(false);
  expect(table.execs.has('bounds')).toBe(false);
});

test('passes on which commands take options', () => {
  const table = buildCommandTable([
    { delete: { execCommand: () => true, usesOptions: true }, bold: { execCommand: () => true } },
  ]);
  expect(table.execs.get('delete')?.usesOptions).toBe(true);
  expect(table.execs.get('bold')?.usesOptions).toBe(false);
});
