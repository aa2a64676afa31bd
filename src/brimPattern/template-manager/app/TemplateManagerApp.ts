/*
 * Connects the mediator's commands and queries to a template store, and reports outcomes to the
 * user in toasts and to the host in notifications. `init` comes first and supplies the mediator
 * and the handles; `setup` then starts a life for the note and creates or reuses the store, and
 * `activate` turns on sync and, in an embedded manager, draws the list. Commands arrive through
 * `run`, which waits for none of them, and queries through `query`, which hands back the answer.
 * Applying a template checks after its wait that the life it began in isn't over, as the next
 * `setup` or `cleanup` ends it.
 */
import type { AppHandles, MediatorApp } from '../../../common/host/mediator/MediatorApp';
import type { NoteSection } from '../../../common/host/mediator/SetupConfig';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { NoteLives } from '../../../common/note/NoteLives';
import { localStore } from '../../../common/storage/localStore';
import { parseJson } from '../../../common/text/parseJson';
import { debounce } from '../../../common/timing/debounce';
import { inFlight } from '../../store/inFlight';
import type { SetupConfig, TemplateUser } from '../../store/SetupConfig';
import { serviceAddress } from '../store/serviceAddress';
import { TemplateManagerStore } from '../store/TemplateManagerStore';
import { CREATE_TIMEOUT_SECONDS } from '../store/TemplateSyncEngine';
import type { TemplateItem } from '../store/templateTypes';
import { analyticsEvent, type TemplateEvent } from './analyticsEvents';
import { applyToEditor, isWritable, watchWriting } from './applyToEditor';
import { isFieldFocused, type PasteValue, pasteIntoField, takeSelectedText } from './focusedField';
import { loadViews, type Views } from './loadViews';
import { managerL10n } from './managerL10n';
import { clearViews, managerStore } from './managerStore';
import { marginInfo } from './marginInfo';
import { pageCommands } from './pageCapabilities';
import { showActionToast } from './showActionToast';
import { type DialogRequest, showTemplateDialog } from './showTemplateDialog';
import type { TemplateMediator } from './TemplateMediator';
import { holdScale } from './viewport';

type ListOptions = Parameters<TemplateManagerStore['listTemplates']>[0];
type CreateFailure = { code?: number; limit?: number; failureFromConnectivity?: boolean };
/** Each takes the one argument that its name stands for. */
type Handlers = Record<string, (argument: never) => unknown>;

const page = globalThis as { DEBUG?: boolean };

/** A developer's page has no host to name a user and a note. */
const developers = (key: string) => parseJson(localStore.getItem(key) ?? 'null') ?? undefined;

/**
 * The service's code decides before the connection does. `{ code: 101, limit: 50 }` gives
 * `template-create-limit` with 50 filled in; without a limit the text names 100.
 */
function createFailureText({ code, limit, failureFromConnectivity }: CreateFailure): string {
  const key = code === 101 ? 'limit' : code === 102 ? 'size' : failureFromConnectivity ? 'offline' : 'failed';
  return managerL10n.t(`template-create-${key}`, { LIMIT: limit ?? 100 });
}

/** Saves notes as templates, renames, deletes, lists and applies them, and tells the user how it went. */
export class TemplateManagerApp implements MediatorApp {
  private readonly log = getLogger('templatemanager');
  readonly config = { debug: 1, realtime: 1, templates: 1, env: 1, user: 1, note: 1, rte: 1 };
  private readonly commands: Handlers = {
    'template-dialog': (request: DialogRequest) => showTemplateDialog(this, request),
    'template-create': ({ title = '', access, isBusinessNote }: DialogRequest) =>
      this.createTemplate(title, access, isBusinessNote),
    'template-remove': ({ guid }: TemplateItem) => this.removeTemplate(guid),
    'template-prepopulate': () => this.store?.listTemplates(),
    'template-apply': ({ template, fast }: { template?: TemplateItem; fast?: boolean }) =>
      this.applyTemplate(template?.guid, fast),
    'template-update': ({ template }: { template: TemplateItem }) => this.updateTemplate(template),
    'template-setting': ({ key, value }: { key: string; value: unknown }) =>
      this.store?.setSetting(key, value),
    'template-updatenote': ({ guid }: { guid: string }) => this.store?.updateNote(guid),
  };
  private readonly answers: Handlers = {
    'template-list': (options: ListOptions) => this.listTemplates(options),
    'template-content': ({ id, fast }: { id: string; fast: boolean }) => this.store?.getTemplate(id, fast),
    'template-search': ({ query }: { query: string }) => this.searchTemplates(query),
    'template-setting': ({ key, defaultValue }: { key: string; defaultValue?: unknown }) =>
      this.store?.getSetting(key, defaultValue),
  };
  /**
   * Has to follow both tables, as fields are set in order. `template-close` is added by hand
   * because `run` deals with it before it looks into the table.
   */
  readonly runCommands = [...Object.keys(this.commands), 'template-close'];
  readonly queries = Object.keys(this.answers);

