import { closeBrackets } from '@codemirror/autocomplete';
import { history, redoDepth, selectAll, undoDepth } from '@codemirror/commands';
import {
  bracketMatching,
  defaultHighlightStyle,
  indentOnInput,
  indentUnit,
  syntaxHighlighting,
} from '@codemirror/language';
import { Annotation, Compartment, EditorState, type Extension, Transaction } from '@codemirror/state';
import {
  EditorView as CodeView,
  type DOMEventHandlers,
  drawSelection,
  dropCursor,
  highlightSpecialChars,
  lineNumbers,
  type ViewUpdate,
} from '@codemirror/view';
import { closeHistory } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type Transaction as NoteTransaction, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { getLogger } from '../../../base/log/logging';
import type { CodeBlockMeta } from '../../../base/schema/codeBlockMeta';
import { editorStore } from '../../../base/store/editorStore';
import { storeSelectors } from '../../../base/store/storeSelectors';
import { codeText } from '../../../base/utils/codeBlocks';
import type { LanguageLoaders } from '../languages/languageLoaders';
import { markTheme } from '../themes/codeThemes';
import type { ComponentTheme } from '../themes/componentThemes';
import { codeKeys } from './codeKeys';
import { highlightLayers } from './highlightLayers';
import {
  codeAfter,
  codeStep,
  type HistoryDirection,
  historyCommands,
  noteStep,
  staysInCode,
} from './historySteps';
import { textDiff } from './textDiff';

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
  /** False when the node is of another type. `isRemote`: others made the change, it isn't ours to undo. */
  update(node: Node, isRemote?: boolean): boolean;
  readOnly(flag: boolean): void;
  setContent(text: string): void;
  selectAll(): void;
  step(direction: HistoryDirection): void;
  destroy(): void;
}

/** The note's selection must not follow this change of the code's. */
export const blurMark = Annotation.define<boolean>();

/** Counts down, for input methods count up. */
let historyPart = -1;

