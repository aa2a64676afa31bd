/*
 * Browser tests that mount the editor in a given mode with stored markup, work the bar over the
 * text with real clicks and hovers, and check the panels and the markup that results. Both go
 * through open, which waits for the bold button to be visible before anything is clicked.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../../../common/ui/tokens.css';
import { Editor, useSelectAllEditor } from '../Editor';

const editor = new Editor();
afterEach(() => editor.cleanup());

async function open(noteMode: string, initialValue: string) {
  editor.setup({ noteMode, initialValue, showAI: true, onMountEditor: useSelectAllEditor });
  document.getElementById('editor__container')!.style.cssText = 'position:absolute;top:200px;left:10px';
  await expect.element(find('#setBold')).toBeVisible();
}
/**
 * The assertion hides a null: an element that is missing comes back as null, and the tests use
 * that to see that a panel has closed.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;

test('in a flowchart the size is stepped within its limits, or chosen from a list', async () => {
  await open('flowchart', "<p><span style='font-size: 63px'>tea</span></p>");
  expect(find('#AI')).toBeNull();
  await userEvent.click(find('[aria-label="+"]'));
  // The step from 63 gives 64, the largest size offered, so 65 is refused.
  await expect.element(find('[aria-label="+"]')).toBeDisabled();
  await userEvent.click(find('#setFontsize'));
  await userEvent.click(find('[data-id="16"]'));
  expect(editor.baseEditor!.serializing().html).toContain('font-size: 16px');
  expect(find('[data-id="16"]')).toBeNull();
});

test('the list panel marks the list that the text is in, and closes when another button is hovered', async () => {
  await open('mindmap', '<ol><li>tea</li></ol>');
  await userEvent.click(find('#setList'));
  expect(find('[data-id][aria-pressed="true"]').dataset.id).toBe('numbered-list');
  await userEvent.hover(find('#setBold'));
  await expect.poll(() => find('[data-id]')).toBeNull();
});