  mediator!: TemplateMediator;
  enabled = false;
  private handles!: AppHandles;
  private active = false;
  /** The manager is set up for one note at a time. */
  readonly lives = new NoteLives();
  private views?: Views;
  private releaseScale?: () => void;
  private settings: SetupConfig = {};
  /** Whose templates the store holds, and of which service. */
  private storeKey?: string;
  /** The templates that are on their way into the open note. */
  private applications = new Map<string, Promise<boolean>>();
  private lastFound: Promise<TemplateItem[]> | undefined;
  store?: TemplateManagerStore;
  user: TemplateUser = {};
  note: NoteSection = {};
  client?: string;
  embedded = false;

  init(mediator: TemplateMediator, handles: AppHandles): void {
    this.mediator = mediator;
    this.handles = handles;
    // Beside an editor whose host has dialogs and toasts of its own, there is never anything to draw.
    managerStore.subscribe(() => {
      const { templateDialog, toast } = managerStore.getState();
      if (!this.views && (templateDialog || Object.keys(toast.toasts).length > 0)) this.showViews();
    });
  }

  get isTeam(): boolean {
    return Boolean(this.user.businessID);
  }

  /**
   * Returns false without touching the previous note's state when templates are off or a user or
   * note is missing; only past those checks does the old life end.
   */
  setup(config: SetupConfig): boolean {
    const { templates, env, rte } = config;
    if (!templates?.enabled) return false;
    try {
      // The defaults stand in only for undefined; a null in the config stays and makes `setup`
      // return false.
      const { user = developers('demoUserObject'), note = developers('demoNoteObject') } = config;
      if (!user || !note) return false;
      this.lives.begin().onEnd(() => {
        this.search.cancel();
        clearViews();
      });
      // An application still running for the previous note must not be joined from this one: it
      // ends with false once its life is over.
      this.applications = new Map();
      this.settings = config;
      this.user = user;
      this.note = note;
      this.client = env?.client;
      this.embedded = Boolean(templates.embedded);
      if (rte?.locale) managerL10n.setLocale(rte.locale);
      this.prepareStore();
      return true;
    } catch (error) {
      this.log.error('setup failed', errorText(error));
      return false;
    }
  }

  /** One store for a user, from note to note: a second would send again what the first is still sending. */
  private prepareStore(): void {
    const { user, client, embedded, settings } = this;
    const note = { ...this.note };
    const endPoint = settings.templates?.url || serviceAddress(user.serviceHost);
    const options = { client, businessID: user.businessID, locale: settings.rte?.locale };
    const key = `${endPoint} ${user.userID} ${embedded}`;
    if (this.store && key === this.storeKey) {
      this.store.serve(user, note, options);
      return;
    }
    this.store?.close();
    this.lastFound = undefined;
    this.storeKey = key;
    this.store = new TemplateManagerStore(endPoint, user, note, options, embedded);
    this.store.markSyncing('syncing');
  }

  activate(): boolean {
    // A page makes its default app active though that couldn't be set up.
    if (!this.enabled || !this.store) return false;
    if (this.active) return true;
    this.active = true;
    page.DEBUG = false;
    // Beside an editor the manager stays active for as long as the note is open; there its dialog does this.
    if (this.embedded) this.releaseScale = holdScale();
    this.store.activateSync(true);
    if (this.embedded) this.showViews();
    return true;
  }

  /**
   * Callers don't wait for this, so it has to catch its own errors; a failed load leaves `views`
   * unset, and the next occasion tries again.
   */
  private async showViews(): Promise<void> {
    try {
      this.views ??= await loadViews();
      this.views.mountComponentLayer(this.mediator);
      if (this.active && this.embedded) this.renderApp(this.views);
    } catch (error) {
      this.log.error('views not loaded', errorText(error));
      // What couldn't be shown now must not come up with the next thing that can.
      clearViews();
    }
  }

  private renderApp({ renderTemplateManager }: Views): void {
    const { mediator, client, user, settings } = this;
    mediator.templateStore = this.store;
    renderTemplateManager({
      templateStore: this.store!,
      marginInfo: marginInfo(settings.env?.margin),
      client,
      serviceHost: user.serviceHost,
      businessID: user.businessID,
      isBusinessAdmin: user.isBusinessAdmin,
      sanityChecksEnabled: settings.templates?.sanityChecksEnabled !== false,
      id: settings.templates?.id,
      mediator,
    });
  }

