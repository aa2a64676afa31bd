import { Transforms } from 'slate';
import { parseInert } from '../../../common/dom/inertDocument';
import type { MindMapConfigs } from '../../base/MindMapConfigs';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { outlineCommands } from '../commands/outlineCommands';
import { storeText } from '../editing/openText';
import { Outline } from '../Outline';
import { changeReadonlyStatus, paste } from '../store/actions';
import { appStore } from '../store/appStore';
import { transfromToData, transfromToList } from '../tree/clipboardLists';
import { standaloneEdition } from './standaloneEdition';

const { dispatch, getState } = appStore;
const { execs, queryValue } = outlineCommands;

/** The outline for pages that bring none of the mind map's tools: they hand over a tree and little more. */
export class StandaloneOutline extends Outline {
  protected override readonly edition = standaloneEdition;
  override readonly commands = {
    execs: {
      deletenode: execs.deletenode,
      decreaseindent: execs.decreaseindent,
      increaseindent: execs.increaseindent,
      undo: execs.undo,
      redo: execs.redo,
      switchtheme: execs.switchtheme,
      switchmode: execs.switchmode,
      /** These pages say whether the outline can be written in. */
      changereadonlystatus(_name: string, isActive: unknown) {
        dispatch(changeReadonlyStatus(!isActive));
        return true;
      },
    },
    queryValue: { mindmapmodule: queryValue.mindmapmodule },
  };

  constructor(options: Partial<MindMapConfigs> & { data?: MindMapRoot } = {}) {
    super({ locale: 'en', ...options } as MindMapConfigs);
  }

  /** These pages know a clicked node by its bare id. */
  override subscribe(event: string, handler: (...args: any[]) => void): () => void {
    const wanted = event === 'nodeClicked' ? ({ id }: { id: string }) => handler(id) : handler;
    return this.eventManager.subscribe(event, wanted);
  }

  /** A text goes to the caret; lists and several paragraphs become nodes below the one being written. */
  handlePaste(html: string): void {
    const { editNodeId, editor } = getState();
    if (!editNodeId || !editor) return;
    const pasted = [...parseInert(html.replace('&nbsp;', '')).childNodes];
    const [only] = pasted;
    if (pasted.length === 1 && only.nodeName !== 'UL' && only.nodeName !== 'OL') {
      Transforms.insertText(editor, only.textContent ?? '');
      return;
    }
    const nodes = pasted.flatMap(element => transfromToData(element, editNodeId) ?? []);
    if (nodes.length === 0) return;
    storeText();
    dispatch(paste(editNodeId, nodes));
  }

  /** The selected nodes as lists, else the selected text; on the system's clipboard too when `native`. */
  override handleCopy({ native = false } = {}): string {
    const { selectedGroup, data } = getState();
    const html = transfromToList(selectedGroup, data);
    const text = document.getSelection()?.toString() ?? '';
    const write = (event: ClipboardEvent) => {
      event.preventDefault();
      event.clipboardData?.setData('text/html', html);
      event.clipboardData?.setData('text/plain', html);
    };
    if (native) {
      if (html) document.addEventListener('copy', write, { once: true });
      document.execCommand('copy');
      document.removeEventListener('copy', write);
    }
    return JSON.stringify(html ? { plain: '', html } : { plain: text, html: text });
  }
}
