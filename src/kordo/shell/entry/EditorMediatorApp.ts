import type { HostApp } from '../../../common/host/hostCalls';
import type { PageCommands } from '../../base/editor/pageCommands';
import type { SetupOption } from '../editor/setupOption';

/** One of the apps that the page's command object hands host calls to. */
export interface EditorMediatorApp extends HostApp {
  /** Runs once, when the app is registered. */
  init(mediator: PageCommands): void;
  setup(option: SetupOption): unknown;
  run(name: string, ...args: any[]): unknown;
  query?(name: string, ...args: any[]): unknown;
  execCommand?(name: string, value?: any, extra?: any): unknown;
  queryCommandValue?(name: string, argument?: any): unknown;
  queryCommandState?(name: string, argument?: any): unknown;
  queryCommandEnabled?(name: string, argument?: any): unknown;
  whereIsCursor?(): string;
}
