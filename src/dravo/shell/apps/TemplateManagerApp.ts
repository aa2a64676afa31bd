import type { MediatorApp } from '../../../common/host/mediator/MediatorApp';
import type { SetupConfig } from '../../../common/host/mediator/SetupConfig';
import { managerHasPage } from '../../../common/host/TemplateManagerLink';
import { templateManager } from '../../base/host/templateManager';

type HostCalls = Record<
  'execCommand' | 'queryCommandEnabled' | 'queryCommandValue',
  (name: string, value?: unknown) => unknown
>;

/** The template manager among the page's apps: while it is the active one, the host's calls are its own. */
export class TemplateManagerApp implements MediatorApp {
  readonly config = { templates: true, defaultApp: true };
  readonly runCommands = templateManager.runCommands;
  private mayTakePage = false;
  private manager?: HostCalls;

  init(): void {}

  setup(config: SetupConfig): boolean {
    // Only an embedded manager draws a list: any other would take the note away, and show nothing for it.
    this.mayTakePage = managerHasPage(config);
    return config.templates?.enabled !== false;
  }

  cleanup(): void {
    this.deactivate();
  }

  activate(): boolean {
    if (this.mayTakePage) this.manager = templateManager.readyManager() as HostCalls | undefined;
    return this.manager !== undefined;
  }

  deactivate(): void {
    this.manager = undefined;
  }

  run(name: string, argument: object): boolean {
    return templateManager.run(name, argument);
  }

  execCommand(name: string, value?: unknown): unknown {
    return this.manager?.execCommand(name, value);
  }

  queryCommandEnabled(name: string, argument?: unknown): unknown {
    return this.manager?.queryCommandEnabled(name, argument);
  }

  queryCommandValue(name: string, argument?: unknown): unknown {
    return name === 'content' ? { success: false } : this.manager?.queryCommandValue(name, argument);
  }
}
