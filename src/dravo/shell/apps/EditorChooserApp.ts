/*
 * Picks the editor for a note and moves the note to the other one on request. `setup` lets a
 * contact card decide first, then the host's preference, then the choice remembered in local
 * storage; it enables that app, and `activate` answers with its name. A switch loads the other
 * app, reads the note from the running one through the mediator, puts it into the setup config and
 * only then swaps the two. The lock that bars switching lives in the page store.
 */
import { EventAction, EventCategory } from '../../../common/analytics/vocabulary';
import type { Mediator } from '../../../common/host/mediator/Mediator';
import type { MediatorApp } from '../../../common/host/mediator/MediatorApp';
import type { HostResource, SetupConfig } from '../../../common/host/mediator/SetupConfig';
import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { analytics } from '../../base/analytics/analytics';
import { noteLives } from '../../base/editor/noteLives';
import { setEditorLocked } from '../../base/store/actions';
import { isEditorLocked } from '../../base/store/dravoStoreSelectors';
import { dispatch } from '../../base/store/pageStore';

type EditorName = 'dravo' | 'kordo';

const rememberedChoice = 'dravo_editorChoice';
const contactCard = 'corvanta.contact.1';

/** What the chooser needs of the command object beyond any other app. */
export interface ChooserMediator extends Mediator {
  hasApp(name: string): boolean;
  resetConfigNoteContent(vqml: string, resources: Record<string, HostResource>): void;
}

/** Decides which editor shows the note, and carries the note over when the user wants the other one. */
export class EditorChooserApp implements MediatorApp {
  readonly log = getLogger('wj');
  readonly runCommands = ['switch-editor'];
  readonly isEditor = true;
  config: SetupConfig = {};
  editorName = 'kordo';
  private mediator!: ChooserMediator;

  constructor() {
    this.editorLocked = false;
  }

  get editorLocked(): boolean {
    return isEditorLocked();
  }

  set editorLocked(locked: boolean) {
    dispatch(setEditorLocked(locked));
  }

  init(mediator: Mediator): void {
    this.mediator = mediator as ChooserMediator;
  }

  /**
   * `dravo` both locks and names the editor, `true` only locks whichever editor is chosen, and
   * null leaves the user free. A card goes before `lockEditor`.
   */
  getEditorLocked({ template, note, lockEditor }: SetupConfig): 'dravo' | true | null {
    if (template || note?.contentClass === contactCard) return 'dravo';
    return lockEditor ? true : null;
  }

  setup(config: SetupConfig, async = false): true | Promise<true> {
    this.config = config;
    const locked = this.getEditorLocked(config);
    const hasChoice = this.mediator.hasApp('kordo');
    // With a single editor on the page there is nothing to switch to, so that locks it as well.
    if (locked || !hasChoice) this.editorLocked = true;
    const remembered = localStore.getItem(rememberedChoice) === 'dravo' ? 'dravo' : 'kordo';
    // A card with `preferredEditor: 'kordo'` still gets `dravo`, while `lockEditor` with the same
    // preference gives `kordo`. Without a preference, any stored text but `dravo` counts as
    // `kordo`.
    this.editorName = locked === 'dravo' ? locked : config.preferredEditor || remembered;
    if (this.editorName === 'kordo' && !hasChoice) {
      // The other editor has pages of its own; here the note is better shown than refused.
      if (config.preferredEditor) this.log.warn('this page has no editor kordo, the note is shown in dravo');
      this.editorName = 'dravo';
    }
    analytics.track('note', 'view', 'editor-load');
    if (async) return this.mediator.enableAppAsync(this.editorName).then(() => true);
    this.mediator.enableApp(this.editorName, true);
    return true;
  }

  cleanup(): void {}

  deactivate(): void {}

  activate(): string {
    return this.editorName;
  }

  execCommand(): boolean {
    return false;
  }

  queryCommandEnabled(): boolean {
    return false;
  }

  run(name: string, options?: { appName?: EditorName }): boolean {
    if (name !== 'switch-editor') return false;
    // Answers the host at once, before the switch is done, so a later failure can only go to the
    // log.
    this.switchEditor(options).catch(error => this.log.error(error));
    return true;
  }

  otherEditor(name: string | null): EditorName {
    return name === 'dravo' ? 'kordo' : 'dravo';
  }

  async switchEditor({ appName }: { appName?: EditorName } = {}): Promise<boolean> {
    const { mediator } = this;
    const before = mediator.activeApp;
    // Besides the lock, this refuses while neither editor is active, as there is no note to read
    // then. Asking for the editor that is already there counts as done.
    if (this.editorLocked || (before !== 'dravo' && before !== 'kordo')) return false;
    const target = appName ?? this.otherEditor(before);
    if (target === before) return true;
    if (!mediator.hasApp(target)) return false;
    // The current editor keeps working during the load. A failure here leaves it active and the
    // app lock untouched.
    await noteLives.current.inTime(mediator.initApp(target));
    // Lifted for the swap only; the `finally` puts it back after an early return or an error too.
    mediator.disableAppLock();
    try {
      // Read only now, it holds what was typed while the other editor loaded. What can't be read stays.
      if (!this.carryNote()) return false;
      // Must follow `carryNote`: a `dravo` editor that has been cleaned up no longer gives its
      // content.
      mediator.registry[before].cleanup();
      mediator.disableApp(before);
      this.clearField();
      if (mediator.enableApp(target, true) && mediator.activate(target)) {
        const isClassic = target === 'dravo';
        analytics.track(
          EventCategory.Editor,
          isClassic ? EventAction.SwitchToClassic : EventAction.SwitchToBeta,
        );
        this.editorName = target;
        // Stored only once the new editor is active, so a failed switch doesn't decide where the
        // next note opens.
        localStore.setItem(rememberedChoice, target);
      } else {
        this.log.error(`unable to switch to editor ${target}`);
        // The config already holds the carried note, so the old editor comes back with what was
        // typed and not with the text of its first setup.
        mediator.enableApp(before, true);
        mediator.activate(before);
      }
      return true;
    } finally {
      mediator.enableAppLock();
    }
  }

  private carryNote(): boolean {
    const { mediator } = this;
    const content = JSON.parse(
      String(mediator.queryCommandValue('content', { saveSelection: true })) || '{}',
    );
    if (!content.success) return false;
    const list: HostResource[] = JSON.parse(String(mediator.queryCommandValue('resources')) || '[]');
    // A resource with hash `a1` is filed under `a1` without its `reference`; of two with the same
    // hash, the later one stays.
    const resources = Object.fromEntries(
      list.map(({ reference: _, ...resource }) => [resource.hash, resource]),
    );
    mediator.resetConfigNoteContent(content.value, resources);
    return true;
  }

  private clearField(): void {
    const field = document.getElementById(this.config.id ?? 'vq-note');
    // The names are a fixed list taken beforehand, so removing attributes doesn't upset the loop.
    // The `id` stays, as the field is looked up by it.
    for (const name of field?.getAttributeNames() ?? []) if (name !== 'id') field?.removeAttribute(name);
  }
}
