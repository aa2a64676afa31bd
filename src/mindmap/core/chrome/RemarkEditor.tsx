import { useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Icon } from '../../../common/ui/icons/Icon';
import { textIcons } from '../../../common/ui/icons/textIcons';
import { Editor, useSelectAllEditor } from '../../base/richText/Editor';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { toggleBlock, toggleMark } from '../../base/richText/richTextCommands';
import { ColorPicker } from '../../base/ui/ColorPicker';
import { element } from '../../base/ui/element';
import { i18n } from '../i18n';
import type { LayoutNode } from '../layout/LayoutNode';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { breakLine, leaveList } from './NodeTextBox';

const formats = [
  { format: 'bold', icon: textIcons.bold, title: '加粗' },
  { format: 'italic', icon: textIcons.italic, title: '斜体' },
  { format: 'strikethrough', icon: textIcons.strikethrough, title: '删除线' },
] as const;
const blocks = [
  { format: 'left', icon: textIcons.left, title: '左对齐' },
  { format: 'center', icon: textIcons.center, title: '居中对齐' },
  { format: 'right', icon: textIcons.right, title: '右对齐' },
  { format: 'bulleted-list', icon: textIcons.bulletedList, title: '无序列表' },
  { format: 'numbered-list', icon: textIcons.numberedList, title: '有序列表' },
] as const;

interface BarProps {
  showFormats: boolean;
  editor: () => RichTextEditor | undefined;
  onDone: () => void;
  onCancel: () => void;
}

function RemarkEditorToolBar({ showFormats, editor, onDone, onCancel }: BarProps) {
  const [picksColour, setPicksColour] = useState(false);
  const apply = (change: (editor: RichTextEditor, format: string) => void, format: string) => () => {
    const current = editor();
    if (current) change(current, format);
  };
  const button = (
    { format, icon, title }: (typeof formats | typeof blocks)[number],
    change: typeof toggleBlock,
  ) => (
    <button
      key={format}
      type="button"
      title={title}
      aria-label={title}
      // The caret stays in the text.
      onMouseDown={event => event.preventDefault()}
      onClick={apply(change, format)}
    >
      <Icon icon={icon} size={18} />
    </button>
  );
  return (
    <>
      <button type="button" className="mindmap__text-button" onClick={onCancel}>
        {i18n.getString('Node.remarkCancel')}
      </button>
      <span className="mindmap__remark-formats">
        {showFormats && (
          <button
            type="button"
            title="文字颜色"
            aria-label="文字颜色"
            aria-expanded={picksColour}
            onMouseDown={event => event.preventDefault()}
            onClick={() => setPicksColour(!picksColour)}
          >
            <Icon icon={textIcons.textColor} size={18} />
          </button>
        )}
        {picksColour && (
          // biome-ignore lint/a11y/noStaticElementInteractions: the press only leaves the caret in the text.
          <div className="mindmap__remark-colours" onMouseDown={event => event.preventDefault()}>
            <ColorPicker
              onSetColorHandle={colour => {
                const current = editor();
                if (current) toggleMark(current, 'color', colour);
              }}
            />
          </div>
        )}
        {showFormats && formats.map(entry => button(entry, toggleMark))}
        {showFormats && blocks.map(entry => button(entry, toggleBlock))}
      </span>
      <button type="button" className="mindmap__text-button mindmap__text-button--main" onClick={onDone}>
        {i18n.getString('Node.remarkDone')}
      </button>
    </>
  );
}

/** A page-wide layer with a card to write a node's remark in. */
export class RemarkEditorContainer {
  private readonly editor = new Editor();
  private readonly element: HTMLElement;
  private readonly bar: Root;

  constructor(
    private readonly layout: TreeLayout,
    private readonly node: LayoutNode,
  ) {
    const { onPhone, configs } = layout;
    const id = onPhone ? 'mindmap__mobileRemarkEditor' : 'mindmap__remarkEditor';
    const bar = element('div', { id: `${id}-bar` });
    this.element = element(
      'div',
      { id: 'mindmap__remarkEditor-container', role: 'dialog', 'aria-modal': 'true' },
      element('section', { id: `${id}-wrapper` }, bar, element('div', { id: `${id}-editor` })),
    );
    this.element.addEventListener('mousedown', ({ which }) => {
      if (which === 3) layout.currentState = 'popup';
    });
    this.element.addEventListener('keydown', event => {
      if (event.key === 'Escape' && !event.isComposing) this.close(false);
    });
    document.body.append(this.element);
    this.bar = createRoot(bar);
    this.bar.render(
      <RemarkEditorToolBar
        showFormats={!onPhone}
        editor={() => this.editor.baseEditor}
        onDone={() => this.close(true)}
        onCancel={() => this.close(false)}
      />,
    );
    this.editor.setup({
      root: `#${id}-editor`,
      initialValue: node.data.remark?.htmlContent || '<p></p>',
      placeholder: i18n.getString('Node.remarkPlaceholder'),
      noteMode: 'mindmap',
      platform: configs.platform,
      theme: configs.theme,
      showHoverMenu: false,
      customHotkeys: {
        backspace: leaveList,
        'shift+enter': event => event.preventDefault(),
        enter: breakLine,
      },
      onMountEditor: editor => {
        store.setState({ richTextEditor: editor });
        useSelectAllEditor(editor);
      },
    });
    layout.dispatch('nodeRemarkEditing', { nodeId: node.data.id, status: true });
    if (onPhone) setTimeout(() => layout.handler.sendRichTextStatus(), 100);
  }

  /** A remark without words is none. */
  close(isSaving: boolean): void {
    if (!this.element.isConnected) return;
    const { layout, node } = this;
    const { id, remark } = node.data;
    const value = this.editor.baseEditor?.serializing();
    this.element.remove();
    this.editor.cleanup();
    this.bar.unmount();
    store.setState({ richTextEditor: null });
    layout.template.remarkEditor = null;
    if (isSaving && value?.plain.trim())
      layout.changes.handleNodeRemarkChange(id, { ...remark, htmlContent: value.html });
    else if (isSaving && remark) layout.changes.handleNodeRemarkChange(id, undefined);
    layout.dispatch('nodeRemarkEditing', { nodeId: id, status: false });
  }
}
