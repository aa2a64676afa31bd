import { browserChecks } from '../../../common/dom/browserChecks';
import { FocusHold } from '../../../common/dom/FocusHold';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { leaveWord, letGoOfWord } from '../../../common/dom/inputMethod';
import { setPageLanguage } from '../../../common/dom/setPageLanguage';
import type { Auth } from '../../../common/host/Auth';
import type { Cache } from '../../../common/host/Cache';
import type { Router } from '../../../common/host/Router';
import { goOnAfterLock } from '../../../common/note/goOnAfterLock';
import { showWatermark } from '../../../common/ui/watermark';
import { isEmpty } from '../dom/emptiness';
import { EditableField } from '../field/EditableField';
import { EventType } from '../field/eventTypes';
import type { UndoRedo } from '../field/UndoRedo';
import { writeWhereMoved } from '../field/writeWhereMoved';
import { pageCommands } from '../host/pageCommands';
import { mouseRecorder } from '../input/mouseRecorder';
import * as touch from '../input/touch';
import { loc } from '../l10n/loc';
import type { BasePlugin } from '../plugins/BasePlugin';
import { EditorMultiRange, Mode } from '../plugins/EditorMultiRange';
import { LentSelection } from '../range/LentSelection';
import { normalize } from '../range/normalize';
import { RememberedSelection } from '../range/RememberedSelection';
import { containerElement, equal, selectRange } from '../range/rangePoints';
import { closeNote } from '../store/actions';
import { renderCounter, renderNavbar, renderPlaceholder } from '../store/ComponentManager';
import { isPlaceholderVisible } from '../store/dravoStoreSelectors';
import { dispatch } from '../store/pageStore';
import type { Margin } from '../store/slices/client';
import { CaretFormat } from '../styles/CaretFormat';
import { prepareSize, setClient } from '../styles/fontSizes';
import { adaptClipNote, isClipNote } from './clipNotes';
import { commandState } from './commandState';
import {
  type DravoEditorConfig,
  type EditorPayload,
  initConfig,
  initRequiredOptions,
} from './DravoEditorConfig';
import { type EditorContext, initContext } from './EditorContext';
import { EditorPlugins } from './EditorPlugins';
import { EditorSelection } from './EditorSelection';
import { isPhoneClient } from './env';
import { format } from './format';
import { noteLives } from './noteLives';
import type { RealtimeLayer } from './RealtimeLayer';
import { type StyleChange, ToolbarState } from './ToolbarState';

/** Host commands that analytics hears of. */
type CommandRecorder = (name: string) => void;

interface EditorOptions {
  plugins: () => BasePlugin[];
  recordCommand?: CommandRecorder;
}

/** From this many blocks or characters on, state queries don't look at everything that is selected. */
const largeNote = { blocks: 1000, characters: 100_000 };

/** The note as a person edits it, in an element of the page. */
export class Editor extends EditableField {
  readonly config: DravoEditorConfig;
  readonly context: EditorContext;
  /** The real-time layer of a shared note. */
  realtime: RealtimeLayer | null = null;
  /** Where the page shows the note: a contact card has a place of its own. */
  surface = this.field;
  readonly plugins = new EditorPlugins(this);
  readonly multirange = new EditorMultiRange(this);
  readonly selection = new EditorSelection(this);
  readonly lentSelection = new LentSelection(this);
  readonly caretFormat = new CaretFormat(this);
  readonly cache?: Cache;
  readonly auth?: Auth;
  readonly router?: Router;
  dirty = false;
  empty = true;
  isSetup = false;
  showVirtualKeyboardOnFocus = true;
  private readonly recordCommand?: CommandRecorder;
  private readonly toolbar = new ToolbarState(this);
  private readonly selectionLeft = new RememberedSelection(this);
  private readonly focusHold = new FocusHold(this.field);
  /** Where one was last. A box beside the note takes the selection along with the focus, in WebKit before it tells. */
  private lastPlace: Range | null = null;
  private waitingTasks: [action: string, data: unknown][] = [];
  private isLoadDue = false;

