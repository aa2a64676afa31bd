/*
 * Loads the script that brings `TM` and `VQ`, connects both with this page and returns `TM`. The
 * order counts: the receiver for messages is in place before the script runs, both objects are
 * initialised before commands are routed to them, and setup comes last. A script that fails to
 * load, or an `init` that rejects, rejects the whole start, so the caller can try again.
 */
import type { SetupConfig } from '../../../common/host/mediator/MediatorApp';
import { parseJson } from '../../../common/text/parseJson';

interface CommandObject {
  init(): Promise<void>;
  setup(config: SetupConfig): unknown;
  execCommand(name: string, value?: unknown, extra?: unknown): unknown;
}

export interface TemplateManager extends CommandObject {
  query(name: string, options: object): Promise<unknown>;
  updateTemplateFilter?(text: string): void;
}

const page = globalThis as unknown as {
  TM: TemplateManager;
  VQ: CommandObject;
  brimPattern: Record<string, unknown>;
  Corvanta?: object;
};

function load(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error('script not loaded'));
    document.head.append(script);
  });
}

/** Loads the manager into this page and sets it up; what it would tell the host goes to `relay`. */
export async function startTemplateManager(
  config: SetupConfig,
  relay: (name: string, info: object) => void,
): Promise<TemplateManager> {
  page.Corvanta = {
    // The message comes as JSON text; only its `info` goes on, or an empty object if it has none.
    handlePageEvent: (name: string, text: string) => relay(name, parseJson(text).info ?? {}),
  };
  await load('./template-manager/templatemanager.js');
  const { TM, VQ } = page;
  await Promise.all([TM.init(), VQ.init()]);
  // Answers to dialogs go to `VQ`, everything else to `TM`. The pattern is anchored at both ends,
  // so 'resolveFormDialog' matches but 'resolveFormDialogs' wouldn't.
  const answers = /^resolve(?:ConfirmAlert|OptionsPopup|FormDialog|ActionNotification|DatePicker)$/;
  page.brimPattern.execCommand = (name: string, value?: unknown, extra?: unknown) =>
    (answers.test(name) ? VQ : TM).execCommand(name, value, extra);
  VQ.setup({ ...config, async: false, defaultApp: 'platformcapabilities', enabledApps: [] });
  // The template settings here come after the config's own and so override them. The id must stay
  // that of the element which `TemplateManagerHost` renders.
  TM.setup({
    ...config,
    async: false,
    note: config.note ?? {},
    templates: { ...config.templates, embedded: true, id: 'vq-templatemanager', enabled: true },
    defaultApp: 'templatemanager',
    enabledApps: [],
  });
  return TM;
}
