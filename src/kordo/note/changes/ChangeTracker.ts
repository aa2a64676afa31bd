import type { Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';

/** The document that others compare the note with. */
export class ChangeTracker {
  constructor(
    public doc: Node,
    readonly client: string,
  ) {}

  /** Since the last reset on Windows and iOS, elsewhere since the last time somebody asked. */
  hasChanges({ doc }: EditorState): boolean {
    const changed = !this.doc.eq(doc);
    if (!['win', 'ios'].includes(this.client)) this.doc = doc;
    return changed;
  }

  reset(doc: Node): void {
    this.doc = doc;
  }
}
