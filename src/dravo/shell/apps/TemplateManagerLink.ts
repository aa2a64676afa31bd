/*
 * Passes template commands on to the global `TM` object. `setup` keeps the page's configuration
 * and `run` hands it to `TM` right before the command, so `setup` has to come first for the page's
 * settings to get there.
 */
import type { MediatorApp, SetupConfig } from '../../../common/host/mediator/MediatorApp';

interface TemplateManager {
  setup(config: SetupConfig): unknown;
  run(name: string, argument: object): unknown;
}

/** The template manager has a command object of its own: this hands it what is asked of the page's. */
export class TemplateManagerLink implements MediatorApp {
  readonly config = { templates: true, env: true, note: true, rte: true, user: true };
  readonly runCommands = ['template-apply'];
  private setupConfig: SetupConfig = {};

  init(): void {}

  setup(config: SetupConfig): boolean {
    this.setupConfig = config;
    return 'TM' in globalThis;
  }

  cleanup(): void {}

  activate(): boolean {
    return false;
  }

  deactivate(): void {}

  run(name: string, argument: object): boolean {
    const { TM } = globalThis as unknown as { TM?: TemplateManager };
    const templates = { ...this.setupConfig.templates, enabled: true };
    // `templates.enabled` and the three fields here override the page's own values. Without `TM`,
    // both calls are skipped and the answer is false.
    TM?.setup({ ...this.setupConfig, templates, defaultApp: 'templatemanager', enabledApps: [] });
    return Boolean(TM?.run(name, argument));
  }
}
