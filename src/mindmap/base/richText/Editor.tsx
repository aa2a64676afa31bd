import { Component } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { createEditor, type Descendant, Point, Range, Editor as Slates } from 'slate';
import { HistoryEditor, withHistory } from 'slate-history';
import { ReactEditor, withReact } from 'slate-react';
import { leaveWord } from '../../../common/dom/inputMethod';
import { isMobile } from '../platform';
import type { CustomStyles } from './blocks';
import { blocksAsShown } from './blocksAsShown';
import { withCaretFormat, withChosenFormat } from './caretFormat';
import { withClipboard } from './clipboardText';
import { EditingView, type EditingViewProps } from './EditingView';
import type { EditorProps } from './EditorProps';
import { withLists } from './lists';
import type { RichTextEditor } from './RichTextEditor';
import { readDocument, readRichText } from './readRichText';
import { pointAt, type SelectedLetters } from './textOffsets';
import { isInWord } from './typing/composedSteps';
import { writeRichText } from './writeRichText';

/** Adds reading from and writing to markup. */
export function withSerializer(editor: RichTextEditor): RichTextEditor {
  editor.serializing = value =>
    writeRichText(
      (value?.children as RichTextEditor['children'] | undefined) ??
        withChosenFormat(editor, blocksAsShown(editor)),
    );
  editor.deserializing = element => readRichText(element);
  return editor;
}

/**
 * The editor follows the page's caret, and puts the page's where its own is when it is next drawn. A key that
 * came between the two would be taken back: here nothing does.
 */
function withPromptCaret(editor: RichTextEditor): RichTextEditor {
  const { onChange } = editor;
  editor.onChange = options => {
    if (options?.operation) flushSync(() => onChange(options));
    else onChange(options);
  };
  return editor;
}

/**
 * The history takes letters for one step as long as nothing comes between them. After one that has replaced words of
 * several formats, the editor tidies up what is left of these: the next letter still belongs to that step. So does the
 * one behind a letter that begins a format, unless it begins another, a word that is composed over others, which go
 * when it is begun, and whatever a phone's keyboard makes of its word.
 */
function withWholeSteps(editor: RichTextEditor): RichTextEditor {
  const { insertText, deleteFragment } = editor;
  let replacing: { step?: object; end?: Point } = {};
  const stepSoFar = () => ({ step: editor.history.undos.at(-1), end: editor.selection?.anchor });
  editor.insertText = (text, options) => {
    const { selection, history, marks } = editor;
    const caret = selection && Range.isCollapsed(selection) && selection.anchor;
    const { step, end } = replacing;
    const goesOn = caret && !marks && end && Point.equals(caret, end) && step === history.undos.at(-1);
    if (goesOn || isInWord(editor)) HistoryEditor.withMerging(editor, () => insertText(text, options));
    else insertText(text, options);
    replacing = selection && (!caret || marks) ? stepSoFar() : {};
  };
  editor.deleteFragment = direction => {
    deleteFragment(direction);
    replacing = window.event?.type === 'compositionstart' ? stepSoFar() : {};
  };
  return editor;
}

const createRichTextEditor = () =>
  withCaretFormat(
    withPromptCaret(
      withClipboard(
        withLists(
          withSerializer(
            withWholeSteps(withHistory(withReact(createEditor() as RichTextEditor)) as RichTextEditor),
          ),
        ),
      ),
    ),
  );

/** Reports a text for the last time, while it is still whole. */
function partWith(editor: RichTextEditor, report: EditorProps['onUnmountEditor']): void {
  report?.(editor);
  const field = ReactEditor.isMounted(editor) && ReactEditor.toDOMNode(editor, editor);
  if (field && field === document.activeElement) leaveWord(field);
}

/**
 * A text as the editor keeps it. Markup may hold several texts of one format side by side, as around a line break or
 * where two bold rows were joined. Were they made one only with the first letter, that could be undone, but not redone.
 */
function openDocument(html: string, customStyles?: CustomStyles): Descendant[] {
  const editor = withLists(createEditor() as RichTextEditor);
  editor.children = readDocument(html, customStyles) as Descendant[];
  Slates.normalize(editor, { force: true });
  return editor.children;
}

const defaultRoot = '#editor__container';

