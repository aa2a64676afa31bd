/*
 * Types what a host may call on the page; the command and query names come mostly from the tables'
 * own keys, so a new entry in `pageCommands` can be called without a change here.
 */
import type { execs } from '../core/commands/coreCommands';
import type { OutlineCommandName } from '../outline/commands/outlineCommands';
import type { MindMapSetupOptions } from './normalizeOptions';
import type { pageCommands } from './pageCommands';
import type { pageQueries } from './pageQueries';

export type MindMapCommandName = keyof typeof pageCommands | keyof typeof execs | OutlineCommandName;

/** `VQ` as a host calls it. */
export interface VQInterface {
  setup(options: MindMapSetupOptions): unknown;
  cleanup(): unknown;
  execCommand(name: MindMapCommandName, value?: unknown): unknown;
  /**
   * May be undefined, so check it before parsing.
   */
  queryCommandValue(name: keyof typeof pageQueries | 'mindmapmodule'): string | undefined;
  queryCommandState(name: 'rte.changes'): boolean | null;
}
