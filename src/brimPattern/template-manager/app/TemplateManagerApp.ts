import type { Mediator } from '../../../common/host/mediator/Mediator';
import type { AppHandles, MediatorApp, SetupConfig } from '../../../common/host/mediator/MediatorApp';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { NoteLives } from '../../../common/note/NoteLives';
import { debounce } from '../../../common/timing/debounce';
import { DialogContainer } from '../components/DialogContainer';
import { TemplateManagerStore } from '../store/TemplateManagerStore';
import { CREATE_TIMEOUT_SECONDS } from '../store/TemplateSyncEngine';
import type { TemplateItem, TemplateNote, TemplateUser } from '../store/templateTypes';
import { analyticsEvent, type TemplateEvent } from './analyticsEvents';
import { applyToEditor } from './applyToEditor';
import { isFieldFocused, pasteIntoField, takeSelectedText } from './focusedField';
import { managerL10n } from './managerL10n';
import { marginInfo } from './marginInfo';
import { pageCommands } from './pageCapabilities';
import { setViewport } from './setViewport';
import { showActionToast } from './showActionToast';
import { type DialogRequest, showTemplateDialog } from './showTemplateDialog';

type CreateFailure = { code?: number; limit?: number; failureFromConnectivity?: boolean };

function createFailureText({ code, limit, failureFromConnectivity }: CreateFailure): string {
  const key = code === 101 ? 'limit' : code === 102 ? 'size' : failureFromConnectivity ? 'offline' : 'failed';
  return managerL10n.t(`template-create-${key}`, { LIMIT: limit ?? 100 });
}

/** Saves notes as templates, renames, deletes, lists and applies them, and tells the user how it went. */
export class TemplateManagerApp implements MediatorApp {
  private readonly log = getLogger('templatemanager');
  readonly config = { debug: 1, realtime: 1, templates: 1, env: 1, user: 1, note: 1, rte: 1 };
  private readonly commands: Record<string, (argument: any) => unknown> = {
    'template-dialog': (request: DialogRequest) => showTemplateDialog(this, request),
    'template-create': ({ title, access, isBusinessNote }) =>
      this.createTemplate(title, access, isBusinessNote),
    'template-remove': ({ guid }) => this.removeTemplate(guid),
    'template-prepopulate': () => this.store?.listTemplates(),
    'template-apply': ({ template, fast }) => this.applyTemplate(template?.guid, fast),
    'template-update': ({ template }) => this.updateTemplate(template),
    'template-setting': ({ key, value }) => this.store?.setSetting(key, value),
    'template-updatenote': ({ guid }) => this.store?.updateNote(guid),
  };
  private readonly answers: Record<string, (argument: any) => unknown> = {
    'template-list': options => this.listTemplates(options),
    'template-content': ({ id, fast }) => this.store?.getTemplate(id, fast),
    'template-search': ({ query }) => this.searchTemplates(query),
    'template-setting': ({ key, defaultValue }) => this.store?.getSetting(key, defaultValue),
  };
  readonly runCommands = [...Object.keys(this.commands), 'template-close'];
  readonly queries = Object.keys(this.answers);

  mediator!: Mediator;
  private handles!: AppHandles;
  private active = false;
  /** The manager is set up for one note at a time. */
  private readonly lives = new NoteLives();
  private hideList = () => {};
  private settings: SetupConfig = {};
  private lastFound: Promise<TemplateItem[]> | undefined;
  store?: TemplateManagerStore;
  user: TemplateUser = {};
  note: TemplateNote = {};
  client?: string;
  embedded = false;

  init(mediator: Mediator, handles: AppHandles): void {
    this.mediator = mediator;
    this.handles = handles;
  }

  get isTeam(): boolean {
    return Boolean(this.user.businessID);
  }

  setup(config: SetupConfig): boolean {
    const { templates, env, rte } = config;
    if (!templates?.enabled || !config.user || !config.note) return false;
    this.lives.begin();
    try {
      this.settings = config;
      this.user = config.user;
      this.note = config.note;
      this.client = env?.client;
      this.embedded = Boolean(templates.embedded);
      if (rte?.locale) managerL10n.setLocale(rte.locale);
      this.store?.deactivateSync();
      this.store = new TemplateManagerStore(
        templates.url,
        this.user,
        { ...this.note },
        { client: this.client, businessID: this.user.businessID, locale: rte?.locale },
        this.embedded,
      );
      const { classList } = document.body;
      this.store.on('sync.start', () => classList.add('syncing'));
      this.store.on('sync.stop', () => setTimeout(() => classList.remove('syncing'), 3000));
      return true;
    } catch (error) {
      this.log.error('setup failed', errorText(error));
      return false;
    }
  }

  activate(): boolean {
    // A page makes its default app active though that couldn't be set up.
    if (!this.store) return false;
    if (this.active) return true;
    this.active = true;
    setViewport(1);
    this.store.activateSync(true);
    if (this.embedded) this.showList();
    return true;
  }

  private async showList(): Promise<void> {
    // The page around the list may have a search text before there is a list.
    let filterText = '';
    Object.assign(this.mediator, {
      updateTemplateFilter(text: string) {
        filterText = text;
      },
    });
    const { renderTemplateManager, unmountTemplateManager } = await import(
      '../components/view/renderTemplateManager'
    );
    if (!this.active) return;
    this.hideList = unmountTemplateManager;
    renderTemplateManager({
      templateStore: this.store!,
      marginInfo: marginInfo(this.settings.env?.margin),
      client: this.client,
      serviceHost: this.user.serviceHost,
      businessID: this.user.businessID,
      isBusinessAdmin: this.user.isBusinessAdmin,
      id: this.settings.templates.id,
      mediator: this.mediator,
      filterText,
    });
  }

