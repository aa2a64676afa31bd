/** What the viewer calls a picture of the note. */
export function imageTitle({ dataset }: HTMLElement): string {
  const extension = /\/(jpeg|jpg|png|tiff|bmp|gif)$/.exec(dataset.type ?? '')?.[1];
  return dataset.title || dataset.filename || (extension ? `Untitled.${extension}` : 'Untitled');
}
