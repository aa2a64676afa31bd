/*
 * Answers the commands that belong to the page and work without an editor. Each command name leads
 * to a module whose hooks are all optional: `setup` passes the config to every module that wants
 * it, and later calls look up the module by name and answer false where the hook is missing. The
 * app itself never becomes the active one, so `activate` and `run` just answer false.
 */
import { isRecord } from '../../../common/data/isRecord';
import type { Mediator } from '../../../common/host/mediator/Mediator';
import type { MediatorApp } from '../../../common/host/mediator/MediatorApp';
import type { SetupConfig } from '../../../common/host/mediator/SetupConfig';
import { setDebug, setMarginStyles, setNoteTitle } from '../../base/store/actions';
import { getMargin } from '../../base/store/dravoStoreSelectors';
import { dispatch, store } from '../../base/store/pageStore';
import { darkmode } from './background/darkmode';
import { editorScroll } from './background/editorScroll';
import { restoreSelection } from './background/restoreSelection';

/** A command of the page that is there whichever editor has the note. */
export interface BackgroundModule {
  initialize?(config: SetupConfig, mediator: Mediator): void;
  execCommand?(value: unknown, mediator: Mediator): boolean;
  queryCommandValue?(): unknown;
  queryCommandEnabled?(): boolean;
}

const margin: BackgroundModule = {
  // Dispatches even if the setup names no margin, so that the last note's margin isn't simply left
  // standing.
  initialize: ({ env }) => void dispatch(setMarginStyles(env?.margin ?? {})),
  execCommand(value) {
    dispatch(setMarginStyles(isRecord(value) ? value : {}));
    return true;
  },
  queryCommandValue: () => getMargin(),
  queryCommandEnabled: () => true,
};

const title: BackgroundModule = {
  initialize: ({ note }) => void dispatch(setNoteTitle(note?.title ?? '')),
  execCommand(value) {
    // Any falsy value gives an empty title, so 0 becomes an empty text while 12 becomes `12`.
    dispatch(setNoteTitle(String(value || '')));
    return true;
  },
  // Trimmed on reading only; the store is given the title with its spaces.
  queryCommandValue: () => (store.getState().client.noteTitle ?? '').trim(),
};

export class BackgroundApp implements MediatorApp {
  readonly appType = 'background';
  readonly moduleConfig: Record<string, BackgroundModule> = {
    darkmode,
    margin,
    title,
    editorScroll,
    restoreSelection,
  };
  /**
   * Has to stand below `moduleConfig`, since fields are filled in the order they are written.
   */
  readonly execCommands = Object.keys(this.moduleConfig);
  readonly config = { darkmode: true, debug: true, env: true, note: true, realtime: true };
  initialConfig: SetupConfig = {};
  private mediator!: Mediator;

  init(mediator: Mediator): void {
    this.mediator = mediator;
  }

  setup(config: SetupConfig): true {
    // Set ahead of the modules' `initialize`, so they already see the new value. `DravoApp` reads
    // the same global, and anything but exactly `true` turns it off.
    (globalThis as { DEBUG?: boolean }).DEBUG = config.debug === true;
    dispatch(setDebug(config.debug === true));
    this.initialConfig = config;
    for (const module of Object.values(this.moduleConfig)) module.initialize?.(config, this.mediator);
    return true;
  }

  cleanup(): void {}

  activate(): boolean {
    return false;
  }

  deactivate(): boolean {
    return false;
  }

  run(): boolean {
    return false;
  }

  isSupportedCommand(name: string): boolean {
    return Object.hasOwn(this.moduleConfig, name);
  }

  execCommand(name: string, value?: unknown): boolean {
    return this.moduleConfig[name]?.execCommand?.(value, this.mediator) ?? false;
  }

  queryCommandValue(name: string): unknown {
    // Only null and undefined turn into false; an empty title is still answered as an empty text.
    return this.moduleConfig[name]?.queryCommandValue?.() ?? false;
  }

  queryCommandEnabled(name: string): boolean {
    return this.moduleConfig[name]?.queryCommandEnabled?.() ?? false;
  }

  queryCommandState(): boolean {
    return false;
  }
}