  deactivate(): void {
    if (!this.active) return;
    this.active = false;
    this.store?.deactivateSync();
    this.hideList();
    setViewport(2);
  }

  cleanup(): void {
    this.lives.end();
    this.deactivate();
  }

  getComponentManager() {
    return DialogContainer;
  }

  run(name: string, argument: any = {}): boolean {
    if (name === 'template-close') {
      this.mediator.activate('wj');
      return false;
    }
    const started = this.commands[name](argument);
    // Whoever runs a command doesn't wait for it, so nobody else would hear.
    Promise.resolve(started).catch(error => this.log.error(`${name} failed`, errorText(error)));
    return true;
  }

  query(name: string, argument: any = {}): unknown {
    if (!Object.hasOwn(this.answers, name)) return Promise.reject(new Error(`unknown query ${name}`));
    return this.answers[name](argument);
  }

  execCommand(name: string, value?: any): boolean {
    if (name === 'paste') return pasteIntoField(value);
    return name === 'fullsize';
  }

  queryCommandValue(name: string): unknown {
    return name === 'copy' || name === 'cut' ? takeSelectedText(name === 'cut') : false;
  }

  queryCommandEnabled(name: string): boolean {
    return name === 'copy' || name === 'cut' || (name === 'paste' && isFieldFocused());
  }

  async listTemplates(options?: Parameters<TemplateManagerStore['listTemplates']>[0]) {
    const list = (await this.store?.listTemplates(options)) ?? [];
    for (const template of list) {
      const readers = (template.ids_allowed_to_fetch ?? '').split(',');
      template.access ??= readers.length === 1 ? 'private' : 'business';
      template.mine = String(template.created_by_id) === String(this.user.userID);
    }
    return list;
  }

  private readonly search = debounce((query: string) => {
    this.lastFound = this.store?.searchTemplates(query);
    this.lastFound?.catch(() => {});
  }, 1500);

  /** Answers at once with what the last search found; the new one runs when the typing pauses. */
  private searchTemplates(query: string) {
    this.search(query);
    return this.lastFound;
  }

  async createTemplate(title: string, access: TemplateItem['access'], isBusinessNote?: boolean) {
    const type = 'template-create';
    const { t } = managerL10n;
    const translate = t.bind(managerL10n);
    try {
      const { createPromise } = await this.store!.createTemplate(title, access, isBusinessNote);
      showActionToast({
        type,
        messageText: translate(this.isTeam ? 'Creating team template…' : 'Creating template…'),
        timeout: CREATE_TIMEOUT_SECONDS,
      });
      const { id } = await createPromise;
      this.track('created', id);
      showActionToast({
        type,
        messageText: translate(
          this.isTeam ? 'Team template created from note' : 'Template created from note',
        ),
        actionText: translate('Undo'),
        actionCallback: () => this.undoCreation(id),
        timeout: CREATE_TIMEOUT_SECONDS,
      });
    } catch (error) {
      const failure = error as CreateFailure;
      showActionToast({ type, messageText: createFailureText(failure) });
      if (failure.code === 101) this.track('templateLimit');
      if (failure.code === 102) this.track('sizeLimit');
    }
  }

  private async undoCreation(guid: string): Promise<void> {
    await this.store!.removeTemplate(guid, true);
    this.track('creationUndone', guid);
    showActionToast({ type: 'template-create-remove', messageText: managerL10n.t('Template removed') });
  }

  async updateTemplate({ guid, description, access }: TemplateItem): Promise<void> {
    await this.store!.updateTemplate(guid, description, access);
    this.track('renamed', guid);
    showActionToast({ type: 'template-update', messageText: managerL10n.t('Template updated') });
  }

  async removeTemplate(guid: string): Promise<void> {
    this.mediator.activate('templatemanager');
    await this.store!.removeTemplate(guid);
    this.track('deleted', guid);
    showActionToast({ type: 'template-delete', messageText: managerL10n.t('Template deleted') });
  }

  /** Puts a template into the note, or hands it to the host where the page has none. */
  async applyTemplate(guid: unknown, fast = true): Promise<boolean> {
    if (typeof guid !== 'string') return false;
    const type = 'template-apply';
    const life = this.lives.current;
    try {
      const template = await this.store!.getTemplate(guid, fast).catch(error => {
        // Chosen elsewhere, it may not have reached this device yet.
        if (fast) return this.store!.getTemplate(guid, false);
        throw error;
      });
      if (life.isOver) return false;
      if (this.embedded) {
        this.handles.notify('applyTemplate', { content: template.content, source: template.content_class });
        return true;
      }
      if (this.mediator.lockDefaultApp) {
        this.mediator.activate('wj', [{ execCommand: 'applytemplate', value: { guid } }]);
        return true;
      }
      const editor = pageCommands()!;
      applyToEditor(editor, template.content);
      this.track(template.public ? 'galleryApplied' : 'applied', guid);
      showActionToast({
        type,
        messageText: managerL10n.t('Note created from template'),
        actionText: managerL10n.t('Undo'),
        actionCallback: life.guard(() => editor.execCommand('undo')),
      });
      this.store!.applyTemplate(guid).catch(error => this.log.warn('use not counted', errorText(error)));
      return true;
    } catch (error) {
      this.log.warn('template not applied', errorText(error));
      if (life.isOver) return false;
      showActionToast({
        type,
        messageText: managerL10n.t('This template is not currently available'),
      });
      return false;
    }
  }

  private track(event: TemplateEvent, guid?: string): void {
    this.handles.notifyAsync('analytics', analyticsEvent(event, this.isTeam, guid));
  }
}
