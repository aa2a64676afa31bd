import { editorConfig } from '../../../base/config/editorConfig';
import { editorStore } from '../../../base/store/editorStore';

interface TemplateManager {
  setup(config: object): unknown;
  run(name: string, request: object): boolean;
}

/** The template manager, made ready for the note that is open; none on a page that didn't load it. */
export function setUpTemplateManager(): TemplateManager | undefined {
  const { TM } = globalThis as unknown as { TM?: TemplateManager };
  const { user, noteInformation } = editorStore.getState();
  const config = editorConfig.getConfig();
  TM?.setup({
    ...config,
    // The manager reads them where a host writes them.
    rte: { locale: config.locale },
    env: { ...config.env, client: config.client },
    user,
    note: noteInformation,
    templates: { ...config.templates, enabled: true },
    defaultApp: 'templatemanager',
    enabledApps: [],
  });
  return TM;
}