function normalizeProps(props: EditorProps): Omit<EditingViewProps, 'customEditor'> {
  if (typeof props.initialValue !== 'string')
    throw new Error('[NORMALIZE PROPS ERROR]: initialValue must be string');
  return {
    ...props,
    initialValue: openDocument(props.initialValue, props.customStyles),
    root: props.root ?? defaultRoot,
  };
}

/** Edits one short text: as a component, or set up into an element of the page. */
export class Editor extends Component<EditorProps> {
  baseEditor?: RichTextEditor = createRichTextEditor();
  private editorRoot?: Root;
  private setupProps: EditorProps = {};
  /** The text as it was opened. Only that is read: a row is drawn anew with each save of what is written in it. */
  private opened?: Descendant[];

  constructor(props: EditorProps = {}) {
    super(props);
  }

  /** When this returns, the editor is on the page and holds its text: no key and no command comes too early. */
  setup(props: EditorProps): void {
    hasDrawn = true;
    this.setupProps = props;
    const selector = props.root ?? defaultRoot;
    let host = document.querySelector(selector);
    if (!host) {
      host = document.createElement('div');
      host.id = selector.replace('#', '');
      document.body.append(host);
    }
    this.editorRoot ??= createRoot(host);
    this.baseEditor ??= createRichTextEditor();
    const { editorRoot, baseEditor } = this;
    const normalized = normalizeProps(props);
    // A caller inside another component's rendering can't have it drawn at once.
    if (baseEditor.children.length === 0) {
      baseEditor.children = normalized.initialValue;
      if (isMobile(props.platform))
        baseEditor.selection = Slates.range(baseEditor, Slates.start(baseEditor, []));
    }
    flushSync(() => editorRoot.render(<EditingView {...normalized} customEditor={baseEditor} />));
    // With the selection that it was given as it mounted.
    flushSync(() => baseEditor.onChange());
  }

  /** Takes the editor off the page. */
  cleanup(): void {
    const { baseEditor, editorRoot, setupProps } = this;
    this.baseEditor = undefined;
    this.editorRoot = undefined;
    this.setupProps = {};
    if (baseEditor) partWith(baseEditor, setupProps.onUnmountEditor);
    editorRoot?.unmount();
  }

  blur(): void {
    if (this.baseEditor) ReactEditor.blur(this.baseEditor);
  }

  componentWillUnmount(): void {
    if (this.baseEditor) partWith(this.baseEditor, this.props.onUnmountEditor);
  }

  render() {
    this.baseEditor ??= createRichTextEditor();
    const { initialValue = '<p>新建节点</p>', ...props } = this.props;
    this.opened ??= openDocument(initialValue, props.customStyles);
    return <EditingView {...props} initialValue={this.opened} customEditor={this.baseEditor} />;
  }
}

let hasDrawn = false;

/**
 * Draws a text beside the page, and drops it. The browser prepares code when it first runs: done while the page is
 * idle, the first text that somebody writes opens in half the time.
 */
export function rehearseEditing(): void {
  if (hasDrawn) return;
  hasDrawn = true;
  const root = createRoot(document.createElement('div'));
  const initialValue = readDocument('<p>A <strong>text</strong></p>') as Descendant[];
  flushSync(() =>
    root.render(<EditingView customEditor={createRichTextEditor()} initialValue={initialValue} />),
  );
  root.unmount();
}

/** At once, and on the page too: the key that is being pressed must find the selection there. */
function focusAt(editor: RichTextEditor, range: Range): void {
  if (!ReactEditor.isMounted(editor)) return;
  // An operation would be drawn in a later turn, and take back what the next keys do to the caret.
  editor.selection = range;
  editor.onChange();
  ReactEditor.toDOMNode(editor, editor).focus({ preventScroll: true });
  const { startContainer, startOffset, endContainer, endOffset } = ReactEditor.toDOMRange(editor, range);
  document.getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}

/** Focuses the editor with its whole text selected. */
export function useSelectAllEditor(editor: RichTextEditor): void {
  focusAt(editor, Slates.range(editor, []));
}

/** Focuses the editor with the caret behind its text, or with a selection that it had before. */
export function useFocusedEditor(
  editor: RichTextEditor,
  { anchor, focus }: SelectedLetters = { anchor: Number.POSITIVE_INFINITY, focus: Number.POSITIVE_INFINITY },
): void {
  focusAt(editor, { anchor: pointAt(editor, anchor), focus: pointAt(editor, focus) });
}
