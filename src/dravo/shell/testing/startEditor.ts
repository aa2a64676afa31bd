import '../../../common/ui/tokens.css';
import '../note.css';
import type { EditorPayload } from '../../base/editor/DravoEditorConfig';
import { Editor } from '../../base/editor/Editor';
import { createPlugins } from '../editor/pluginOrder';
import { mountOverlays } from './mountOverlays';

/** An editor on a field of its own, with all plugins, that shows the given note. */
export async function startEditor(vqml = '', payload: EditorPayload = {}): Promise<Editor> {
  document.querySelector('vq-note')?.remove();
  // Of some things the host hears whatever a test is about: two quick clicks are a double click.
  Object.assign(globalThis, { VQ: (globalThis as { VQ?: object }).VQ ?? { notify() {}, notifyAsync() {} } });
  const field = document.createElement('vq-note');
  field.id = 'vq-note';
  document.body.prepend(field);
  mountOverlays();
  const editor = new Editor(
    'vq-note',
    { ...payload, env: { client: 'web', ...payload.env }, rte: { vqml, ...payload.rte } },
    { plugins: createPlugins },
  );
  editor.setup();
  // The content comes on a timer, and the word that it is there on the next.
  for (let turn = 0; turn < 3; turn++) await new Promise(resolve => setTimeout(resolve));
  return editor;
}

/** What the editor gives back, without the element around all. */
export function savedContent(editor: Editor): string {
  const { value = '' } = editor.queryCommandValue('content') as { value?: string };
  return value.replace(/^.*?<vq-note[^>]*>/, '').replace(/<\/vq-note>$/, '');
}

/** Puts the caret into the note's first text that holds `text`, before or after it. */
export function placeCaret(editor: Editor, text: string, side: 'before' | 'after' = 'after'): void {
  const walker = document.createTreeWalker(editor.field, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    const at = node.data.indexOf(text);
    if (at < 0) continue;
    document.getSelection()?.collapse(node, side === 'after' ? at + text.length : at);
    return;
  }
  throw new Error(`the note has no text ${text}`);
}
