import type { TreeLayout } from './TreeLayout';

/** Marks what is selected, and offers what can be done with it. */
export function showSelection(layout: TreeLayout): void {
  const { template, renderer } = layout;
  if (layout.clickedNode) template.textBox.leave(layout.singleNode);
  template.closeAllToolbarBox();
  template.removeImageToolbars();
  // A click on an image has put the window's selection on it.
  const selection = document.getSelection();
  if (layout.treeContainer.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges();
  layout.clickedNodeIcon = '';
  template.showTools();
  renderer.markSelected();
}

/** Opens the text box over the node that is being edited, or closes it. */
export function showEditing(layout: TreeLayout): void {
  const { template, editingNode } = layout;
  template.textBox.removeTextarea();
  layout.renderer.markSelected();
  if (editingNode) template.textBox.generateTextarea(editingNode);
}