  constructor(id: string, payload: EditorPayload, { plugins, recordCommand }: EditorOptions) {
    super(id, noteLives.begin());
    initRequiredOptions(payload);
    this.readOnly = payload.rte.active === false || Boolean(payload.realtime.enabled);
    this.config = initConfig(payload);
    this.context = initContext(payload, this.config, this.readOnly);
    this.cache = payload.cache;
    this.auth = payload.auth;
    this.router = payload.router;
    this.recordCommand = recordCommand;
    this.dressPage();
    this.createWatermark(payload);
    setClient(this.config.client);
    loc.setLocale(this.config.locale);
    setPageLanguage(this.config.locale);
    this.watchSelection();
    this.initEvents();
    for (const plugin of plugins()) this.plugins.registerPlugin(plugin);
    if (this.config.richlinks.cacheSupported) this.cache?.enableDisk();
    else this.cache?.disableDisk();
  }

  /** Whether the host or the page keeps the note from being written in. While it loads, the host's word counts. */
  get readOnly(): boolean {
    const { access, stands, state } = this.life;
    return stands || state === 'unreadable' ? !access.canWrite : !access.isEditable;
  }

  set readOnly(locked: boolean) {
    this.life.access.setByHost(!locked);
  }

  private dressPage(): void {
    const { client, defaults, isWKWebview } = this.config;
    document.body.classList.add(client);
    if (isWKWebview) {
      this.field.style.fontSize = prepareSize(defaults.fontSize);
      // Without a font of the host's the style sheet has one.
      if (defaults.richTextFont !== 'sans-serif')
        this.field.style.fontFamily = `"${defaults.richTextFont}", var(--interface-font)`;
      document.body.classList.add('wkWebview');
    }
    defaults.foreColor = getComputedStyle(document.body).color;
  }

  /** The browser also reports a selection that stays the same; this event comes once per real change. */
  private watchSelection(): void {
    let last: Range | undefined;
    this.listen(document, 'selectionchange', () => {
      const range = this.getRange();
      if (equal(range, last)) return;
      last = range?.cloneRange();
      document.dispatchEvent(new Event('uniqueselectionchange'));
    });
    // On a busy page a key comes before the news of where a press or the last key has led.
    const takeIn = () => {
      // Who hears of it may lead the caret on.
      for (let turn = 0; turn < 3 && !equal(this.getRange(), last); turn++)
        document.dispatchEvent(new Event('selectionchange'));
    };
    this.listen(this.field, 'keydown', takeIn, true);
  }

  initEvents(): void {
    this.on(EventType.LOAD, () => this.onLoad());
    this.on(EventType.DELAYEDCHANGE, () => this.updateEmpty(!this.realtime?.changedByOthers));
    this.on(EventType.CONTENT_LOADED, () => this.sendWaitingTasks());
    for (const type of [EventType.DELAYEDCHANGE, EventType.CONTENT_LOADED])
      this.on(type, () => this.measureNote());
    this.listen(document, 'uniqueselectionchange', () => {
      if (this.notePlace()) this.dispatchSelectionChangeEvent();
    });
    // The page hears of a new selection only when a panel may have the focus already.
    for (const type of ['input', 'blur']) this.listen(this.field, type, () => this.notePlace());
    // A placeholder beside the first letter would be read as part of the note.
    this.listen(this.field, 'input', () => this.empty && this.updateEmpty(false));
  }

  /** Makes the field editable; its content comes on a timer, after this has returned. */
  setup(): true {
    const { field } = this;
    this.makeEditable();
    field.classList.add('dravo');
    field.removeAttribute('role');
    this.multirange.clear();
    this.isLoadDue = true;
    this.life.setTimeout(() => this.loadInitialContent());
    return true;
  }

  private loadInitialContent(): void {
    if (!this.isLoadDue || this.life.isOver) return;
    this.isLoadDue = false;
    const { initialContent, initialContentFormat, defaults, note, components, biDiEnabled } = this.config;
    if (initialContent === undefined) {
      this.field.innerHTML = defaults.html;
      this.undoRedo?.refreshCurrentState();
      this.life.stand();
      renderCounter(Boolean(components.counter));
    } else {
      const markup = initialContent || defaults.html;
      const content = isClipNote(note) ? adaptClipNote(markup, note) : markup;
      this.execCommand('content', { type: initialContentFormat.format, content });
    }
    this.updateEmpty();
    if (biDiEnabled) renderNavbar({ biDiVisible: true });
    this.isSetup = true;
    this.realtime?.init();
  }

  getRealtimeServerVersion(): string {
    return this.realtime?.connector?.serverVersion ?? '';
  }

