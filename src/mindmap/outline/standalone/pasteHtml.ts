import { parseInert } from '../../../common/dom/inertDocument';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { nameOf } from '../../base/tree/nameOf';
import { EMPTY_NODE_CONTENT_PLACEHOLDER } from '../constants';
import { paste } from '../store/actions';
import { appStore } from '../store/appStore';
import { isList, transfromToData } from '../tree/clipboardLists';
import { asParagraphs } from '../tree/nodeText';

/** A text goes to the caret; lists and several paragraphs become nodes below the one being written. */
export function pasteHtml(editor: RichTextEditor, html: string): void {
  const { editNodeId } = appStore.getState();
  const markup = parseInert(html.replace(EMPTY_NODE_CONTENT_PLACEHOLDER, ''));
  // The words around a line break stay apart.
  for (const br of markup.querySelectorAll('br')) if (br.nextSibling) br.replaceWith('\n');
  const pasted = [...markup.childNodes].filter(
    ({ nodeName }) => !['#comment', 'META', 'STYLE', 'SCRIPT', 'TITLE'].includes(nodeName),
  );
  if (pasted.length === 1 && !isList(pasted[0])) {
    editor.insertText(nameOf(pasted[0].textContent ?? ''));
    return;
  }
  const nodes = pasted.flatMap(element => transfromToData(element, editNodeId) ?? []);
  if (nodes.length) appStore.dispatch(paste(editNodeId, nodes));
}

/** Of a browser's markup only lists are taken: it breaks one line into many elements. */
export function pasteFromBrowser(editor: RichTextEditor, data: DataTransfer): void {
  const html = data.getData('text/html');
  const hasLists = [...parseInert(html).childNodes].some(isList);
  pasteHtml(editor, hasLists ? html : asParagraphs(data.getData('text/plain').replace(/[\r\n]+$/, '')));
}