const wrapping = (on: boolean): Extension => (on ? CodeView.lineWrapping : []);
const numbering = (on: boolean): Extension => (on ? lineNumbers() : []);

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
    /** The note is being changed by us in another way, and both texts will be the same again. */
    let isInStep = false;
    /** The last edit was an undo that the note took for writing: its history can't lead on from here. */
    let isAstray = false;
    /** What changes now is in the note's history, and needn't be in ours. */
    let isInNoteHistory = false;
    /** The note is taking over what was written here. */
    let isWriting = false;
    /** The note is showing a change of its own: it can't take another meanwhile. */
    let isFollowing = false;
    let isDark = storeSelectors.isDarkmodeEnabled();

    const meta = (): Partial<CodeBlockMeta> => node.attrs.meta ?? {};
    const editability = (readOnly: boolean): Extension => [
      CodeView.editable.of(!readOnly),
      // Code that can't be changed can still be selected and copied by keyboard.
      readOnly ? CodeView.contentAttributes.of({ tabindex: '0' }) : [],
    ];
    const wraps = () => !!meta().lineWrap || !!node.attrs.printMode;

    /** The note hears of every change at once: its text, its selection, and what the view adds. */
    function toNote(update: ViewUpdate): void {
      const pos = getPos();
      if (pos === undefined || isFollowing || view.isDestroyed) return;
      const { tr, schema } = view.state;
      const start = pos + 1;
      if (update.docChanged && !isInStep) {
        update.changes.iterChanges((fromA, toA, fromB, _toB, inserted) => {
          const change = textDiff(update.startState.sliceDoc(fromA, toA), inserted.toString());
          if (!change) return;
          const from = start + fromB + change.from;
          tr.replaceWith(from, from + change.to - change.from, change.text ? schema.text(change.text) : []);
        });
        // What one key undoes here, one key undoes there: for the note, each such part is one composition.
        const isUndone = update.transactions.some(
          made => made.isUserEvent('undo') || made.isUserEvent('redo'),
        );
        if (isUndone || undoDepth(update.state) !== undoDepth(update.startState)) {
          historyPart--;
          closeHistory(tr);
        }
        tr.setMeta('composition', historyPart);
        isAstray = isUndone;
      }
      const followsSelection =
        update.view.hasFocus && !update.transactions.some(transaction => transaction.annotation(blurMark));
      if (followsSelection) {
        const { from, to } = update.state.selection.main;
        const selection = TextSelection.create(tr.doc, start + from, start + to);
        if (!selection.eq(tr.selection)) tr.setSelection(selection);
        if (update.selectionSet || update.focusChanged) settings.onDispatch?.(update.view, tr);
      }
      if (!tr.docChanged && !tr.selectionSet) return;
      isWriting = tr.docChanged;
      view.dispatch(tr);
      isWriting = false;
    }

    /**
     * The block's last edit is undone. When it also is the note's last, or a part of it, both histories step back
     * together, so that undo goes on outside where it ended here; when nothing is left here, the note's goes on.
     */
    function step(direction: HistoryDirection): void {
      if (editor.state.readOnly) return;
      const pos = getPos();
      if (pos === undefined) return;
      // A shared note has one history for all that this user wrote, in code or beside it.
      const shared = pluginKeys.yUndo.getState(view.state)?.undoManager;
      if (shared) {
        goOn(() => shared[direction]());
        return;
      }
      const own = codeStep(editor, direction);
      const note = noteStep(view.state, direction);
      const isCode = !!note?.docChanged && staysInCode(note, pos);
      if (own && note?.docChanged && codeAfter(note, pos) === own.newDoc.toString()) {
        isInStep = true;
        try {
          view.dispatch(note);
          historyCommands[direction](editor);
        } finally {
          isInStep = false;
        }
      } else if (own) editor.dispatch(own);
      else if (note && !(isCode && isAstray)) goOn(() => view.dispatch(note));
    }

    /** Steps through the note's own history, which may lead out of the block. */
    function goOn(step: () => void): void {
      isInNoteHistory = true;
      try {
        step();
      } finally {
        isInNoteHistory = false;
      }
      const { $from } = view.state.selection;
      if ($from.depth === 0 || $from.before() !== getPos()) view.focus();
    }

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
          history(),
          drawSelection({ cursorBlinkRate: 1000 }),
          EditorState.allowMultipleSelections.of(true),
          syntaxHighlighting(defaultHighlightStyle, { fallback: true }),
          slots.language.of([]),
          highlightLayers,
          CodeView.domEventHandlers(settings.domEventHandlers),
          indentUnit.of('\t'),
          codeKeys(view, getPos, step),
          slots.theme.of([]),
          slots.lineWrap.of(wrapping(wraps())),
          CodeView.updateListener.of(update => {
            if (update.docChanged || update.selectionSet || update.focusChanged) toNote(update);
          }),
        ],
      }),
      parent: dom,
    });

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

    /** The note's text has changed elsewhere: by undo there, by a command, or by somebody else. */
    function followText(isForeign: boolean): void {
      // At a key press no long text is compared, unless a plugin had more to say.
      if (isWriting && node.content.size === editor.state.doc.length) return;
      const text = codeText(node);
      const change = textDiff(editor.state.sliceDoc(), text);
      if (!change) return;
      const { state } = editor;
      const own = isForeign
        ? undefined
        : [undoDepth(state) && codeStep(editor, 'undo'), redoDepth(state) && codeStep(editor, 'redo')].find(
            step => step && step.newDoc.toString() === text,
          );
      if (own) {
        editor.dispatch(own);
        return;
      }
      const { from, to, text: insert } = change;
      const { main } = state.selection;
      const changes = state.changes({ from, to, insert });
      editor.dispatch({
        changes,
        selection: main.empty ? { anchor: changes.mapPos(main.head, 1) } : undefined,
        annotations: Transaction.addToHistory.of(!isForeign),
      });
    }

    return {
      dom,
      editor,
      update(next, isRemote = false) {
        if (next.type !== node.type) return false;
        const wasFollowing = isFollowing;
        isFollowing = true;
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
        if (!isInStep) followText(isRemote || isInNoteHistory || !!pluginKeys.yUndo.get(view.state));
        isFollowing = wasFollowing;
        return true;
      },
      readOnly(flag) {
        if (flag === editor.state.readOnly) return;
        editor.dispatch({
          effects: [
            slots.readOnly.reconfigure(EditorState.readOnly.of(flag)),
            slots.editable.reconfigure(editability(flag)),
          ],
        });
      },
      setContent(text) {
        editor.dispatch({ changes: { from: 0, to: editor.state.doc.length, insert: text } });
      },
      selectAll: () => void selectAll(editor),
      step,
      destroy: stopFollowing,
    };
  };
}
