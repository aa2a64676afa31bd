/*
 * Hands the editor's current document to the Word writer, by command or by query; the command
 * without dispatch only answers true.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { word } from './word.carried';

export const exportWordCommand: CommandModule = {
  execCommand: ({ state: { doc }, dispatch }) => !dispatch || word().wordExport(doc),
  queryCommandValue: ({ state: { doc } }) => word().wordExport(doc),
};