  deactivate(): void {
    // `cleanup` calls this for a manager that was never active, too; going on would overwrite the
    // page's `DEBUG`.
    if (!this.active) return;
    this.active = false;
    page.DEBUG = this.settings.debug;
    // Sync stops but the store stays open, so that `prepareStore` can reuse it for the same user's
    // next note.
    this.store?.deactivateSync();
    this.views?.unmountTemplateManager();
    this.releaseScale?.();
    this.releaseScale = undefined;
  }

  cleanup(): void {
    // Comes first and applies to an inactive manager as well: ending the life cancels a waiting
    // search and clears dialogs and toasts.
    this.lives.end();
    this.deactivate();
  }

  getComponentManager() {
    return this.views?.DialogContainer;
  }

  run(name: string, argument?: object): boolean {
    if (name === 'template-close') {
      this.mediator.activate('wj');
      return false;
    }
    // Expects a name from `runCommands`. The true returned below says that the command was
    // started, not that it succeeded.
    const started = this.commands[name]((argument ?? {}) as never);
    // Whoever runs a command doesn't wait for it, so nobody else would hear.
    Promise.resolve(started).catch(error => this.log.error(`${name} failed`, errorText(error)));
    return true;
  }

  query(name: string, argument?: object): unknown {
    // Looks at own keys only, so an inherited name such as `toString` is rejected as unknown.
    if (!Object.hasOwn(this.answers, name)) return Promise.reject(new Error(`unknown query ${name}`));
    return this.answers[name]((argument ?? {}) as never);
  }

  execCommand(name: string, value?: PasteValue): boolean {
    if (name === 'paste') return pasteIntoField(value);
    return name === 'fullsize';
  }

  queryCommandValue(name: string): unknown {
    return name === 'copy' || name === 'cut' ? takeSelectedText(name === 'cut') : false;
  }

  queryCommandEnabled(name: string): boolean {
    return name === 'copy' || name === 'cut' || (name === 'paste' && isFieldFocused());
  }

  async listTemplates(options?: ListOptions) {
    return this.decorateTemplates((await this.store?.listTemplates(options)) ?? []);
  }

  private decorateTemplates(list: TemplateItem[]): TemplateItem[] {
    for (const template of list) {
      // A single reader means private: `12` splits into one entry, `12,13` into two and becomes
      // business. A missing list splits into one empty entry, so it is private too. An access that
      // is already set stays.
      const readers = (template.ids_allowed_to_fetch ?? '').split(',');
      template.access ??= readers.length === 1 ? 'private' : 'business';
      template.mine = String(template.created_by_id) === String(this.user.userID);
    }
    return list;
  }

  private readonly search = debounce((query: string) => {
    this.lastFound = this.store?.searchTemplates(query);
    // Nobody may ask for this promise before the next search, and then a failure would go
    // unhandled; whoever does get it from `searchTemplates` still sees the rejection.
    this.lastFound?.catch(() => {});
  }, 1500);

  /** Answers at once with what the last search found; the new one runs when the typing pauses. */
  private searchTemplates(query: string) {
    // Only schedules the search, so the return value is older than the query: undefined the first
    // time, and the first result once the caller asks again after 1500 ms.
    this.search(query);
    return this.lastFound;
  }

  async createTemplate(title: string, access: TemplateItem['access'], isBusinessNote?: boolean) {
    const type = 'template-create';
    const translate = (key: string) => managerL10n.t(key);
    // Kept for Undo: `this.store` may belong to another user by the time the button is pressed.
    const store = this.store!;
    // Progress and success toasts are dropped once the note has gone; the failure below goes to
    // the unguarded function instead.
    const toast = this.lives.current.guard(showActionToast);
    try {
      // Two waits: the first ends when the store has the creation under way, the second, for
      // `createPromise`, when the new template has its ID.
      const { createPromise } = await store.createTemplate(title, access, isBusinessNote);
      toast({
        type,
        messageText: translate(this.isTeam ? 'Creating team template…' : 'Creating template…'),
        timeout: CREATE_TIMEOUT_SECONDS,
      });
      const { id } = await createPromise;
      this.track('created', id);
      toast({
        type,
        messageText: translate(
          this.isTeam ? 'Team template created from note' : 'Template created from note',
        ),
        actionText: translate('Undo'),
        actionCallback: () => this.undoCreation(store, id),
        timeout: CREATE_TIMEOUT_SECONDS,
      });
    } catch (error) {
      const failure = error as CreateFailure;
      // Told over another note too: the user takes the template for saved.
      showActionToast({ type, messageText: createFailureText(failure) });
      if (failure.code === 101) this.track('templateLimit');
      if (failure.code === 102) this.track('sizeLimit');
    }
  }

