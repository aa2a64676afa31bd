/*
 * Turns stored task pictures into placeholders with a list in the state, and turns placeholders
 * back when the note is copied or saved. On the way in, pasted pictures bring their own records,
 * which are duplicated and reported to the host as new, while for other lists the host is asked
 * for tasks that aren't known yet. On the way out, the clipboard form carries the full records and
 * the other form carries just the ids. A still drawing puts plain rows in place of the lists.
 */
import { transparentImage } from '../base/dom/transparentImage';
import { format } from '../base/editor/format';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { setMetadata } from '../base/styles/metadata';
import { candidateMark } from '../base/tasks/candidateMark';
import type { TaskList, TaskRecord } from '../base/tasks/TasksState';
import { allPlaceholders, idsOf, setIds } from './placeholder';
import { sequenceFromNote } from './sequenceFromNote';
import { stillRow } from './stillRow';
import { storedPicture } from './storedPicture';
import {
  decodeData,
  decodeSequence,
  duplicateData,
  encodeData,
  mergeData,
  notifyHost,
  plainify,
} from './taskData';
import { waitWithSkeleton } from './waitWithSkeleton';

const clipboardData = 'data-tasks-clipboard';
const metadata = 'data-vq-tasks';

/** Task lists between the picture that a note stores and the place that the editor draws over. */
export class TaskFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.TaskFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const editor = this.editor!;
    if (!editor.config.tasks) return;
    const { tasks } = editor.context;
    const isPaste = editor.context.format === format.CLIPBOARD;
    const copied: TaskRecord[] = [];
    const missing: string[] = [];
    for (const element of content.querySelectorAll(`[${metadata}]`)) {
      // The counter moves on for each picture, silent or not, so no two placeholders share a ref:
      // starting at 7, two pictures get 7 and 8.
      const ref = tasks.nonce++;
      const ids = decodeSequence(element.getAttribute(metadata) ?? '');
      const list: TaskList = { ref, sequence: ids, position: null };
      // The list object is registered before a paste fills in its sequence; as the same object is
      // changed below, the state sees the new ids.
      if (!editor.isSilent) tasks.lists = { ...tasks.lists, [ref]: list };
      if (isPaste) {
        // Copied pictures hold the word "clipboard" where others have ids, so the sequence has to
        // come from the duplicated records.
        const records = duplicateData(decodeData(element.getAttribute(clipboardData)), ref);
        list.sequence = records.map(({ id }) => id);
        mergeData(tasks, records);
        copied.push(...records);
      } else if (!editor.isSilent) {
        const unknown = ids.filter(id => !tasks.data[id]);
        missing.push(...unknown);
        // Whoever stored them has them.
        for (const id of ids) tasks.absent.delete(id);
        if (unknown.length) waitWithSkeleton(tasks, list);
      }
      element.className = 'tasklist';
      element.setAttribute('data-ref', String(ref));
      setIds(element, list.sequence);
      element.setAttribute('src', transparentImage);
      // The clipboard records go after they have been decoded above; left in place, they would
      // stay in the note as an outdated copy.
      for (const name of ['style', clipboardData]) element.removeAttribute(name);
      setMetadata(element, metadata, null);
    }
    // Sent after the loop, so that the host gets one message for all lists of the content.
    if (copied.length) notifyHost(editor, 'create', copied);
    if (missing.length) notifyHost(editor, 'get', missing);
  }

  override getSelectedOutside(): { html: string; plain: string } | undefined {
    const { tasks } = this.editor!.context;
    // Without a focused task nothing is selected here, and the caller gets undefined.
    if (!tasks.selection.focus) return;
    const ids = sequenceFromNote(tasks, { selected: true }).map(({ id }) => id);
    const picture = document.createElement('img');
    picture.src = transparentImage;
    picture.setAttribute(clipboardData, encodeData(ids, tasks));
    setMetadata(picture, metadata, 'clipboard');
    return { html: `<div>${picture.outerHTML}</div>`, plain: plainify(tasks.data, ids) };
  }

  override drawIntoCopy(copy: HTMLElement): void {
    const { data } = this.editor!.context.tasks;
    // An id without data yields no row, and a placeholder without any rows disappears from the
    // copy.
    for (const placeholder of allPlaceholders(copy))
      placeholder.replaceWith(...idsOf(placeholder).flatMap(id => (data[id] ? stillRow(data[id]) : [])));
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const editor = this.editor!;
    if (!editor.config.tasks) return;
    const { tasks } = editor.context;
    for (const line of copy.querySelectorAll(`[${candidateMark}]`)) line.removeAttribute(candidateMark);
    for (const placeholder of allPlaceholders(copy)) {
      // The ids are read first, because the loop below strips the attributes of the placeholder.
      const sequence = idsOf(placeholder);
      if (sequence.length && editor.context.format === format.CLIPBOARD) {
        placeholder.removeAttribute('style');
        placeholder.setAttribute(clipboardData, encodeData(sequence, tasks));
        setMetadata(placeholder, metadata, 'clipboard');
      } else if (sequence.length) {
        placeholder.setAttribute('src', storedPicture);
        placeholder.setAttribute('style', 'width: 289px; height: 70px');
        // Ids are joined with commas, as in "a,b". An empty list skips both branches, so neither
        // ids nor records are written for it.
        setMetadata(placeholder, metadata, sequence.join());
      }
      for (const name of ['data-ref', 'data-ids', 'class']) placeholder.removeAttribute(name);
    }
  }
}
