/*
 * Answers a few command names with small modules of its own, outside the editor. The keys of the
 * module table are the command names, so one object gives both the names taken and the lookup for
 * a call. The mediator arrives through init and setup passes it on to the modules, so init has to
 * come first. The answering members come from one factory and differ only in the module method
 * they call.
 */
import type { PageCommands } from '../../base/editor/pageCommands';
import type { EditorMediatorApp } from './EditorMediatorApp';
import { EditorScroll } from './EditorScroll';
import { RestoreSelection } from './RestoreSelection';

interface ClientModule {
  initialize?(mediator: PageCommands): void;
  execCommand?(name: string, value?: unknown): unknown;
  queryCommandValue?(name: string, argument?: unknown): unknown;
  queryCommandState?(name: string, argument?: unknown): unknown;
  queryCommandEnabled?(name: string, argument?: unknown): unknown;
}

type Method = Exclude<keyof ClientModule, 'initialize'>;

export type ClientCommand = 'editorScroll' | 'restoreSelection';

/** Answers commands that only some clients send, before the editor gets them. */
export class ClientManagerApp implements EditorMediatorApp {
  readonly appType = 'background';
  readonly moduleConfig: { readonly [name: string]: ClientModule } = {
    editorScroll: new EditorScroll(),
    restoreSelection: new RestoreSelection(),
  } satisfies Record<ClientCommand, ClientModule>;
  /**
   * Built from the table above, which must stay the earlier field, since initializers run in
   * order.
   */
  readonly execCommands = Object.keys(this.moduleConfig);
  private mediator!: PageCommands;

  init(mediator: PageCommands): void {
    this.mediator = mediator;
  }

  setup(): true {
    (globalThis as { DEBUG?: boolean }).DEBUG = false;
    for (const module of Object.values(this.moduleConfig)) module.initialize?.(this.mediator);
    return true;
  }

  run(): false {
    return false;
  }

  query(): void {}

  isSupportedCommand(name: string): boolean {
    // Own keys only, so an inherited name such as toString is no command.
    return Object.hasOwn(this.moduleConfig, name);
  }

  execCommand = this.answering('execCommand');
  queryCommandValue = this.answering('queryCommandValue');
  queryCommandState = this.answering('queryCommandState');
  queryCommandEnabled = this.answering('queryCommandEnabled');

  private answering(method: Method) {
    return (name: string, value?: unknown): unknown => {
      if (!this.isSupportedCommand(name)) return false;
      // A module that lacks the method, or gives null or undefined, answers false; 0 stays 0.
      return this.moduleConfig[name][method]?.(name, value) ?? false;
    };
  }
}
