import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useSlate } from 'slate-react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import type { Untie } from '../../../common/note/NoteLife';
import { env } from '../../base/platform';
import { Editor, useFocusedEditor } from '../../base/richText/Editor';
import { FormatBar } from '../../base/richText/menus/FormatBar';
import { type MenuItemId, useMenuItems } from '../../base/richText/menus/useMenuItems';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { allLetters, wholeText } from '../../base/richText/textOffsets';
import { tellWriting } from '../../base/richText/typing/tellWriting';
import { chooseMarks, placeOf, selectedIn, type WritingPlace } from '../../base/richText/writingPlace';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';
import { element } from '../../base/ui/element';
import { i18n } from '../i18n';
import type { LayoutNode } from '../layout/LayoutNode';
import { EVENTWHICH_RIGHTCLICK } from '../layoutConstants';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { leavePasteToHost, takeOverInput, textKeys } from './textRules';
import { WrittenText } from './WrittenText';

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
  private text?: WrittenText;
  private untie?: Untie;

  constructor(
    private readonly layout: TreeLayout,
    readonly node: LayoutNode,
    place?: WritingPlace,
  ) {
    const { onPhone, configs } = layout;
    const wrapperIdName = onPhone ? 'mindmap__mobileRemarkEditor' : 'mindmap__remarkEditor';
    const bar = element('div', { id: `${wrapperIdName}-bar` });
    this.element = element(
      'div',
      {
        id: 'mindmap__remarkEditor-container',
        role: 'dialog',
        'aria-modal': 'true',
        'aria-label': i18n.getString('Node.remarkPlaceholder'),
      },
      element(
        'section',
        { id: `${wrapperIdName}-wrapper` },
        bar,
        element('div', { id: `${wrapperIdName}-editor` }),
      ),
    );
    this.element.addEventListener('mousedown', event => {
      if (event.which === EVENTWHICH_RIGHTCLICK && env.isWindows()) layout.currentState = 'popup';
      // A press beside the text, as a double click's second on what opened the card, leaves the caret there.
      if (event.target === this.element || event.target === bar) event.preventDefault();
    });
    this.element.addEventListener('keydown', event => {
      // As in a node's text: no single key throws away what has been written.
      if (event.key === 'Escape' && !isInputMethodKey(event)) this.closeRemarkEditor(true);
      // The text is the last here: the next letters would be lost, and Enter press a button behind the card.
      if (event.key === 'Tab' && !event.shiftKey && !(event.target as Element).closest('button'))
        event.preventDefault();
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
        this.openText(editor);
        useFocusedEditor(editor, place ? selectedIn(allLetters(editor.children), place) : wholeText);
        if (place) chooseMarks(editor, place.marks);
      },
    });
    if (onPhone) layout.life.setTimeout(() => layout.handler.sendRichTextStatus(), 100);
  }

  get place(): WritingPlace | undefined {
    return placeOf(this.editor.baseEditor);
  }

  private openText(editor: RichTextEditor): void {
    takeOverInput(editor);
    const { changes, note, eventManager } = this.layout;
    const { id, remark: before } = this.node.data;
    // An empty remark is none.
    const text = new WrittenText(editor, value => {
      const remark = value?.plain ? { ...before, htmlContent: value.html } : undefined;
      changes.storeRemark(id, value ? remark : before, text.step);
    });
    this.text = text;
    this.untie = note.edits.open({ write: () => text.write(), close: () => this.interrupt() });
    tellWriting(editor, eventManager);
    store.setState({ richTextEditor: editor });
  }

  private interrupt(): void {
    const { place, layout, node } = this;
    this.closeRemarkEditor(true);
    layout.template.textBox.interruptRemark(node.data.id, place);
  }

  /** Whether the tree has the remark as it is being written: an input method can go on with its word. */
  isIn(tree: MindMapNode): boolean {
    this.text?.write();
    const [current, coming] = [this.layout.data, tree].map(root => locate(root, this.node.data.id)?.record);
    return Boolean(coming) && coming?.remark?.htmlContent === current?.remark?.htmlContent;
  }

  /** What a save has taken of a remark that is then cancelled goes again. */
  closeRemarkEditor(isSaving: boolean): void {
    if (!this.element.isConnected) return;
    const { layout, text } = this;
    const { id } = this.node.data;
    this.untie?.();
    // The host still has it, and would keep it.
    const isTakenBack = !isSaving && text?.isChanged;
    if (isSaving) text?.end();
    else text?.takeBack();
    this.editor.cleanup();
    this.element.remove();
    store.setState({ richTextEditor: null });
    layout.template.remarkEditorModal = null;
    layout.handler.showRemark(id, isTakenBack);
    layout.dispatch('nodeRemarkEditing', { nodeId: id, status: false });
  }
}
