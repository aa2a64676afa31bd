import { closeBrackets } from '@codemirror/autocomplete';
import {
  bracketMatching,
  defaultHighlightStyle,
  indentOnInput,
  indentUnit,
  syntaxHighlighting,
} from '@codemirror/language';
import { Compartment, EditorState, type Extension } from '@codemirror/state';
import {
  type BlockInfo,
  EditorView as CodeView,
  type DOMEventHandlers,
  drawSelection,
  dropCursor,
  highlightSpecialChars,
  lineNumbers,
} from '@codemirror/view';
import type { Node } from 'prosemirror-model';
import type { Transaction as NoteTransaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { getLogger } from '../../../common/log/loggers';
import type { CodeBlockMeta } from '../../base/blocks/codeBlockMeta';
import { codeText, indentOf } from '../../base/blocks/codeBlocks';
import type { HistoryDirection } from '../../base/commands/stepNote';
import { eventBus } from '../../base/config/eventBus';
import { platform } from '../../base/config/platform';
import { missingZoom, noteZoom } from '../../base/geometry/domGeometry';
import { scrollingWindow, showInPage } from '../../base/geometry/scrollingWindow';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import type { LanguageLoaders } from '../languages/languageLoaders';
import { markTheme } from '../themes/codeThemes';
import type { ComponentTheme } from '../themes/componentThemes';
import { CodeSync } from './CodeSync';
import { codeKeys } from './codeKeys';
import { endWord, enterAtOnce, passOnWords, update } from './composedWord';
import { highlightLayers } from './highlightLayers';

interface Internals {
  inputState: {
    endAndroidSelection(): void;
    flushIOSKey(): void;
    pendingIOSKey?: object;
    /** What the pointer selects while it is held. */
    mouseSelection: { destroy(): void } | null;
  };
  observer: { delayedFlush: number; forceFlush(): void; readSelectionRange(): void };
}

/** On older Android the framework waits for a frame before it reads a word that has just been composed. */
function takeInTypedText(view: CodeView): void {
  const { observer } = view as unknown as Internals;
  if (observer.delayedFlush >= 0) observer.forceFlush();
}

/**
 * On iOS the framework waits to see what the web view makes of Enter, Backspace and Delete, and takes whatever it finds
 * then for the key's doing. What came before such a key (a composed word, a tap), and the key before the next letter,
 * would be lost.
 */
function settleBeforeKey(view: CodeView, event: KeyboardEvent): void {
  if (!browserChecks.isWebKit || isInputMethodKey(event)) return;
  const { inputState, observer } = view as unknown as Internals;
  observer.forceFlush();
  inputState.flushIOSKey();
}

/** On a busy phone a word comes before the news of where a tap has put the caret. */
function takeInMovedCaret(view: CodeView): void {
  if (!browserChecks.isWebKit && !view.compositionStarted)
    (view as unknown as Internals).observer.forceFlush();
}

/**
 * On Android the framework leaves the page's selection alone for a second after one end of it has moved, lest it
 * stop the finger there. Whoever writes has let go: the caret has to follow the text, or the next letter replaces it.
 */
function endSelecting(view: CodeView): false {
  (view as unknown as Internals).inputState.endAndroidSelection();
  return false;
}

/** Some keyboards write without any key. */
const endSelectingBeforeText: Extension = [
  CodeView.domEventHandlers({ keydown: (_, view) => endSelecting(view) }),
  CodeView.inputHandler.of(endSelecting),
];

/**
 * Who goes elsewhere by a key while the pointer is still held has done with selecting. The pointer's next move would
 * take the focus back while the code is drawn, where the note can't draw what that changes in it.
 */
const endDragWithFocus = CodeView.domEventHandlers({
  blur(_, view) {
    // The window may have lost it, and not the code.
    if (document.activeElement !== view.contentDOM)
      (view as unknown as Internals).inputState.mouseSelection?.destroy();
  },
});

/**
 * Older browsers measure the code in a zoomed note as if it weren't zoomed, but tell where the pointer is in the window.
 * Only for the pointer is the framework content with a place nearby.
 */
function findPointerInZoom(code: CodeView, view: EditorView): void {
  for (const name of ['posAtCoords', 'posAndSideAtCoords'] as const) {
    const find = code[name] as (coords: { x: number; y: number }, isExact?: boolean) => unknown;
    const findInZoom: typeof find = ({ x, y }, isExact = true) => {
      const zoom = isExact ? 1 : missingZoom(view, noteZoom());
      return find.call(code, { x: x / zoom, y: y / zoom }, isExact);
    };
    Object.assign(code, { [name]: findInZoom });
  }
}

function isCaretOnScreen(code: CodeView): boolean {
  const caret = code.coordsAtPos(code.state.selection.main.head);
  return !!caret && caret.bottom > 0 && caret.top < window.innerHeight;
}

const log = getLogger('codeblock');

export interface CodeEditorSettings {
  readOnly: boolean;
  languageLoaders: LanguageLoaders;
  themes: readonly ComponentTheme[];
  /** Where the editor goes, behind the toolbar. */
  dom: HTMLElement;
  toolbar?: HTMLElement;
  domEventHandlers: DOMEventHandlers<unknown>;
  /** Further steps for the note's transaction that follows a change here. */
  onDispatch?: (editor: CodeView, tr: NoteTransaction) => void;
  /** The mode of the code's language is there. */
  onLanguage?: () => void;
}

/** The code editor of one block, which keeps its text and the note's the same. */
export interface EmbeddedCodeEditor {
  readonly dom: HTMLElement;
  readonly editor: CodeView;
  /** False when the node is of another type. */
  update(node: Node): boolean;
  readOnly(flag: boolean): void;
  setContent(text: string): void;
  selectAll(): void;
  focus(): void;
  /** What the page shows is in the note at once. */
  takeInTypedText(): void;
  destroy(): void;
}

const showFramedCaret = CodeView.scrollHandler.of((code, { head }) => {
  code.requestMeasure({
    key: showInPage,
    read: () => code.coordsAtPos(head),
    write: caret => caret && showInPage(caret),
  });
  return false;
});

const wrapping = (on: boolean): Extension => (on ? CodeView.lineWrapping : []);

/** A press on a line's number would take the focus out of the code, and what one writes next would come nowhere. */
function writeBesideNumber(code: CodeView, { from }: BlockInfo, event: Event): boolean {
  if ((event as MouseEvent).button) return false;
  code.focus();
  code.dispatch({ selection: { anchor: from } });
  return true;
}

const numbering = (on: boolean): Extension =>
  on ? lineNumbers({ domEventHandlers: { mousedown: writeBesideNumber } }) : [];

/**
 * Undo from a menu or a keyboard of the web view. While the writer is in a field elsewhere it also comes here, when
 * the code was changed last: that isn't meant.
 */
const nativeHistory = (step: (direction: HistoryDirection) => void): Extension =>
  CodeView.domEventHandlers({
    beforeinput(event, { hasFocus }) {
      const { inputType } = event as InputEvent;
      if (inputType !== 'historyUndo' && inputType !== 'historyRedo') return false;
      event.preventDefault();
      if (hasFocus) step(inputType === 'historyUndo' ? 'undo' : 'redo');
      return true;
    },
  });

/**
 * On iOS the code editor acts on Enter, Backspace and Delete only once the web view has. At the code's edges that would
 * take from the text around it, which the keys' own commands know how to treat; and a new line in the place of a
 * selected line break looks like no change, so that one more would follow. The web view is kept out of both.
 */
const ownKeys = CodeView.domEventHandlers({
  beforeinput(event, view) {
    if (!browserChecks.isWebKit) return;
    const { inputType } = event as InputEvent;
    const [, direction] = /^delete.*(Backward|Forward)$/.exec(inputType) ?? [];
    const { empty, head } = view.state.selection.main;
    const edge = direction === 'Backward' ? 0 : view.state.doc.length;
    const isAtEdge = direction && empty && head === edge;
    // What is dictated comes without a key.
    const { pendingIOSKey } = (view as unknown as Internals).inputState;
    const replaces = pendingIOSKey && !empty && /^insert(?:LineBreak|Paragraph)$/.test(inputType);
    if (isAtEdge || replaces) event.preventDefault();
  },
});

/** Formatting moves blanks: the writer goes on behind the same letter as before. */
function behindSameLetter(before: string, text: string): number {
  let letters = before.replace(/\s/g, '').length;
  let place = 0;
  while (letters > 0 && place < text.length) if (/\S/.test(text[place++])) letters--;
  return place;
}

export function createEmbeddedCodeEditor(settings: CodeEditorSettings) {
  return (block: Node, view: EditorView, getPos: () => number | undefined): EmbeddedCodeEditor => {
    const { dom, toolbar, themes, languageLoaders } = settings;
    const slots = {
      readOnly: new Compartment(),
      editable: new Compartment(),
      lineNumbers: new Compartment(),
      language: new Compartment(),
      theme: new Compartment(),
      lineWrap: new Compartment(),
    };
    let node = block;
    const sync = new CodeSync(view, getPos, settings.onDispatch);
    const step = (direction: HistoryDirection): void =>
      eventBus.trigger(direction === 'undo' ? 'codeblockUndo' : 'codeblockRedo', getPos());
    let isDark = storeSelectors.isDarkmodeEnabled();

    const meta = (): Partial<CodeBlockMeta> => node.attrs.meta ?? {};
    const editability = (readOnly: boolean): Extension => [
      CodeView.editable.of(!readOnly),
      // Code that can't be changed can still be selected and copied by keyboard.
      CodeView.contentAttributes.of({
        'aria-label': kordoL10n.t('codeblock'),
        ...(readOnly && { tabindex: '0' }),
      }),
    ];
    const wraps = () => !!meta().lineWrap || !!node.attrs.printMode;

    dom.setAttribute('preventhidekeyboard', 'false');
    dom.classList.add('codeblock-root');
    if (toolbar) dom.prepend(toolbar);

    const editor = new CodeView({
      state: EditorState.create({
        doc: codeText(node),
        extensions: [
          slots.readOnly.of(EditorState.readOnly.of(settings.readOnly)),
          slots.editable.of(editability(settings.readOnly)),
          slots.lineNumbers.of(numbering(!!meta().showLine)),
          // Offsets here are places in the note: no character may be taken for another.
          EditorState.lineSeparator.of('\n'),
          CodeView.clipboardInputFilter.of(text => text.replace(/\r\n?/g, '\n')),
          highlightSpecialChars(),
          dropCursor(),
          indentOnInput(),
          bracketMatching(),
          closeBrackets(),
          endSelectingBeforeText,
          endDragWithFocus,
          ownKeys,
          nativeHistory(step),
          scrollingWindow() === window ? [] : showFramedCaret,
          drawSelection({ cursorBlinkRate: 1000 }),
          EditorState.allowMultipleSelections.of(true),
          syntaxHighlighting(defaultHighlightStyle, { fallback: true }),
          slots.language.of([]),
          highlightLayers,
          CodeView.domEventHandlers(settings.domEventHandlers),
          indentUnit.compute(['doc'], ({ doc }) => indentOf(doc.sliceString(0, 10_000))),
          codeKeys(view, getPos, step),
          slots.theme.of([]),
          slots.lineWrap.of(wrapping(wraps())),
          CodeView.updateListener.of(update => {
            if (update.docChanged || update.selectionSet || update.focusChanged) sync.toNote(update);
          }),
        ],
      }),
      parent: dom,
      dispatchTransactions: update,
    });
    passOnWords(editor);
    findPointerInZoom(editor, view);
    const beforeKey = (event: KeyboardEvent) => {
      settleBeforeKey(editor, event);
      takeInMovedCaret(editor);
      enterAtOnce(editor, event);
    };
    dom.addEventListener('keydown', beforeKey, true);

    async function applyLanguage(): Promise<void> {
      const { lang = '' } = meta();
      if (!Object.hasOwn(languageLoaders, lang)) return;
      try {
        const language = await languageLoaders[lang]();
        // Another one may have been chosen meanwhile.
        if (!language || meta().lang !== lang) return;
        editor.dispatch({ effects: slots.language.reconfigure(language) });
        settings.onLanguage?.();
      } catch (error) {
        log.warn('language mode not loaded', lang, error);
      }
    }

    function applyTheme(): void {
      const name = markTheme(dom, meta().theme, isDark);
      const theme = themes.find(candidate => candidate.name.toLowerCase() === name.toLowerCase());
      if (theme) editor.dispatch({ effects: slots.theme.reconfigure(theme.extension) });
    }

    const stopFollowing = editorStore.subscribe(() => {
      const next = storeSelectors.isDarkmodeEnabled();
      if (next === isDark || document.body.classList.contains('snapshotShare')) return;
      isDark = next;
      applyTheme();
    });

    void applyLanguage();
    applyTheme();

    function follow(next: Node): void {
      const before = meta();
      const wrapped = wraps();
      node = next;
      const now = meta();
      if (now.lang !== before.lang) void applyLanguage();
      if (now.theme !== before.theme) applyTheme();
      const effects = [];
      if (wraps() !== wrapped) effects.push(slots.lineWrap.reconfigure(wrapping(wraps())));
      if (now.showLine !== before.showLine)
        effects.push(slots.lineNumbers.reconfigure(numbering(!!now.showLine)));
      if (effects.length) editor.dispatch({ effects });
    }

    return {
      dom,
      editor,
      update(next) {
        if (next.type !== node.type) return false;
        sync.fromNote(editor, next, () => follow(next));
        return true;
      },
      readOnly(flag) {
        if (flag === editor.state.readOnly) return;
        endWord(editor);
        const goesOn = !flag && editor.hasFocus && !platform.getIsMobile() && isCaretOnScreen(editor);
        editor.dispatch({
          effects: [
            slots.readOnly.reconfigure(EditorState.readOnly.of(flag)),
            slots.editable.reconfigure(editability(flag)),
          ],
        });
        // Who has clicked into locked code writes there: the change takes the focus away. Who has scrolled on, reads.
        if (goesOn) editor.focus();
      },
      setContent(text) {
        const { doc, selection } = editor.state;
        const anchor = behindSameLetter(doc.sliceString(0, selection.main.head), text);
        editor.dispatch({ changes: { from: 0, to: doc.length, insert: text }, selection: { anchor } });
      },
      selectAll: () => editor.dispatch({ selection: { anchor: 0, head: editor.state.doc.length } }),
      focus() {
        // A cell that is drawn anew loses the page's selection. The framework believes it still there, and leaves it at
        // the code's start, where the browser puts it.
        (editor as unknown as Internals).observer.readSelectionRange();
        editor.focus();
      },
      takeInTypedText: () => takeInTypedText(editor),
      destroy: stopFollowing,
    };
  };
}
