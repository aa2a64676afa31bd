/*
 * Checks that a table keeps its stored form: content is loaded into an editor and saved, the
 * result is loaded and saved again, and both saved strings have to be equal.
 */
import { afterEach, expect, test } from 'vitest';
import type { Editor } from '../base/editor/Editor';
import { savedContent, startEditor } from '../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const open = async (content: string, payload?: Record<string, any>) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, payload);
};

const kordoCell = (text: string) =>
  `<td style="--vq-typeInfo:{&quot;type&quot;:&quot;text&quot;,&quot;data&quot;:{}};border-right:1px solid #d9d9d9;border-bottom:1px solid #d9d9d9;padding:10px;"><div>${text}</div></td>`;

test('a table', async () => {
  const stored = `<table style="--vq-fitwindow:false;border-left:1px solid #d9d9d9;border-collapse:collapse;"><colgroup><col style="width: 130px;" /><col style="width: 70px;" /></colgroup><tbody><tr>${kordoCell('a')}${kordoCell('b')}</tr></tbody></table>`;
  // The first save is the reference, not the literal above. The editor may rewrite the markup once
  // on loading, but a second round must change nothing.
  await open(`<div>x</div>${stored}<div>y</div>`);
  const once = savedContent(editor);
  editor.execCommand('content', `<vq-note>${once}</vq-note>`);
  expect(savedContent(editor)).toBe(once);
  expect(once).toContain('--vq-typeInfo');
});
