import type { HostApp } from '../../../common/host/hostCalls';
import type { PageCommands } from '../../base/editor/pageCommands';
import type { SetupOption } from '../editor/setupOption';

/** One of the apps that the page's command object hands host calls to. */
export interface EditorMediatorApp extends HostApp {
  /** Runs once, when the app is registered. */
  init(mediator: PageCommands): void;
  setup(option: SetupOption): unknown;
  run(name: string, ...args: unknown[]): unknown;
  query?(name: string, ...args: unknown[]): unknown;
  execCommand?(name: string, value?: unknown, extra?: unknown): unknown;
  queryCommandValue?(name: string, argument?: unknown): unknown;
  queryCommandState?(name: string, argument?: unknown): unknown;
  queryCommandEnabled?(name: string, argument?: unknown): unknown;
  whereIsCursor?(): string;
}
