/*
 * Builds the SharedNote for an editor and hangs the features on its events. The listener that
 * comes in is spread first, then joined and drawn are replaced by versions that do their own work
 * and call the listener's too. Each drawing lays out its tables, ends a drag that has lost its
 * place and tells of changed files before the listener hears of it.
 */
import { isElementNode } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { fullsizeClosed, fullsizeOpened } from '../../comments/commenting';
import { startCommenting } from '../../comments/startCommenting';
import { addFullSizeOwner } from '../../media/images/FullSize';
import { allResources, dictFromElement } from '../../media/resources/resource';
import { mediaFromSlug, present, propsFromDict } from '../../media/resources/slugs';
import type { ShareNote } from '../../realtime/Realtime';
import { SharedNote } from '../../realtime/SharedNote';
import { layout } from '../../tables/adornments/adornments';
import { cancel as cancelDrag } from '../../tables/gestures/dragLines';
import { followTable } from '../../tables/selection/cellSelection';

addFullSizeOwner('archive', { fullsizeOpened, fullsizeClosed });

/** Answers what tells the host of the files that others have brought or taken. */
function watchResources(editor: Editor): () => void {
  let known = new Set(allResources(editor.field));
  return () => {
    const slugs = allResources(editor.field);
    // Either test alone would miss something: one file swapped for another leaves the count equal,
    // while one of three taken away brings nothing fresh but makes 2 against 3.
    const fresh = slugs.filter(slug => !known.has(slug));
    if (fresh.length || slugs.length !== known.size) editor.dispatchEvent(EventType.RESOURCES_CHANGED);
    known = new Set(slugs);
    for (const dict of fresh.map(dictFromElement))
      if (!dict.url) editor.dispatchEvent('resourceNeedsUpdate', { props: propsFromDict(present(dict)) });
  };
}

function layOutTables(nodes: ChildNode[]): void {
  // The node itself is put first because querySelectorAll finds only what lies below it.
  for (const node of nodes.filter(isElementNode))
    for (const frame of [node, ...node.querySelectorAll('vq-table')]) layout(frame);
}

/** Puts a shared note together: its binding, what the features add to that, and its comments. */
export const shareNote: ShareNote = (editor, loaded, listener) => {
  Object.assign(editor.context.realtime.hooks, {
    'vq-resource': (slug: HTMLElement) => mediaFromSlug(slug).outerHTML,
    'magic-drawing': () => '',
  });
  // Made before the note is, so that files which the first drawing brings count as fresh against
  // the field as it stands now.
  const tellResources = watchResources(editor);
  return new SharedNote(editor, loaded, {
    ...listener,
    joined() {
      listener.joined();
      if (editor.config.realtime.commenting) startCommenting(editor);
    },
    drawn(nodes) {
      layOutTables(nodes);
      // What is dragged is known by its place.
      if (followTable()) cancelDrag();
      tellResources();
      listener.drawn(nodes);
    },
  });
};
