/**
 * A file or link that is dropped where nothing takes it would open in place of the page, and the last words of the note
 * be gone.
 */
export function refuseStrayDrops(): void {
  const refuse = (event: DragEvent) => {
    const { target, dataTransfer } = event;
    const isWritable =
      target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
    if (event.defaultPrevented || (isWritable && !dataTransfer?.types.includes('Files'))) return;
    event.preventDefault();
    if (dataTransfer) dataTransfer.dropEffect = 'none';
  };
  for (const type of ['dragover', 'drop'] as const) document.addEventListener(type, refuse);
}
