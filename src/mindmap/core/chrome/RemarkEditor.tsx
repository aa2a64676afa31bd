import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useSlate } from 'slate-react';
import { env } from '../../base/platform';
import { Editor, useSelectAllEditor } from '../../base/richText/Editor';
import { FormatBar } from '../../base/richText/FormatBar';
import { type MenuItemId, useMenuItems } from '../../base/richText/useMenuItems';
import { element } from '../../base/ui/element';
import { i18n } from '../i18n';
import type { LayoutNode } from '../layout/LayoutNode';
import { EVENTWHICH_RIGHTCLICK } from '../layoutConstants';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { leavePasteToHost, textKeys } from './NodeTextBox';

const formats: MenuItemId[] = [
  'setColor',
  'setBold',
  'setItalic',
  'setStrikethrough',
  'setAlignType',
  'setList',
];

function RemarkToolbar({ theme }: { theme: string }) {
  const items = useMenuItems(useSlate(), { theme });
  return (
    <FormatBar
      tooltips="top"
      items={formats.map(id => ({ id, ...items[id], placement: id === 'setColor' ? 'bottom' : 'top' }))}
    />
  );
}

interface BarProps {
  /** The row above the text; the bar itself belongs to the editor. */
  row: HTMLElement;
  theme: string;
  confirmCB: () => void;
  cancelCB: () => void;
}

/** On phones the host's own bar formats the text. */
function RemarkEditorToolBar({ row, theme, confirmCB, cancelCB }: BarProps): ReactNode {
  return createPortal(
    <>
      {!env.isMobileClient() && <RemarkToolbar theme={theme} />}
      <button type="button" className="mindmap__text-button" onClick={cancelCB}>
        {i18n.getString('Node.remarkCancel')}
      </button>
      <button type="button" className="mindmap__text-button mindmap__text-button--main" onClick={confirmCB}>
        {i18n.getString('Node.remarkDone')}
      </button>
    </>,
    row,
  );
}

/** A page-wide layer with a card to write a node's remark in. */
export class RemarkEditorContainer {
  private readonly editor = new Editor();
  private readonly element: HTMLElement;
  private readonly opened?: string;

  constructor(
    private readonly layout: TreeLayout,
    readonly node: LayoutNode,
  ) {
    const { onPhone, configs } = layout;
    const wrapperIdName = onPhone ? 'mindmap__mobileRemarkEditor' : 'mindmap__remarkEditor';
    const bar = element('div', { id: `${wrapperIdName}-bar` });
    this.element = element(
      'div',
      { id: 'mindmap__remarkEditor-container', role: 'dialog', 'aria-modal': 'true' },
      element(
        'section',
        { id: `${wrapperIdName}-wrapper` },
        bar,
        element('div', { id: `${wrapperIdName}-editor` }),
      ),
    );
    this.element.addEventListener('mousedown', ({ which }) => {
      if (which === EVENTWHICH_RIGHTCLICK && env.isWindows()) layout.currentState = 'popup';
    });
    document.body.append(this.element);
    layout.dispatch('nodeRemarkEditing', { nodeId: node.data.id, status: true });
    this.editor.setup({
      root: `#${wrapperIdName}-editor`,
      initialValue: node.data.remark?.htmlContent || '<p></p>',
      placeholder: i18n.getString('Node.remarkPlaceholder'),
      noteMode: 'mindmap',
      platform: configs.platform,
      theme: configs.theme,
      showHoverMenu: false,
      customHotkeys: textKeys,
      customEditorStyles: { minHeight: '100%' },
      onPaste: leavePasteToHost,
      children: (
        <RemarkEditorToolBar
          row={bar}
          theme={configs.theme}
          confirmCB={() => this.closeRemarkEditor(true)}
          cancelCB={() => this.closeRemarkEditor(false)}
        />
      ),
      onMountEditor: editor => {
        store.setState({ richTextEditor: editor });
        useSelectAllEditor(editor);
      },
    });
    this.opened = this.editor.baseEditor?.serializing().html;
    if (onPhone) layout.life.setTimeout(() => layout.handler.sendRichTextStatus(), 100);
  }

  /** An empty remark is none. */
  closeRemarkEditor(isSaving: boolean): void {
    if (!this.element.isConnected) return;
    const { layout, node } = this;
    const { id, remark } = node.data;
    const value = this.editor.baseEditor?.serializing();
    this.editor.cleanup();
    this.element.remove();
    store.setState({ richTextEditor: null });
    layout.template.remarkEditorModal = null;
    if (isSaving && !value?.plain) layout.changes.handleNodeRemarkDelete(id);
    else if (isSaving && value && value.html !== this.opened)
      layout.changes.handleNodeRemarkChange(id, { ...remark, htmlContent: value.html });
    layout.dispatch('nodeRemarkEditing', { nodeId: id, status: false });
  }
}
