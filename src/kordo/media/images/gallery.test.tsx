import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { followChange, type KeptRange } from '../../base/document/keptRanges';
import { fullsizeState } from '../../base/resources/fullsizeHandlers';
import { requestFullsizeOpen } from '../../base/resources/fullsizePreview';
import { editorStore } from '../../base/store/editorStore';
import { block, openNote, p } from '../../base/testing/noteView';
import { GalleryView } from './GalleryView';
import { closeImageGallery, openImageGallery } from './imageGallery';

const picture = (name: string) => block('img', { src: `data:image/svg+xml,${name}` });
const preview = () => editorStore.getState().preview;

test('the pictures of a note are shown from the one that was asked for, and the note follows', async () => {
  const view = openNote([], [picture('one'), p('text'), picture('two'), picture('three')]);
  openImageGallery(view, view.state.doc.resolve(view.state.doc.child(0).nodeSize + 6));
  expect([preview()?.items.length, preview()?.initialIndex]).toEqual([3, 1]);

  const root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() => root.render(<GalleryView />));
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(document.querySelector<HTMLImageElement>('dialog img')?.src).toContain('three');
  expect(view.state.selection.from).toBe(view.state.doc.content.size - 1);

  act(() => {
    closeImageGallery();
  });
  expect(document.querySelector('dialog')).toBeNull();
  root.unmount();
});

test('they begin with the one that was asked for, also when somebody else writes above it before the host answers', () => {
  const view = openNote([], [p('text'), picture('one'), picture('two')]);
  requestFullsizeOpen(view, view.state.doc.resolve(view.state.doc.content.size - 1));
  const tr = view.state.tr.insertText('more ', 1);
  view.dispatch(tr);
  followChange(view, tr);
  openImageGallery(view, fullsizeState(view).senderData as KeptRange);
  expect(preview()?.initialIndex).toBe(1);
  closeImageGallery();
});