  private onLoad(): void {
    const { defaults } = this.config;
    this.lentSelection.listen();
    this.plugins.listen();
    this.caretFormat.listen();
    writeWhereMoved(this);
    touch.init(this);
    mouseRecorder.init();
    this.updateEmpty();
    const { fontSize, fontFamily } = getComputedStyle(this.field);
    defaults.fontSize = fontSize;
    defaults.fontFamily = fontFamily.replace(/["']/g, '');
    if (!this.readOnly && this.config.stayInEditMode) this.enterEditMode({ focus: false });
    else this.leaveEditMode(true);
  }

  protected override unload(): void {
    super.unload();
    for (const plugin of [...this.plugins.allPluginsInOrder]) this.plugins.unregisterPlugin(plugin);
    this.multirange.clear();
    // The next editor starts on the same element, and WebKit would leave the focus there, and the caret outside its lines.
    letGoOfWord(this.field);
    this.field.blur();
    if (this.field.contains(this.getRange()?.commonAncestorContainer ?? null))
      document.getSelection()?.removeAllRanges();
    this.field.replaceChildren();
    this.field.removeAttribute('contenteditable');
    this.field.classList.remove('editmode', 'viewmode');
    dispatch(closeNote());
  }

  /** What is selected, for a command: one of the selected cells while it runs on them. */
  override getRange(): Range | null {
    const range = this.multirange.visited ?? super.getRange();
    const picture = range?.startContainer;
    if (!range?.collapsed || !(picture instanceof HTMLImageElement)) return range;
    // A press leads into a locked section, which holds nothing: what is put there would be gone.
    const before = document.createRange();
    before.setStartBefore(picture);
    before.collapse(true);
    return before;
  }

  get undoRedo(): UndoRedo | undefined {
    return this.plugins.get('UndoRedo') as UndoRedo | undefined;
  }

  // Edit mode

  inEditMode(): boolean {
    return this.field.isContentEditable;
  }

  /** Select a new place first: the focus leads back to the last one, or else before all text, and scrolls there. */
  enterEditMode({ range, focus = true }: { range?: Range | true | null; focus?: boolean } = {}): void {
    if (this.readOnly) return;
    const { field } = this;
    const isEntering = !this.inEditMode();
    if (isEntering) {
      field.setAttribute('contenteditable', 'true');
      this.focusHold.stop();
      field.classList.replace('viewmode', 'editmode') || field.classList.add('editmode');
      this.plugins.enablePlugins();
      if (range) this.restoreRange(range);
    }
    if (focus) {
      this.returnToPlace();
      field.focus();
      this.undoRedo?.updateUndoCursorPosition();
    }
    if (browserChecks.isFirefox)
      for (const own of ['enableObjectResizing', 'enableInlineTableEditing'])
        document.execCommand(own, false, 'false');
    if (isEntering) this.dispatchEvent(EventType.EDIT_MODE_CHANGED);
  }

  /** False: what is selected is not in the note. */
  private notePlace(): boolean {
    const range = this.getRange();
    if (!range || !this.field.contains(range.commonAncestorContainer)) return false;
    this.lastPlace = range.cloneRange();
    // The caret of selected cells is beside them, where nothing can be written once they aren't selected any more.
    const cell = this.multirange.cellSelection?.getWrittenCell();
    if (cell) {
      this.lastPlace.selectNodeContents(cell);
      this.lastPlace.collapse(false);
      this.lastPlace = normalize(this.lastPlace);
    }
    return true;
  }

  /** Before the note takes the focus: the browser would put the caret before all text. False: nobody was in the note. */
  returnToPlace(): boolean {
    const { field, lastPlace } = this;
    if (field.contains(this.getRange()?.commonAncestorContainer ?? null)) return true;
    if (!lastPlace || !field.contains(lastPlace.commonAncestorContainer)) return false;
    selectRange(lastPlace);
    this.lentSelection.lend();
    return true;
  }

  /** For what the app puts into the note: a panel that has taken the caret along leaves it where nothing can be written. */
  returnToPlaceOrEnd(): void {
    if (!this.returnToPlace()) this.selection.placeCursorAtEnd();
  }

  leaveEditMode(force = false): void {
    const { field, config } = this;
    if (!this.readOnly && force !== true && !(this.inEditMode() && !config.stayInEditMode)) return;
    if (this.inEditMode()) this.selectionLeft.keep();
    // A host may lock the note for a moment only, and who writes doesn't look up.
    const holdsFocus = !force && (this.readOnly || this.context.isComposing);
    if (holdsFocus)
      this.focusHold.start(this.life, () =>
        goOnAfterLock(this.life, field, isPhoneClient(config.client), () => this.enterEditMode()),
      );
    field.removeAttribute('contenteditable');
    field.classList.replace('editmode', 'viewmode') || field.classList.add('viewmode');
    this.plugins.disablePlugins();
    if (!holdsFocus) field.blur();
    this.dispatchEvent(EventType.EDIT_MODE_CHANGED);
  }

  /** True: the selection that the field had when it last left the edit mode. */
  restoreRange(range: Range | true): void {
    if (range === true) this.selectionLeft.giveBack();
    else selectRange(range);
  }

  /** The text box of a panel that has the focus. */
  getFormField(): HTMLInputElement | HTMLTextAreaElement | null {
    return fieldInUse();
  }

  // Commands

  execCommand(name: string, value?: unknown, extra?: unknown, fromHost = false): boolean {
    // Else the load would come after the command, and write over what that did.
    this.loadInitialContent();
    const plugin = this.plugins.allPluginsInOrder.find(
      candidate =>
        candidate.isEnabled(this) && candidate.isSupportedCommand(name) && this.admitsRange(candidate),
    );
    if (!plugin || (plugin.changesNote && this.readOnly)) return false;
    const isRefused = () => plugin.queryCommandEnabled?.(name, value) === false;
    if (isRefused()) return false;
    const runsOnAll = fromHost && plugin.multiRangeMode === Mode.ALL;
    if (fromHost) this.recordCommand?.(name);
    const run = () => {
      // Another of the selected cells may hold what the command would spoil, like code.
      if (this.multirange.isVisiting() && isRefused()) return false;
      const { format: formatBefore } = this.context;
      this.dispatchEvent('beforeexeccommand', { command: name, value });
      try {
        return plugin.execCommand(name, value, extra, fromHost);
      } finally {
        this.undoRedo?.updateUndoCursorPosition();
        this.dispatchEvent('afterexeccommand', { command: name, value });
        this.context.format = formatBefore;
      }
    };
    const { multirange, undoRedo } = this;
    if (!runsOnAll || multirange.isEmpty() || !undoRedo) return multirange.invoke(Mode.NONE, run);
    return undoRedo.asOneStep(() => multirange.invoke(Mode.ALL, run));
  }

  /** A plugin that edits at the selection does so only in the note. */
  private admitsRange(plugin: BasePlugin): boolean {
    if (plugin.activeOnRangeOutsideOfEditor !== false) return true;
    const range = this.getRange();
    return Boolean(range && this.field.contains(containerElement(range)));
  }

  isSupportedCommand(name: string): boolean {
    return this.plugins.allPluginsInOrder.some(plugin => plugin.isSupportedCommand(name));
  }

  queryCommandValue(name: string, argument?: unknown): unknown {
    const asked = this.plugins.allPluginsInOrder.find(
      plugin => plugin.isEnabled(this) && plugin.isSupportedCommand(name) && plugin.queryCommandValue,
    );
    const ask = () => asked?.queryCommandValue?.(name, argument);
    const { multirange } = this;
    if (asked?.multiRangeMode !== Mode.ALL || multirange.isEmpty() || multirange.isVisiting()) return ask();
    // While cells are selected the browser's range is parked outside: the first of them answers for all.
    let answer: unknown;
    multirange.invoke(Mode.FIRST, () => {
      answer = ask();
      return true;
    });
    return answer;
  }

  queryCommandEnabled(name: string, argument?: unknown, fromHost = false): boolean {
    return this.queryCommandEnabledInternal_(name, this.inEditMode(), argument, fromHost);
  }

  queryCommandEnabledInternal_(
    name: string,
    isEditable: boolean,
    argument?: unknown,
    fromHost = false,
  ): boolean {
    let answer: boolean | undefined;
    this.multirange.invoke(fromHost ? Mode.FIRST : Mode.NONE, () => {
      const plugin = this.plugins.queryCommandEnabledPlugins.find(
        candidate =>
          candidate.isEnabled(this) &&
          candidate.isSupportedCommand(name) &&
          (isEditable || candidate.activeOnUneditableFields),
      );
      answer = plugin?.queryCommandEnabled?.(name, argument);
      return answer;
    });
    return answer ?? true;
  }

  queryCommandState(name: string, argument?: Record<string, unknown>): boolean {
    const options = this.context.isLargeNote ? { ...argument, quickAndDirty: true } : argument;
    return commandState(name, () => this.queryCommandValue(name, options));
  }

  /** Tells the host what its toolbar shows now, where that has changed. */
  dispatchStyleChange(given?: StyleChange, force = false): void {
    this.toolbar.dispatchStyleChange(given, force);
  }

  // Content

  /** Shows the markup, which is in the context's format, in place of all content. */
  setHtml(markup: string): void {
    const contents = this.plugins.importContents(markup);
    if (this.context.isComposing) leaveWord(this.field);
    this.field.replaceChildren(contents);
  }

  /** Fills an empty field with one empty line, and shows or hides the placeholder. */
  updateEmpty(reset = true): void {
    const { field, config, context, readOnly } = this;
    const isNowEmpty = isEmpty(field);
    if (isNowEmpty && reset && field.innerHTML !== config.defaults.html && !context.isComposing) {
      const hadCaret = this.isFocused();
      context.format = format.CLIENT_HTML;
      field.innerHTML = config.defaults.html;
      if (hadCaret) this.selection.placeCursorAtStart();
      document.body.scrollTo(0, 0);
      this.caretFormat.forget();
    }
    const isWanted = isNowEmpty && !readOnly && this.life.stands;
    if (isWanted !== isPlaceholderVisible()) renderPlaceholder({ visible: isWanted });
    this.empty = isNowEmpty;
  }

  private measureNote(): void {
    const { field, context } = this;
    context.isLargeNote =
      field.childElementCount >= largeNote.blocks || (field.textContent?.length ?? 0) >= largeNote.characters;
  }

  hasForeignSource(): boolean {
    return this.hasProtectedContent();
  }

  /** Whether the note was made elsewhere, so that its layout is better left alone. */
  hasProtectedContent(element: Element = this.field): boolean {
    const { contentClass, isWebclip, isEmail, source, sourceURL } = this.config.note;
    return Boolean(
      contentClass ||
        isWebclip ||
        isEmail ||
        /tarnoxis/i.test(source ?? '') ||
        /postbox/i.test(sourceURL ?? '') ||
        element.querySelector('span[style*="display: block"], span[style*="display:block"]'),
    );
  }

  /** Tells the host of a task, once the note is there. */
  notifyTask(action: string, data: unknown): void {
    if (!this.isSetup) this.waitingTasks.push([action, data]);
    else pageCommands().notifyAsync('task', { action, data });
  }

  private sendWaitingTasks(): void {
    for (const [action, data] of this.waitingTasks.splice(0)) this.notifyTask(action, data);
  }

  // Looks

  setFieldMargins({ note, keyboardOffset }: Partial<Margin>): void {
    const { field, config } = this;
    if (!note || field.style.display === 'none') return;
    const { top, bottom, left, right } = note;
    const pixels = (size: number | undefined) => (size === undefined ? '' : `${size}px`);
    // In a wide window the text keeps the length of its lines.
    const beside = (size: number | undefined) => (size === undefined ? '' : `max(${size}px, 50% - 400px)`);
    if (config.client === 'android') {
      let offset = document.getElementById('offset');
      if (!offset) {
        offset = document.createElement('div');
        offset.id = 'offset';
        field.before(offset);
      }
      offset.style.height = pixels(top);
    } else {
      // What the host doesn't say is for the style sheet.
      field.style.paddingTop = pixels(top);
      field.style.paddingRight = beside(right);
      const keyboard = keyboardOffset?.height;
      field.style.paddingBottom = pixels(keyboard ? (bottom ?? 0) + keyboard : bottom);
      field.style.paddingLeft = beside(left);
    }
    this.updateEmpty();
  }

  createWatermark({ watermarkContent }: EditorPayload): void {
    const text = String(watermarkContent ?? '');
    const height = text.length > 35 ? 500 : text.length > 25 ? 400 : 300;
    showWatermark(text, { height, y: this.config.client === 'android' ? 200 : 150, top: 0 });
  }

  setEditorColor(color: string): void {
    this.field.style.background = color;
    document.documentElement.style.background = color;
    document.body.style.setProperty('--scrollbar-background', color);
    document.body.classList.add('notePin', this.config.client);
  }
}
