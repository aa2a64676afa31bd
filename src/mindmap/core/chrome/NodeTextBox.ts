import { ReactEditor } from 'slate-react';
import type { Untie } from '../../../common/note/NoteLife';
import { Editor, rehearseEditing, useFocusedEditor, useSelectAllEditor } from '../../base/richText/Editor';
import { menuLabel } from '../../base/richText/menus/menuLabel';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { allLetters, wholeText } from '../../base/richText/textOffsets';
import { hearWriting, tellWriting } from '../../base/richText/typing/tellWriting';
import {
  chooseMarks,
  placeInHeir,
  placeOf,
  selectedIn,
  type WritingPlace,
} from '../../base/richText/writingPlace';
import { textRecord } from '../../base/tree/nodeRecords';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { locate } from '../../base/tree/walkTree';
import { element } from '../../base/ui/element';
import type { LayoutNode } from '../layout/LayoutNode';
import { getImageBoundingRect } from '../layout/measureNode';
import { RECT_STYLE } from '../layoutConstants';
import { textStart } from '../render/updateNodeContent';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { levelStyle } from '../themes/TreeTheme';
import { screenRect } from '../viewport';
import { leavePasteToHost, takeOverInput, textKeys } from './textRules';
import { WrittenText } from './WrittenText';

const widest = 405;
/** Stays free at the window's edges. */
const edge = 8;

/** Edits a node's text in its place. */
export class NodeTextBox {
  private editor?: Editor;
  private node?: LayoutNode;
  private text?: WrittenText;
  private untie?: Untie;
  /** Where somebody was writing when something else closed the text. */
  private interrupted?: { id: string; place?: WritingPlace; isRemark?: boolean };
  /** Steps that one makes by keys in a text select what they bring back, and one turns to nothing by that. */
  private isStepping = false;

  readonly host = element('div', { id: 'node__textarea' });
  /** A box that grows must stay in the window. */
  private readonly growth = new ResizeObserver(() => this.place());

  constructor(private readonly layout: TreeLayout) {
    // A press beside the letters would take the focus from a box that stays open.
    this.host.addEventListener('mousedown', event => event.target === this.host && event.preventDefault());
    globalThis.requestIdleCallback?.(rehearseEditing);
  }

  generateTextarea(node: LayoutNode): void {
    const { layout, host } = this;
    const { theme, showAI } = layout.configs;
    const { platform } = layout;
    this.node = node;
    this.editor = new Editor();
    if (!host.isConnected) document.body.append(host);
    this.place();
    this.growth.observe(host);
    this.editor.setup({
      root: `#${host.id}`,
      initialValue: node.data.html || textRecord(node.data.name ?? '').html,
      placeholder: '',
      noteMode: 'mindmap',
      currentListType: 0,
      platform,
      showAI,
      theme: theme === 'dark' ? 'dark' : 'light',
      showHoverMenu: !layout.onPhone,
      customHotkeys: layout.onPhone ? textKeys : { ...textKeys, enter: event => this.finish(event) },
      onPaste: leavePasteToHost,
      onMenuClick: (kind, value) => this.onMenu(kind, value),
      onMountEditor: editor => {
        this.openText(editor, node.data);
        const { id, place, isRemark } = this.interrupted ?? {};
        const isSame = id === node.data.id && !isRemark;
        const selected = place && selectedIn(allLetters(editor.children), place);
        useFocusedEditor(editor, isSame ? selected : wholeText);
        if (isSame && place) chooseMarks(editor, place.marks);
      },
      onUnmountEditor: () => this.text?.end(),
    });
  }

  private openText(editor: RichTextEditor, { id, name, html }: MindMapNode): void {
    takeOverInput(editor);
    const { changes, note, eventManager, handler } = this.layout;
    this.takeOverSteps(editor);
    const before = { plain: name ?? '', html };
    const text = new WrittenText(editor, value => changes.storeText(value ?? before, id, text.step));
    this.text = text;
    this.untie = note.edits.open({ write: () => text.write(), close: () => handler.handleNodeEditEnd() });
    tellWriting(editor, eventManager);
    hearWriting(editor, () => this.layout.template.showTools());
    store.setState({ richTextEditor: editor });
  }

  /** Behind the text's own steps come those of the map. Who makes them by keys goes on in the text. */
  private takeOverSteps(editor: RichTextEditor): void {
    const { handler } = this.layout;
    const { undo, redo } = editor;
    const stepInMap = (step: () => void) => {
      this.isStepping = true;
      try {
        step();
      } finally {
        this.isStepping = false;
      }
      if (!this.layout.editingNode) this.goOn();
    };
    editor.undo = () => {
      if (editor.history.undos.length) return undo();
      if (handler.canUndo()) stepInMap(() => handler.handleUndo());
    };
    editor.redo = () => {
      if (editor.history.redos.length) return redo();
      if (handler.canRedo()) stepInMap(() => handler.handleRedo());
    };
  }

  /** Enter and Escape store the text; its node stays selected, and the next letter begins its text anew. */
  finish(event: Pick<Event, 'preventDefault' | 'stopPropagation'>): void {
    event.preventDefault();
    event.stopPropagation();
    const { editingNode, handler } = this.layout;
    if (editingNode) handler.handleNodeClick(editingNode);
    this.leave();
  }

