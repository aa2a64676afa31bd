import { EditorView as CodeView } from '@codemirror/view';
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CodeFragment } from '../../base/blocks/codeLines';
import { isMainPress } from '../../base/page/isMainPress';
import { languageLoaders, legacyLanguageLoaders } from '../languages/languageLoaders';
import { componentThemes } from '../themes/componentThemes';
import { blurMark } from './CodeSync';
import { CodeMarks } from './codeMarks';
import {
  type CodeEditorSettings,
  createEmbeddedCodeEditor,
  type EmbeddedCodeEditor,
} from './createEmbeddedCodeEditor';
import { onDragEnter, onDrop } from './dropIntoCode';
import { codeLines, printedCode } from './highlightedLines';
import { selectBeyond } from './selectBeyond';

export interface LoadedCodeEditor extends EmbeddedCodeEditor {
  readonly marks: CodeMarks;
  /** Forgets the caret, when the note's has gone elsewhere. */
  resetCaret(): void;
  /** Leaves some lines in view around the caret. */
  scrollToCaret(): void;
  codeLines(): CodeFragment[][];
  codeRows(): number[];
  /** The whole code as elements, for print. */
  printed(showLine: boolean): HTMLElement;
}

/** A press in the code while the note's selection is elsewhere, or reaches beyond it. */
function onPress(view: EditorView, code: CodeView, press: MouseEvent, pos: number | undefined): boolean {
  const { tr, doc, selection } = view.state;
  if (!view.editable && !code.hasFocus && !isMainPress(press)) {
    // The menu is for all that is selected around the code, which would take the focus, and end that.
    const shown = getSelection();
    return !!shown && !shown.isCollapsed && shown.containsNode(code.dom, true);
  }
  if (press.button !== 0 || pos === undefined) return false;
  if (press.shiftKey && !code.hasFocus) {
    const anchor = code.posAtCoords({ x: press.clientX, y: press.clientY }, false);
    // With Shift one selects from where the note's selection begins: the code knows only where its own caret was.
    if (view.dom.contains(document.activeElement)) {
      view.dispatch(tr.setSelection(TextSelection.between(selection.$anchor, doc.resolve(pos + 1 + anchor))));
      view.focus();
      return true;
    }
    code.dispatch({ selection: { anchor } });
  }
  // Code in which the note's selection begins takes no focus, so a click has to end that selection first.
  if (code.dom.closest('.selection-start'))
    view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from)));
  return false;
}

/** All that a code block fetches when it first comes on screen. */
export function openCodeEditor(
  settings: Omit<CodeEditorSettings, 'languageLoaders' | 'themes'>,
  node: Node,
  view: EditorView,
  getPos: () => number | undefined,
): LoadedCodeEditor {
  const loaders = { ...languageLoaders, ...legacyLanguageLoaders };
  const domEventHandlers: CodeEditorSettings['domEventHandlers'] = {
    ...settings.domEventHandlers,
    dragstart({ dataTransfer }) {
      // The web view's own markup would bring the code's colours along.
      dataTransfer?.clearData('text/html');
      return false;
    },
    dragenter: () => onDragEnter(view),
    drop: (event, code) => onDrop(view, code, event, getPos()),
    click(_event, code) {
      // The browser tells of its caret later: by then the app may be letting one write there.
      const selection = document.getSelection();
      const node = selection?.isCollapsed ? selection.anchorNode : null;
      if (node && !view.editable && code.contentDOM.contains(node))
        code.dispatch({ selection: { anchor: code.posAtDOM(node, selection?.anchorOffset) } });
      return false;
    },
    mousedown(event, code) {
      const isTaken = onPress(view, code, event, getPos());
      if (!isTaken && event.button === 0 && view.editable) selectBeyond(view, code, getPos);
      return isTaken;
    },
  };
  const create = createEmbeddedCodeEditor({
    ...settings,
    domEventHandlers,
    languageLoaders: loaders,
    themes: componentThemes,
  });
  const code = create(node, view, getPos);
  const { editor } = code;
  return {
    ...code,
    marks: new CodeMarks(editor),
    resetCaret: () => editor.dispatch({ selection: { anchor: 0 }, annotations: blurMark.of(true) }),
    scrollToCaret() {
      const [first] = editor.state.selection.ranges;
      editor.dispatch({ effects: CodeView.scrollIntoView(first, { y: 'nearest', yMargin: 100 }) });
    },
    codeLines: () => codeLines(editor.state),
    codeRows() {
      const rows: number[] = [];
      const { doc } = editor.state;
      for (let line = 1; line <= doc.lines; line++) {
        const { height } = editor.lineBlockAt(doc.line(line).from);
        rows.push(Math.max(1, Math.round(height / editor.defaultLineHeight)));
      }
      return rows;
    },
    printed: showLine => printedCode(editor.state, showLine),
  };
}
