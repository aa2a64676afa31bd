import { Component } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { createEditor, type Descendant, Transforms } from 'slate';
import { withHistory } from 'slate-history';
import { ReactEditor, withReact } from 'slate-react';
import { EditingView, type EditingViewProps } from './EditingView';
import type { EditorProps } from './EditorProps';
import type { RichTextEditor } from './RichTextEditor';
import { readDocument, readRichText } from './readRichText';
import { writeRichText } from './writeRichText';

/** Adds reading from and writing to markup. */
export function withSerializer(editor: RichTextEditor): RichTextEditor {
  editor.serializing = (value = editor) => writeRichText(value.children as RichTextEditor['children']);
  editor.deserializing = element => readRichText(element);
  return editor;
}

const createRichTextEditor = () =>
  withSerializer(withHistory(withReact(createEditor() as RichTextEditor)) as RichTextEditor);

const defaultRoot = '#editor__container';

export function normalizeProps(props: EditorProps): Omit<EditingViewProps, 'customEditor'> {
  if (typeof props.initialValue !== 'string')
    throw new Error('[NORMALIZE PROPS ERROR]: initialValue must be string');
  return {
    ...props,
    initialValue: readDocument(props.initialValue, props.customStyles) as Descendant[],
    root: props.root ?? defaultRoot,
  };
}

/** Edits one short text: as a component, or set up into an element of the page. */
export class Editor extends Component<EditorProps> {
  baseEditor?: RichTextEditor = createRichTextEditor();
  private editorRoot?: Root;
  private setupProps: EditorProps = {};

  constructor(props: EditorProps = {}) {
    super(props);
  }

  setup(props: EditorProps): void {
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
    this.editorRoot.render(<EditingView {...normalizeProps(props)} customEditor={this.baseEditor} />);
  }

  /** Reports the editor for the last time, while its text is still whole, and takes it off the page. */
  cleanup(): void {
    const { baseEditor, editorRoot, setupProps } = this;
    this.baseEditor = undefined;
    this.editorRoot = undefined;
    this.setupProps = {};
    if (baseEditor) setupProps.onUnmountEditor?.(baseEditor);
    editorRoot?.unmount();
  }

  blur(): void {
    if (this.baseEditor) ReactEditor.blur(this.baseEditor);
  }

  componentWillUnmount(): void {
    if (this.baseEditor) this.props.onUnmountEditor?.(this.baseEditor);
  }

  render() {
    this.baseEditor ??= createRichTextEditor();
    const props = { initialValue: '<p>新建节点</p>', ...this.props };
    return <EditingView {...normalizeProps(props)} customEditor={this.baseEditor} />;
  }
}

const isOpen = (editor: RichTextEditor) => {
  try {
    return Boolean(ReactEditor.toDOMNode(editor, editor));
  } catch {
    return false;
  }
};

/** Focuses the editor, once it is on the page, with its whole text selected. */
export function useSelectAllEditor(editor: RichTextEditor): void {
  setTimeout(() => {
    if (!isOpen(editor)) return;
    ReactEditor.focus(editor);
    Transforms.select(editor, []);
  });
}

/** Focuses the editor with the caret behind its text. */
export function useFocusedEditor(editor: RichTextEditor): void {
  setTimeout(() => {
    if (!isOpen(editor)) return;
    ReactEditor.focus(editor);
    Transforms.select(editor, []);
    Transforms.collapse(editor, { edge: 'end' });
  });
}