  /** Name the steps of the map that hold what the open text can take back itself. */
  get steps(): readonly object[] {
    return this.text?.steps ?? [];
  }

  /** Another step comes while the text stays open. */
  leaveSteps(): void {
    this.text?.leaveSteps();
  }

  /** The person has left the text, unless what they turn to is its own node. */
  leave(next?: LayoutNode | null): void {
    if (!this.isStepping && next?.data.id !== this.interrupted?.id) this.interrupted = undefined;
  }

  /**
   * Whatever else closes a text (a command, a zoom, a snapshot, a remark), who is writing goes on writing: their
   * next key finds it open, and the caret where it was. Answers whether there is such a text.
   */
  goOn(): boolean {
    const { interrupted, layout } = this;
    const node = layout.getNode(interrupted?.id);
    if (node && interrupted?.isRemark) {
      this.interrupted = undefined;
      layout.template.openRemarkEditor(node, interrupted.place);
    } else if (node) layout.handler.handleNodeEditStart(node);
    return Boolean(node);
  }

  /** An undo or redo changes the text that one was writing. */
  followStep(): void {
    if (this.interrupted?.place) this.interrupted.place.isStep = true;
  }

  /** The same where the node may be gone, and another has its text or stood above it. */
  goOnIn(id: string): void {
    const heir = this.layout.getNode(id)?.data;
    const { interrupted } = this;
    if (heir && interrupted && interrupted.id !== id)
      this.interrupted = { id, place: interrupted.place && placeInHeir(heir, interrupted.place) };
    this.goOn();
  }

  /** The same holds for a remark that the host has closed: the next letter would replace the text of its node. */
  interruptRemark(id: string, place: WritingPlace | undefined): void {
    this.interrupted = { id, place, isRemark: true };
  }

  get hasInterruptedRemark(): boolean {
    return Boolean(this.interrupted?.isRemark);
  }

  handleSelectAllContent(): void {
    const editor = this.editor?.baseEditor;
    // biome-ignore lint/correctness/useHookAtTopLevel: a plain function, whatever its name says.
    if (editor) useSelectAllEditor(editor);
  }

  focus(): void {
    const editor = this.editor?.baseEditor;
    if (editor) ReactEditor.focus(editor);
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
    const { node, layout, host } = this;
    const view = node && layout.renderer.viewOf(node.data.id);
    if (!view) return;
    const { scale, theme } = layout;
    const { x, y, width, height } = screenRect(view, layout);
    const border = RECT_STYLE.BORDER_WIDTH;
    const { fontSize, horizontalPadding } = levelStyle(theme, view.node.depth);
    // The box covers the text alone, and the icon before it stays in sight.
    const padding = view.node.data.icons?.length ? 4 : horizontalPadding;
    const start = textStart(view.node, theme) - padding;
    const image = getImageBoundingRect(view.node.data.relatedImage).height;
    const below = image ? image + 10 : 0;
    const { clientWidth } = document.documentElement;
    const room = (clientWidth - 2 * edge) / scale;
    Object.assign(host.style, {
      display: 'block',
      top: `${y + window.scrollY + (border + below) * scale}px`,
      minWidth: `${Math.min(Math.max(width / scale - 2 * border - start, 98), room)}px`,
      maxWidth: `${Math.min(widest, room)}px`,
      minHeight: `${height / scale - 2 * border - below}px`,
      fontSize,
      paddingLeft: `${padding}px`,
      paddingRight: `${horizontalPadding}px`,
      transform: `scale(${scale})`,
    });
    const left = Math.min(x + (border + start) * scale, clientWidth - edge - host.offsetWidth * scale);
    host.style.left = `${Math.max(edge, left) + window.scrollX}px`;
  }

  /** Stores the text, and hides the box. */
  removeTextarea(): void {
    const { editor, host, layout, text, node } = this;
    if (!editor) return;
    if (node) this.interrupted = { id: node.data.id, place: placeOf(editor.baseEditor) };
    this.editor = undefined;
    this.untie?.();
    editor.cleanup();
    this.growth.disconnect();
    host.style.display = 'none';
    this.node = undefined;
    this.text = undefined;
    store.setState({ richTextEditor: null });
    if (!text) return;
    // The host may have saved the text meanwhile, but with a picture of the tree that lacks it.
    layout.update({ isContentChange: text.isChanged });
    layout.handler.tellFirstSave();
  }

  /** Whether the tree has the text as it is being written: an input method can go on with its word. */
  isIn(tree: MindMapNode): boolean {
    const { node, text, layout } = this;
    text?.write();
    const [current, coming] = [layout.data, tree].map(root => text && locate(root, node?.data.id)?.record);
    return Boolean(coming) && coming?.html === current?.html && coming?.name === current?.name;
  }

  /** Another tree comes, and the text isn't this one's any more. Who was writing goes on in it. */
  interrupt(): void {
    this.text = undefined;
    this.layout.handler.handleNodeEditEnd();
  }

  /** Ends the writing, and stores nothing. */
  discard(): void {
    this.interrupt();
    this.leave();
  }
}
