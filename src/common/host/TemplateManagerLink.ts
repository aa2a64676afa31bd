import { deepEqual } from '../data/deepEqual';
import type { NoteLives } from '../note/NoteLives';
import type { MediatorApp } from './mediator/MediatorApp';
import type { SetupConfig } from './mediator/SetupConfig';

/** The page's `TM`, as far as an editor uses it. */
export interface TemplateManagerCommands {
  /** What it was last set up with, by whomever. */
  readonly config?: SetupConfig;
  isEnabled(app: string): boolean;
  setup(config: SetupConfig): unknown;
  cleanup(): unknown;
  run(name: string, argument: object): unknown;
}

export interface CreateTemplateRequest {
  title?: string;
  hasResources: boolean;
  isBusinessNote?: boolean;
  /** Gives the editor its selection back when the dialog has closed. */
  restoreRange(): void;
}

const managerApp = 'templatemanager';

/** Whether the host shows the manager in the page, and not beside a note. */
export const managerHasPage = ({ defaultApp, templates }: SetupConfig): boolean =>
  defaultApp === managerApp || Boolean(templates?.embedded);

const pageManager = () => (globalThis as { TM?: TemplateManagerCommands }).TM;

/**
 * The template manager has a command object of its own. This app of an editor's page hands it what is asked
 * of the page's: it sets the manager up for the open note when it is first needed, and cleans up with the note.
 */
export class TemplateManagerLink implements MediatorApp {
  readonly runCommands = ['template-apply', 'template-updatenote'];
  /** What the manager was last set up with, if that was for the open note. */
  private given?: SetupConfig;
  /** A new note gets its guid when it is first saved. */
  private lateGuid?: string;

  /** `settings` answers in the form of a setup payload. */
  constructor(
    private readonly settings: () => SetupConfig,
    private readonly lives: NoteLives,
  ) {
    lives.onEveryEnd(() => {
      const manager = pageManager();
      if (this.given && manager?.config === this.given) manager.cleanup();
      this.given = undefined;
      this.lateGuid = undefined;
    });
  }

  init(): void {}

  setup(): boolean {
    return true;
  }

  cleanup(): void {}

  activate(): boolean {
    return false;
  }

  deactivate(): void {}

  run(name: string, argument: { guid?: string }): boolean {
    if (name === 'template-apply') return Boolean(this.readyManager()?.run(name, argument));
    this.lateGuid = argument.guid;
    const manager = pageManager();
    // A manager that isn't at work learns the guid when it is set up.
    return !manager?.isEnabled(managerApp) || Boolean(manager.run(name, argument));
  }

  /** Opens the dialog that saves the note as a template, once the current command has returned. */
  showCreateDialog(request: CreateTemplateRequest): boolean {
    const manager = this.readyManager();
    if (!manager) return false;
    const dialog = { ...request, access: 'private', type: 'create', guid: null };
    this.lives.current.setTimeout(() => manager.run('template-dialog', dialog));
    return true;
  }

  /** The manager, set up for the open note. */
  readyManager(): TemplateManagerCommands | undefined {
    const manager = pageManager();
    if (!manager || this.lives.current.isOver) return;
    // The manager logs its setup: it gets what it reads, and neither the note's text nor other secrets.
    const settings = this.settings();
    const { debug, realtime, lockDefaultApp, env, user, note, rte, templates } = settings;
    const { guid, title, contentClass, source, shareKey } = note ?? {};
    const config = {
      ...{ debug, realtime, env, user },
      // Under the lock the host is asked for the editor. Beside an open note that would never end.
      lockDefaultApp: managerHasPage(settings) && lockDefaultApp,
      note: { guid: this.lateGuid ?? guid, title, contentClass, source, shareKey },
      rte: { locale: rte?.locale },
      templates: { ...templates, enabled: true },
      defaultApp: managerApp,
      enabledApps: [],
    };
    // A host may have set it up by itself, for whichever note.
    const isOurs = manager.isEnabled(managerApp) && manager.config === this.given;
    if (isOurs && deepEqual(config, this.given)) return manager;
    if (manager.isEnabled(managerApp)) manager.cleanup();
    manager.setup(config);
    this.given = config;
    return manager;
  }
}
