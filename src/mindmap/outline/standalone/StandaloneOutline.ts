/*
 * Wraps the outline for a host page: it narrows the commands, swaps in the translated events and
 * adds paste and copy by direct call. The constructor begins a note's life and cleanup() ends it,
 * so the two belong together.
 */
import type { MindMapConfigs } from '../../base/MindMapConfigs';
import { noteLives } from '../../base/noteLives';
import { whenComposed } from '../../base/richText/typing/finishComposing';
import { outlineCommands } from '../commands/outlineCommands';
import { Outline } from '../Outline';
import { appStore, openEditor } from '../store/appStore';
import { transfromToList } from '../tree/clipboardLists';
import { pasteHtml } from './pasteHtml';
import { StandaloneEvents } from './StandaloneEvents';
import { standaloneEdition } from './standaloneEdition';

const { getState } = appStore;
const { execs, queryValue } = outlineCommands;

/** The outline for pages that bring none of the mind map's tools: they hand over a tree and little more. */
export class StandaloneOutline extends Outline {
  protected override readonly edition = standaloneEdition;
  override readonly eventManager = new StandaloneEvents();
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
        // A truthy isActive means writable, in spite of the command's name; the constructor hands
        // the same setter the opposite of readonly.
        noteLives.current.access.setByHost(Boolean(isActive));
        return true;
      },
    },
    queryValue: { mindmapmodule: queryValue.mindmapmodule },
  };

  constructor(options: Partial<MindMapConfigs> = {}) {
    // Code may run ahead of super() only as long as it doesn't touch this; the callback therefore
    // holds on to life itself.
    const life = noteLives.begin();
    life.access.setByHost(!options.readonly);
    const callback = () => {
      life.stand();
      options.callback?.();
    };
    super({ ...options, locale: options.locale ?? 'en', callback });
  }

  override cleanup(): void {
    noteLives.end();
    super.cleanup();
  }

  handlePaste(html: string): void {
    // Without a node open for writing, the paste is dropped.
    const editor = openEditor();
    if (!editor) return;
    whenComposed({ editor, life: getState().life }, () => {
      pasteHtml(editor, html);
      return true;
    });
  }

  /** The selected nodes as lists, else the selected text; on the system's clipboard too when `native`. */
  override handleCopy({ native = false } = {}): string | undefined {
    const { selectedGroup, isAllNodesSelected } = getState();
    const data = this.getData();
    if (!data.id) return;
    // When everything is selected, the root's id alone stands for the whole tree. An empty result
    // means that no nodes are selected, and the selected text is used below.
    const html = transfromToList(isAllNodesSelected ? [data.id] : selectedGroup, data);
    const text = document.getSelection()?.toString() ?? '';
    const write = (event: ClipboardEvent) => {
      event.preventDefault();
      event.clipboardData?.setData('text/html', html);
      event.clipboardData?.setData('text/plain', html);
    };
    if (native) {
      // With no nodes selected, the browser's own copy of the selected text goes ahead untouched.
      if (html) document.addEventListener('copy', write, { once: true });
      document.execCommand('copy');
      // If the command fired no copy event, the listener would still be waiting and would
      // overwrite the user's next copy.
      document.removeEventListener('copy', write);
    }
    // Selected text 'ab' gives { plain: 'ab', html: 'ab' }; selected nodes leave plain empty.
    return JSON.stringify(html ? { plain: '', html } : { plain: text, html: text });
  }
}
