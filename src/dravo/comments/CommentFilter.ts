/*
 * Turns spans that carry a thread id into the editor's markers when content comes in, and turns
 * markers back into spans when a copy goes out. For the clipboard the way out adds the note's
 * guid, and the way in compares it, so pasted words keep their thread only within the same note.
 */
import { changeTagName, flattenElement, wrap } from '../base/dom/changeNodes';
import { format } from '../base/editor/format';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { getMetadata, hasMetadata, setMetadata } from '../base/styles/metadata';
import { createMarker, threadAttribute } from './markerElement';

const noteAttribute = 'data-vq-note-guid';

/** The markers of comment threads between their stored form and that of the editor. */
export class CommentFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.CommentFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { context, config } = this.editor!;
    for (const span of content.querySelectorAll<HTMLElement>(`span[${threadAttribute}]`)) {
      const threadId = getMetadata(span, threadAttribute)!;
      // Another note's threads aren't here.
      const isOwn =
        context.format !== format.CLIPBOARD || getMetadata(span, noteAttribute) === config.note.guid;
      // Done for foreign threads too, and before the check for leftover metadata below.
      for (const name of [noteAttribute, threadAttribute]) setMetadata(span, name, null);
      if (isOwn) wrap(span, createMarker(threadId));
      // Must follow the wrapping, which needs the span in place. A span with a style or other
      // metadata stays inside the marker.
      if (!span.hasAttribute('style') && !hasMetadata(span)) flattenElement(span);
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { context, config } = this.editor!;
    for (const marker of copy.querySelectorAll<HTMLElement>(`[${threadAttribute}]`)) {
      if (context.format === format.CLIPBOARD) setMetadata(marker, noteAttribute, config.note.guid ?? null);
      marker.removeAttribute('class');
      // Other elements with the attribute keep their tag and lose only the class.
      if (marker.localName === 'vq-comment') changeTagName(marker, 'span');
    }
  }
}
