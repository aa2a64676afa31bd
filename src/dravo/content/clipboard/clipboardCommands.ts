/*
 * Commands that turn the selection into a clipboard payload, and two that insert given HTML or
 * text by handing it to the editor's paste command. Cutting first asks the copy command for the
 * payload, and deletes the selection only when that holds HTML. A TakenContent built from the same
 * payload then waits for the paste.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectedCells } from '../../base/range/selected';
import { type ClipboardPayload, type CopyOptions, copy, copyOutside, partInNote } from './copy';
import { TakenContent } from './TakenContent';

export class Copy extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Copy', 'copy');
  }

  override queryCommandValue(_?: string, options?: CopyOptions): ClipboardPayload {
    const editor = this.editor!;
    const range = partInNote(editor) ?? editor.getRange();
    // The caller's options come last and win: { html: false } still leaves resources and plain
    // text wanted.
    const wanted = { html: true, resources: true, plain: true, ...options };
    const isInNote = range && editor.field.contains(range.commonAncestorContainer);
    // Selected cells count as the note's own, even when the range lies elsewhere or is null.
    if (!isInNote && !selectedCells(editor).length) return copyOutside(range, editor, wanted);
    const payload = copy(editor, wanted, range);
    if (!options && payload.html) new TakenContent(editor, payload).awaitPaste();
    return payload;
  }
}

export class Cut extends SingleCommand {
  constructor() {
    super('Cut', 'cut');
  }

  override execCommand(): boolean {
    // The whole cut happens in the query, so both ways in do the same; here its payload is
    // dropped.
    this.queryCommandValue();
    return true;
  }

  override queryCommandValue(): unknown {
    const editor = this.editor!;
    const payload = editor.queryCommandValue('copy') as ClipboardPayload;
    // With nothing selected the clipboard keeps what was taken before.
    if (!payload.html) return payload;
    // What stood in a text box the note has no place for to put it back.
    const taken = editor.getFormField() ? null : new TakenContent(editor, payload);
    // Must come before the deletion, as awaitPaste must come after it: the two calls enclose the
    // change to the note.
    taken?.beginCut();
    editor.execCommand('delete', 'selection', undefined, true);
    taken?.awaitPaste();
    return payload;
  }
}

export class InsertHtml extends SingleCommand {
  constructor() {
    super('InsertHtml', 'inserthtml');
  }

  override execCommandInternal(_: string, value: string): boolean {
    return this.editor!.execCommand('paste', { type: 'html', value, isInsertion: true });
  }
}

export class InsertText extends SingleCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertText', 'inserttext');
  }

  override execCommandInternal(_: string, value: string): boolean {
    const { caretFormat } = this.editor!;
    return caretFormat.keep(() =>
      this.editor!.execCommand('paste', { type: 'plain', value, isInsertion: true }),
    );
  }
}
