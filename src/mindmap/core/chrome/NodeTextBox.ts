import { Editor as Slates, Transforms } from 'slate';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { Editor, useSelectAllEditor } from '../../base/richText/Editor';
import type { HotkeyHandler } from '../../base/richText/EditorProps';
import { menuLabel } from '../../base/richText/menuLabel';
import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import { isAtEmptyText, liftOutOfLists, removeMarks } from '../../base/richText/richTextCommands';
import { element } from '../../base/ui/element';
import type { LayoutNode } from '../layout/LayoutNode';
import { getImageBoundingRect } from '../layout/measureNode';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { levelStyle } from '../themes/TreeTheme';

/** At the very start of a list, Backspace first takes the line out of it. */
export const leaveList: HotkeyHandler = (_event, editor) => {
  const { selection } = editor;
  if (!selection || selection.anchor.offset > 0) return;
  const { path } = selection.anchor;
  const [parent] = Slates.parent(editor, path);
  if (
    path.length !== 3 ||
    path[1] !== 0 ||
    path[2] !== 0 ||
    (parent as { type?: string }).type !== 'list-item'
  )
    return;
  liftOutOfLists(editor);
  Transforms.setNodes(editor, { type: 'paragraph' });
};

export const breakLine: HotkeyHandler = (event, editor) => {
  event.preventDefault();
  event.stopPropagation();
  if (isAtEmptyText(editor)) removeMarks(editor);
  Transforms.splitNodes(editor, { always: true });
};

/** Edits a node's text in its place. */
export class NodeTextBox {
  private editor?: Editor;
  private node?: LayoutNode;
  private opened?: RichTextValue;

  constructor(private readonly layout: TreeLayout) {}

  open(node: LayoutNode): void {
    const { layout } = this;
    const { platform, theme, showAI } = layout.configs;
    this.node = node;
    this.editor = new Editor();
    if (!document.getElementById('node__textarea'))
      document.body.append(element('div', { id: 'node__textarea' }));
    this.place();
    this.editor.setup({
      root: '#node__textarea',
      initialValue: node.data.html || `<p>${escapeMarkup(node.data.name ?? '')}</p>`,
      placeholder: '',
      noteMode: 'mindmap',
      currentListType: 0,
      platform,
      showAI,
      theme: theme === 'dark' ? 'dark' : 'light',
      showHoverMenu: !layout.onPhone,
      customHotkeys: this.hotkeys(node),
      onPaste: event => {
        // The host pastes, with what it knows of the clipboard.
        if (platform !== 'android') event.preventDefault();
      },
      onMenuClick: (kind, value) => this.onMenu(kind, value),
      onMountEditor: editor => {
        useSelectAllEditor(editor);
        this.opened = editor.serializing();
        store.setState({ richTextEditor: editor });
      },
      onUnmountEditor: editor => {
        this.layout.changes.handleNodeValueUpdate(editor.serializing(), node.data.id);
      },
    });
  }

  private hotkeys({ data }: LayoutNode): Record<string, HotkeyHandler> {
    const { layout } = this;
    const finish: HotkeyHandler = event => {
      event.preventDefault();
      event.stopPropagation();
      // After this key press: the editor is still at work on it.
      setTimeout(() => {
        const node = layout.getNode(data.id);
        if (node) layout.handler.handleNodeClick(node);
      });
    };
    const goOn = (_event: unknown, editor: RichTextEditor) => {
      if (isAtEmptyText(editor)) removeMarks(editor);
    };
    return {
      backspace: leaveList,
      'shift+enter': event => event.preventDefault(),
      'mod+enter': breakLine,
      enter: layout.onPhone ? goOn : finish,
    };
  }

  private onMenu(kind: string, value: unknown): void {
    const { layout } = this;
    if (kind === 'ai') {
      layout.track({ category: 'mindmap_editor', action: 'ai_helper', label: 'node' });
      layout.template.writeWithAI(String(value));
      return;
    }
    const label = menuLabel(kind, value);
    if (label) layout.track({ category: 'mindmap_editor', action: 'bar', label });
  }

  /** Puts the box over its node, at the drawing's scale. */
  place(): void {
    const { node, layout } = this;
    const host = document.getElementById('node__textarea');
    const view = node && layout.renderer.viewOf(node.data.id);
    if (!host || !node || !view) return;
    const { scale, theme } = layout;
    const rect = view.text.getBoundingClientRect();
    const { fontSize, horizontalPadding } = levelStyle(theme, node.depth);
    const image = getImageBoundingRect(node.data.relatedImage).height;
    const below = image ? image + 10 : 0;
    Object.assign(host.style, {
      display: 'block',
      top: `${rect.top + window.scrollY + below * scale}px`,
      left: `${rect.left + window.scrollX}px`,
      minWidth: `${Math.max(rect.width / scale, 98)}px`,
      minHeight: `${rect.height / scale - below}px`,
      fontSize,
      paddingLeft: `${horizontalPadding}px`,
      paddingRight: `${horizontalPadding}px`,
      transform: `scale(${scale})`,
    });
  }

  /** The text as it stands, when it is no longer the stored one. */
  pending(): ({ id: string } & RichTextValue) | undefined {
    const value = this.editor?.baseEditor?.serializing();
    if (!value || !this.node || !this.opened || value.html === this.opened.html) return;
    return { id: this.node.data.id, ...value };
  }

  close(): void {
    const host = document.getElementById('node__textarea');
    if (host) host.style.display = 'none';
    const { editor } = this;
    if (!editor) return;
    this.editor = undefined;
    editor.cleanup();
    this.node = undefined;
    this.opened = undefined;
    store.setState({ richTextEditor: null });
    this.layout.handler.tellFirstSave();
  }
}
