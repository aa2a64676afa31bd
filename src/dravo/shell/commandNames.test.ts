/*
 * Compares `commandNames` with the commands that the plugins and `BackgroundApp` take, in both
 * directions.
 */
import { expect, test } from 'vitest';
import { SingleCommand } from '../base/plugins/SingleCommand';
import { BackgroundApp } from './apps/BackgroundApp';
import { commandNames } from './commandNames';
import { createPlugins } from './editor/pluginOrder';

test('the names that a host may use are those of the commands', () => {
  const plugins = createPlugins();
  const background = new BackgroundApp().execCommands;
  const isKnown = (name: string) =>
    background.includes(name) || plugins.some(plugin => plugin.isSupportedCommand(name));
  expect(commandNames.filter(name => !isKnown(name))).toEqual([]);
  // Only a `SingleCommand` gives its name in `command`. A name that another kind of plugin takes
  // can be absent from the list without failing here.
  const single = plugins.flatMap(plugin => (plugin instanceof SingleCommand ? [plugin.command] : []));
  const listed: readonly string[] = commandNames;
  expect([...single, ...background].filter(name => !listed.includes(name))).toEqual([]);
});