  private undoCreation(store: TemplateManagerStore, guid: string): Promise<void> {
    const change = store.removeTemplate(guid, true);
    return this.report(change, 'creationUndone', guid, 'template-create-remove', 'Template removed');
  }

  updateTemplate({ guid, description, access }: TemplateItem): Promise<void> {
    const change = this.store!.updateTemplate(guid, description, access);
    return this.report(change, 'renamed', guid, 'template-update', 'Template updated');
  }

  removeTemplate(guid: string): Promise<void> {
    this.mediator.activate('templatemanager');
    const change = this.store!.removeTemplate(guid);
    return this.report(change, 'deleted', guid, 'template-delete', 'Template deleted');
  }

  /** Tells how a change went, once the service has said so or can't be asked. */
  private async report(
    change: ReturnType<TemplateManagerStore['updateTemplate']>,
    event: TemplateEvent,
    guid: string,
    type: string,
    success: string,
  ): Promise<void> {
    // The first wait is for the store to make the change, the second for the verdict on it; a
    // refused change is told but not tracked.
    const isTaken = await (await change).isTaken;
    if (isTaken) this.track(event, guid);
    showActionToast({ type, messageText: managerL10n.t(isTaken ? success : 'template-change-refused') });
  }

  /** Puts a template into the note, or hands it to the host where the page has none. */
  async applyTemplate(guid: unknown, fast = true): Promise<boolean> {
    if (typeof guid !== 'string') return false;
    // Its content may take a while: who asks again meanwhile wants no second note.
    return inFlight(this.applications, guid, () => this.applyOnce(guid, fast));
  }

  private async applyOnce(guid: string, fast: boolean): Promise<boolean> {
    const type = 'template-apply';
    // Life, store and editor are taken before the first wait, so that everything after it still
    // refers to the note the template was chosen for.
    const life = this.lives.current;
    const store = this.store!;
    const editor = pageCommands()!;
    // Remembers whether the note was writable at the start: going from writable to read-only
    // during the wait is an error, while a note that already was read-only isn't stopped by that
    // check.
    const mayWrite = this.embedded || isWritable(editor);
    // Starts before the content is fetched, to notice writing during the wait; `finally` stops it
    // on every way out.
    const watch = watchWriting();
    try {
      const template = await store.getTemplate(guid, fast).catch(error => {
        // Chosen elsewhere, it may not have reached this device yet.
        if (fast) return store.getTemplate(guid, false);
        throw error;
      });
      // Has to come before the branches below, which would otherwise act on a note that is no
      // longer open.
      if (life.isOver) return false;
      if (this.embedded) {
        // Here the host takes over, so no toast or analytics event follows.
        this.handles.notify('applyTemplate', { content: template.content, source: template.content_class });
        return true;
      }
      if (this.mediator.lockDefaultApp) {
        this.mediator.activate('wj', [{ execCommand: 'applytemplate', value: { guid } }]);
        return true;
      }
      // The user couldn't undo it.
      if (mayWrite && !isWritable(editor)) throw new Error('the note has become read-only');
      // What was written during the wait isn't overwritten unasked: the toast's button starts a
      // new attempt, which fetches and watches afresh.
      if (watch.hasWritten) {
        showActionToast({
          type,
          messageText: managerL10n.t('template-apply-written'),
          actionText: managerL10n.t('Apply template'),
          actionCallback: life.guard(() => this.applyTemplate(guid)),
        });
        return false;
      }
      applyToEditor(editor, template.content);
      this.track(template.public ? 'galleryApplied' : 'applied', guid);
      showActionToast({
        type,
        messageText: managerL10n.t('Note created from template'),
        actionText: managerL10n.t('Undo'),
        actionCallback: life.guard(() => {
          editor.execCommand('undo');
          // The button that had the focus goes.
          editor.execCommand('focus');
        }),
      });
      // Not awaited: the template is already in the note, so a failure here is logged and changes
      // nothing for the user.
      store.applyTemplate(guid).catch(error => this.log.warn('use not counted', errorText(error)));
      return true;
    } catch (error) {
      this.log.warn('template not applied', errorText(error));
      // The failure is logged either way, but a user who has moved on to another note isn't told.
      if (life.isOver) return false;
      showActionToast({
        type,
        messageText: managerL10n.t('This template is not currently available'),
      });
      return false;
    } finally {
      watch.stop();
    }
  }

  private track(event: TemplateEvent, guid?: string): void {
    this.handles.notifyAsync('analytics', analyticsEvent(event, this.isTeam, guid));
  }
}
