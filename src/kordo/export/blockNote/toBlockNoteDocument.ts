/*
 * Writes each top-level block with one `BlockNoteWriter` and joins the results with the client's
 * separator. Windows gets a whole XHTML document, other clients the bare `div`.
 */
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { isEmptyParagraph } from '../../base/lists/paragraphs';
import { BlockNoteWriter } from './BlockNoteWriter';

/** Between blocks, as each host separates them. */
const separators: { readonly [client: string]: string } = {
  win: '<div class="vqcp-section-break" style="padding-bottom: 1px; margin-bottom: -1px;"></div><br/>',
};
const lineBreak = '<vq-br class="custom-line-break"></vq-br>';

const xhtml = (content: string) => `
<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Transitional//EN" "http://www.w3.org/TR/xhtml1/DTD/xhtml1-transitional.dtd">
<html>
  <body>
    ${content}
  </body>
</html>`;

/** The note as the markup that a desktop host presents. */
export function toBlockNoteDocument(view: EditorView): { status: true; data: string } {
  const client = platform.getClient();
  // Made anew for each call, because it counts code blocks to place their style sheet.
  const writer = new BlockNoteWriter(client);
  const blocks: string[] = [];
  view.state.doc.forEach((node, pos) => {
    // Empty paragraphs are skipped before joining, so they leave no doubled separators; two empty
    // lines alone give an empty `div`.
    if (!isEmptyParagraph(node)) blocks.push(writer.write(node, pos, 1));
  });
  const note = `<div class="brimleaf">${blocks.join(separators[client] ?? lineBreak)}</div>`;
  return { status: true, data: client === 'win' ? xhtml(note) : note };
}
