import type { Node } from 'prosemirror-model';
import { EditorState, type Plugin, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { WebsocketProvider } from '../../../common/collab/WebsocketProvider';
import { FocusHold } from '../../../common/dom/FocusHold';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { letGoOfWord } from '../../../common/dom/inputMethod';
import type { Router } from '../../../common/host/Router';
import { goOnAfterLock } from '../../../common/note/goOnAfterLock';
import { localStore } from '../../../common/storage/localStore';
import { uniqueKey } from '../../../common/store/uniqueKey';
import { pasteWhereAsked } from '../../base/clipboard/pastePlace';
import { normalizeCommandName } from '../../base/commands/normalizeCommandName';
import { withoutHistory } from '../../base/commands/undoSteps';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { loseRanges } from '../../base/document/keptRanges';
import { ChangeState } from '../../base/editor/ChangeState';
import { type EditorInstance, setEditorInstance } from '../../base/editor/editorInstance';
import { leaveComposition, unobserved } from '../../base/editor/frameworkInternals';
import { focusedTitleField } from '../../base/editor/noteHeader';
import { canWrite, noteLives } from '../../base/editor/noteLives';
import { isNoChange, savedState, showsShared, showsVersion } from '../../base/editor/sharedMetas';
import { finishLayout } from '../../base/geometry/pendingLayout';
import { scrollingWindow } from '../../base/geometry/scrollingWindow';
import { HostNotifier } from '../../base/host/hostNotifier';
import { nativeLog } from '../../base/log/nativeLog';
import { usedFontIds } from '../../base/looks/fonts';
import { contextMenuTracker } from '../../base/page/contextMenuTracker';
import { ResourceManager } from '../../base/resources/ResourceManager';
import * as actions from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import type { StyleState } from '../../base/store/slices/toolbar/styleState';
import { leaveLentCells } from '../../base/tables/LentCells';
import { generateNoteDoc, readBlocks, readFirstScreen } from '../../base/vqml/generateNoteDoc';
import { cutHiddenElements } from '../../base/vqml/staging/hiddenElements';
import { getVQML, writeAhead } from '../../base/vqml/vqmlWriter';
import { openingCaret } from '../../base/writer/beginAt';
import { giveSelectionBack } from '../../base/writer/lendSelection';
import { realtimeLayer } from '../../collab/realtimeLayer.carried';
import { updateExperienceEditMarks } from '../../marker/markerFeature';
import { scrollPage } from '../../note/view/scrollCommands';
import { type FullSetupConfig, toSetupOption } from '../entry/fullSetup';
import { buildCommandTable } from './buildCommandTable';
import {
  asksAssistant,
  asksToWrite,
  formats,
  handsIntoText,
  handsOver,
  putsIn,
  readsNote,
} from './commandEffects';
import { featureCommands, notePlugins, prepareDoc } from './features';
import { initView } from './initView';
import { NoteLoader } from './noteLoader';
import { followColumnWidth, layOutNote, observeNoteSize } from './noteSize';
import { followParagraphSpacing } from './paragraphSpacingSheet';
import { rehearse } from './rehearsal';
import { type SetupOption, toSetupNote } from './setupOption';
import { watchStoreFor } from './storeWatchers';
import { StyleStateReporter } from './styleState';

type NoteInformation = actions.NoteInformation;

/** How the value of a command says that the command is on. */
const activeValues: { readonly [name: string]: string } = {
  justifyleft: 'left',
  justifycenter: 'center',
  justifyright: 'right',
  justifyfull: 'justify',
  insertorderedlist: 'ol',
  insertunorderedlist: 'ul',
  inserttodolist: 'todolist',
};

/** The page's one editor: its view, its commands, and the note that the host has handed over. */
export class KordoEditor implements EditorInstance {
  static instance?: KordoEditor;
  static initialization = false;

  readonly commands = buildCommandTable(featureCommands);
  readonly view: EditorView;
  readonly router: Router;
  setupOption?: SetupOption;
  /** The note column and the whole usable width, from the last layout. */
  noteWidth = 0;
  fullWidth = 0;
  /** The note element's size when last observed. */
  width?: number | null;
  height?: number | null;
  websocketProvider?: WebsocketProvider;

  /** The whole note is being drawn, and stands right after. */
  private isStandingUp = false;

  /** The host hands over the note that stands, and somebody is reading further down in it. */
  private isReadOn = false;

  /** The command that runs may change nothing. */
  private isReadOnlyCall = false;
  private hasRefused = false;

  private readonly styleState = new StyleStateReporter(this);
  private readonly note = new NoteLoader(this);
  private readonly focusHold: FocusHold;

  static initialize(): KordoEditor {
    if (KordoEditor.initialization) throw new Error('Editor initialized.');
    KordoEditor.initialization = true;
    KordoEditor.instance = new KordoEditor();
    setEditorInstance(KordoEditor.instance);
    return KordoEditor.instance;
  }

  static getInstance(): KordoEditor | undefined {
    return KordoEditor.instance;
  }

  private constructor() {
    const { view, router } = initView(this);
    this.view = view;
    this.router = router;
    this.focusHold = new FocusHold(view.dom);
    // Before the note's own tools hear of it: they ask the view.
    noteLives.onAccess(() => this.followAccess());
    watchStoreFor(this);
    followParagraphSpacing();
    this.addDevTools();
    if (platform.getIsDesktop()) observeNoteSize(this);
    else followColumnWidth(this);
    document.body.classList.add(platform.getClient());
    rehearse(view, () => this.styleState.read());
  }

  get field(): HTMLElement | undefined {
    return this.view?.dom;
  }

  get config(): object {
    return this.view?.someProp('config') ?? {};
  }

  get styleChangedNotification(): StyleState {
    return this.styleState.last;
  }

  maybeStyleChangedNotification = (): void => this.styleState.computeSoon();
  catchUpWithStyles = (): void => this.styleState.computeSoon.flush();

  handleVisibilityChange = (event: Event): void => {
    this.view?.someProp('handleVisibilityChange', handle => handle(this.view, event));
  };

  setup(option: SetupOption): true | undefined {
    const isWhole = ['android', 'ios'].includes(option?.env?.client as string);
    const { DesktopVQ } = globalThis as { DesktopVQ?: { setup(option: unknown): void } };
    if (isWhole && DesktopVQ) {
      DesktopVQ.setup(option);
      return;
    }
    try {
      this.openNote(isWhole ? toSetupOption(option as FullSetupConfig) : option);
    } catch (error) {
      this.setupFailed();
      throw error;
    }
    return true;
  }

  /** The host's payload can't be read. It has left the note before, which must not stand in for this one. */
  setupFailed(): void {
    noteLives.begin();
    this.forgetNote();
    dispatchToStore(actions.setNoteInformation({ guid: null, realtime: null }));
    this.note.fail();
  }

  private openNote(option: SetupOption): void {
    const note = toSetupNote(option);
    const { guid: before } = editorStore.getState().noteInformation;
    this.isReadOn = noteLives.current.stands && before === note.guid && scrollingWindow().scrollY > 0;
    const life = noteLives.begin();
    // Where all was selected in the note before, the browser would show all of this one selected.
    const shown = getSelection();
    if (shown?.type === 'Range' && this.view.dom.contains(shown.anchorNode)) shown.collapseToStart();
    life.access.setByHost(note.editable !== false);
    this.setupOption = option;
    ResourceManager.clear();
    const { mode, preview, fontPalette } = editorConfig.getConfig();
    const realtime = option.realtime
      ? { ...option.realtime, ...realtimeLayer().createSharedNote(option.guid ?? '') }
      : null;
    dispatchToStore(actions.resetContext());
    dispatchToStore(actions.setContentLoaded(false));
    dispatchToStore(actions.setNoteInformation({ contextKey: uniqueKey(), ...note, realtime }));
    this.note.expect();
    // Another note is read from its top, however far down one was in the one before. The page around a first one stays.
    if (before && before !== note.guid) scrollPage(() => 0);
    dispatchToStore(actions.setFontPalette(fontPalette));
    dispatchToStore(actions.hideMobileContainer());
    const isMarker = option.contentClass === 'morvelin.marker';
    const { bookCover } = option;
    const isShorthand = bookCover?.isShorthand ?? (isMarker && option.source === 'morvelin.marker.ssc');
    dispatchToStore(actions.clearBookcover());
    dispatchToStore(actions.setBookCover(bookCover && { ...bookCover, isShorthand }));
    const { classList } = document.body;
    classList.toggle('marker-note', isMarker);
    if (mode === 'pagewell') classList.add('page-well');
    if (preview) classList.add('preview');
    if (platform.getIsMac()) classList.add('wkWebview');
    // Queued after the timer that loads the note, so that it sees the new document.
    life.setTimeout(() => this.note.withWholeNote(() => this.requestFonts()));
    contextMenuTracker.init(this.view);
    this.styleState.reset();
    this.note.withWholeNote(this.maybeStyleChangedNotification);
  }

  private requestFonts(): void {
    const fonts = usedFontIds(this.view.state).map(fontGuid => ({ fontGuid }));
    if (fonts.length) HostNotifier.send('getFontsInfo', { fonts });
  }

  cleanup(): void {
    nativeLog.logHostCall('cleanup');
    noteLives.end();
    this.forgetNote();
  }

  private forgetNote(): void {
    this.clearNoteView();
    dispatchToStore(actions.setContentLoaded(false));
    dispatchToStore(actions.clearBookcover());
    dispatchToStore(actions.updateEditable(false));
    dispatchToStore(actions.setNoteTitle(' '));
    dispatchToStore(actions.resetContext());
    dispatchToStore(actions.hideMathDialog());
    ResourceManager.clear();
  }

  clearNoteView(): void {
    this.view.updateState(EditorState.create({ schema: this.view.state.schema }));
  }

  noteInformationChanged(
    prev: readonly unknown[],
    [contextKey, , vqml, realtime, flatten]: readonly unknown[],
  ): void {
    if (contextKey !== prev[0]) this.note.loadSoon();
    else if (this.note.isShown && (vqml !== prev[2] || (realtime && realtime !== prev[3]))) this.note.load();
    // The document stays: it may hold what the host hasn't saved yet.
    else this.refreshView();
    if (flatten !== prev[4] && platform.getIsDesktop()) layOutNote(this);
  }

  refreshView(): void {
    this.view.updateState(this.view.state);
  }

  /** Has the view, and all that shows beside the text for writers, ask again. */
  private followAccess(): void {
    if (this.view.composing && noteLives.current.isOver) {
      // The word has been read, and stays with its note.
      unobserved(this.view, () => {
        letGoOfWord(this.view.dom);
        // Its text has gone: whoever hears of the blur can't select there.
        getSelection()?.removeAllRanges();
      });
      this.view.dom.blur();
    }
    if (!canWrite()) {
      const { current: life } = noteLives;
      leaveComposition(this.view);
      if (!life.isOver)
        this.focusHold.start(life, () => {
          const { loadedDoc } = ChangeState.getInstance();
          // In another text nobody knows where one was.
          const isSame = () => loadedDoc === ChangeState.getInstance().loadedDoc;
          goOnAfterLock(life, this.view.dom, platform.getIsMobile(), () => isSame() && this.returnToText());
        });
    }
    this.refreshView();
    if (canWrite()) this.focusHold.stop();
    if (!noteLives.current.isOver) this.view.dispatch(this.view.state.tr);
    this.tovrasilEditableChange(canWrite());
  }

  /** On phones the focus scrolls to the caret: who reads elsewhere by now stays there. */
  private returnToText(): void {
    const { view } = this;
    if (platform.getIsMobile()) {
      const { top, bottom } = view.coordsAtPos(view.state.selection.head);
      if (bottom < 0 || top > window.innerHeight) return;
    }
    this.execCommand('focus');
  }

  tovrasilEditableChange(editable: boolean): void {
    updateExperienceEditMarks(editable);
  }

  generateNoteDoc = (markup: string, forceForeign = false): Node => {
    const { schema } = this.view.state;
    const { resources } = editorStore.getState().noteInformation;
    return generateNoteDoc(markup, schema, { resources, forceForeign });
  };

  showFirstScreen(markup: string): boolean {
    // A page that is shorter for a moment would lose the place.
    if (this.isReadOn) return false;
    const { resources } = editorStore.getState().noteInformation;
    const doc = readFirstScreen(markup, this.view.state.schema, { resources });
    if (doc) this.view.updateState(EditorState.create({ doc }));
    return doc !== null;
  }

  /** Drawn for reading first, a note would be laid out once more when it stands. */
  isDrawnForWriting = (): boolean =>
    canWrite() || (this.isStandingUp && noteLives.current.access.opensForWriting);

  showWholeNote(state: { doc: Node; plugins: readonly Plugin[] }): void {
    const readAt = this.isReadOn ? scrollingWindow().scrollY : 0;
    this.isStandingUp = true;
    try {
      this.resetEditorState(state);
    } finally {
      this.isStandingUp = false;
    }
    if (!readAt) return;
    finishLayout();
    scrollPage(() => readAt);
  }

  resetEditorState({ doc: loaded, plugins }: { doc: Node; plugins: readonly Plugin[] }): void {
    const doc = prepareDoc(loaded);
    const selection = openingCaret(doc);
    // A view that stops being editable loses the focus, and plugins answer that with a transaction. In the
    // middle of the drawing below, it would leave a second set of node views behind.
    this.view.updateState(this.view.state);
    this.view.updateState(EditorState.create({ doc, plugins: [...plugins], selection }));
    loseRanges(this.view);
    // The host asks later whether the note still is what it handed over.
    const changes = ChangeState.getInstance();
    changes.initVQMLString(() => getVQML(doc, doc.type.schema));
    changes.loaded(doc);
    writeAhead(doc);
  }

  /** What another page makes of a note that the host has saved. */
  private readonly asRead = (doc: Node): Node => {
    const { schema } = doc.type;
    if (doc === ChangeState.getInstance().loadedDoc) return doc;
    return prepareDoc(readBlocks(cutHiddenElements(getVQML(doc, schema)).markup, schema));
  };

  /**
   * Connects the note with the others who edit it. Its document comes from the shared one; an ordinary note
   * that becomes a real-time note brings its own: `doc`, or else what the view holds.
   */
  connectRealtime({ guid, realtime }: NoteInformation, onShown: () => void, doc?: Node): void {
    const convertToRTE = realtime?.convertToRTE;
    const { state } = this.view;
    const read = doc && prepareDoc(doc);
    const { savedDoc = state.doc, olderDocs } = ChangeState.getInstance();
    const own = {
      note: read ?? state.doc,
      readSaved: () => read ?? this.asRead(savedDoc),
      readOlder: () => (read ? [] : olderDocs.map(this.asRead)),
    };
    const { provider, plugins } = realtimeLayer().connect(
      this.view,
      guid ?? '',
      realtime ?? {},
      onShown,
      convertToRTE ? own : undefined,
    );
    this.websocketProvider = provider;
    if (convertToRTE && !doc) {
      // Somebody is writing in it: the text, the caret and a word that is being composed stay as they are.
      // Where it has been tried before, the plugins of that time go first, with all that they know.
      const keys = new Set(plugins.map(({ spec }) => spec.key));
      const kept = withoutHistory(state.plugins).filter(({ spec }) => !keys.has(spec.key));
      this.view.updateState(
        state.reconfigure({ plugins: kept }).reconfigure({ plugins: [...kept, ...plugins] }),
      );
    } else {
      const loaded = doc ?? EditorState.create({ schema: state.schema }).doc;
      this.resetEditorState({ doc: loaded, plugins: [...withoutHistory(notePlugins()), ...plugins] });
    }
    if (convertToRTE) onShown();
  }

  /** Ends the connection of a real-time note. */
  clearRte(): void {
    this.websocketProvider?.destroy();
    this.websocketProvider = undefined;
  }

  setActive(active: boolean): void {
    this.view.setProps({ active });
  }

  addDevTools(): void {
    if (localStore.getItem('kordo_dev_tools') !== 'true') return;
    import('../entry/developerTools').then(({ installDeveloperTools }) => installDeveloperTools(this));
  }

  execCommand(fullName: string, value?: unknown, options?: unknown): unknown {
    const name = normalizeCommandName(fullName);
    if (this.router.fromHost(name, value)) return true;
    const exec = this.commands.execs.get(name);
    if (!exec) return false;
    this.note.loadWaiting();
    // The title has no formats, and the note's caret waits at its end meanwhile: nobody means the line there.
    if (formats.has(name) && this.view.state.selection.empty && focusedTitleField()) return false;
    const isPutIn = putsIn(name, value);
    // A paste can be meant for a field.
    if (isPutIn && !(name === 'paste' && fieldInUse())) {
      giveSelectionBack();
      // Copied cells go over selected ones.
      if (name !== 'paste') leaveLentCells(this.view);
    }
    const { view } = this;
    const fillsView = name === 'content' && !this.note.isShown;
    if (fillsView) this.prepareForContent();
    const input = exec.usesOptions ? { value, options } : value;
    const carryOut = () => exec(name, input, view.state, view.dispatch, view, this) || false;
    const isAskedFor = isPutIn && (name === 'paste' || name === 'resources');
    const run = () => (isAskedFor ? pasteWhereAsked(view, carryOut, name === 'resources') : carryOut());
    const isHandedOver = handsOver.has(name) || (handsIntoText.has(name) && !showsVersion(view.state));
    // What comes late for a note that has been closed is in none: the host must not take it for stored.
    const isGone = !fillsView && ['closed', 'unreadable'].includes(noteLives.current.state);
    if (isGone || (this.note.isShown && !canWrite() && !isHandedOver))
      return !asksToWrite.has(name) && this.runReadOnly(run);
    const result = run();
    if (fillsView && result) this.note.shown();
    // The app's tools have lain over a phone's page: who takes back what came by them means no words of the title.
    const isByTool = isPutIn || asksAssistant.has(name);
    if (result && isByTool && name !== 'paste' && platform.getIsMobile()) focusedTitleField()?.blur();
    return result;
  }

  /** In a note that can only be read a command may select, show and answer; who would change it, fails. */
  private runReadOnly(run: () => unknown): unknown {
    const outer = this.isReadOnlyCall;
    this.isReadOnlyCall = true;
    this.hasRefused = false;
    try {
      const result = run();
      return !this.hasRefused && result;
    } finally {
      this.isReadOnlyCall = outer;
    }
  }

  refuses = (tr: Transaction): boolean => {
    const isChange = tr.docChanged && !isNoChange(tr) && !showsShared(tr);
    const isRefused = this.isReadOnlyCall && !canWrite() && isChange;
    this.hasRefused ||= isRefused;
    return isRefused;
  };

  /** `content` may bring a note where no setup did. One that is still connecting keeps its binding. */
  private prepareForContent(): void {
    if (this.websocketProvider) return;
    if (noteLives.current.isOver) noteLives.begin();
    dispatchToStore(actions.updateRealtime(null));
    this.resetEditorState({ doc: this.view.state.doc, plugins: notePlugins() });
  }

  queryCommandValue(fullName: string, argument?: unknown): unknown {
    const name = normalizeCommandName(fullName);
    this.note.loadWaiting();
    // The host saves with this query: an empty view must never pass for the note.
    if (name === 'content' && !this.note.isShown) throw new Error('no note is open');
    if (readsNote.has(name)) noteLives.current.edits.write();
    const { view } = this;
    const state = readsNote.has(name) ? savedState(view.state) : view.state;
    return this.commands.queryValue.get(name)?.(name, argument, state, view.dispatch, view) ?? false;
  }

  queryCommandState(fullName: string, argument?: unknown): boolean {
    const name = normalizeCommandName(fullName);
    const value = this.queryCommandValue(name, argument);
    return Object.hasOwn(activeValues, name) ? value === activeValues[name] : Boolean(value);
  }

  queryCommandEnabled(fullName: string, argument?: unknown): boolean {
    const name = normalizeCommandName(fullName);
    const { view } = this;
    return Boolean(this.commands.queryEnabled.get(name)?.(name, argument, view.state, view.dispatch, view));
  }
}
