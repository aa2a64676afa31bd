/*
 * Gives the Word texts as the answer to a query; executing the command does nothing. A light copy
 * of the note is read into a tree of nodes, which a new parser, with its own list of
 * relationships, then writes out.
 */
import type { ResourceDict } from '../../../base/editor/EditorContext';
import { SingleCommand } from '../../../base/plugins/SingleCommand';
import { ExportWordParse } from './ExportWordParse';
import { readNote } from './readNote';
import { withLightCopy } from './withLightCopy';

/** The note as the parts of a Word document. */
export class ExportWord extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  private resources: Record<string, ResourceDict> = {};

  constructor() {
    super('ExportWord', 'exportWord');
  }

  override execCommand(): boolean {
    return false;
  }

  override queryCommandValue(_?: string, options?: { resources?: Record<string, ResourceDict> }) {
    // Resources are remembered, so a later query without them uses the last ones given.
    this.resources = options?.resources ?? this.resources;
    return new ExportWordParse().parse(
      withLightCopy(this.editor!, (note, shown) => readNote(note, this.resources, shown)),
    );
  }
}
