import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import { formerTexts } from '../../base/richText/typing/formerTexts';

/** A text while it is being written, beside what the note has of it. */
export class WrittenText {
  private readonly opened: string;
  private stored: string;
  /** Name the steps of the tree that hold what the text's own history can take back. The last one goes on. */
  steps: object[] = [{}];

  constructor(
    private readonly editor: RichTextEditor,
    /** Without a value, the note gets back what it had before: its markup stays as it was spelt. */
    private readonly store: (value?: RichTextValue) => void,
  ) {
    this.opened = editor.serializing().html;
    this.stored = this.opened;
  }

  get step(): object {
    return this.steps.at(-1)!;
  }

  /** Whether the note has another text now than it had before. */
  get isChanged(): boolean {
    return this.stored !== this.opened;
  }

  /** Puts the text as it stands into the note, unless that has it. */
  write(): void {
    this.put(this.editor.serializing());
  }

  /** The same for the last time: words that were selected and went come back by a step of their own. */
  end(): void {
    for (const text of formerTexts(this.editor)) {
      this.put(text);
      this.steps.push({});
    }
    this.write();
  }

  /** What has been written so far is older than the step that the note takes now: it is taken back after that. */
  leaveSteps(): void {
    this.end();
    this.steps = [{}];
    this.editor.history = { undos: [], redos: [] };
  }

  /** As if nothing had been written. */
  takeBack(): void {
    this.put({ html: this.opened, plain: '' });
  }

  private put(value: RichTextValue): void {
    if (value.html === this.stored) return;
    this.stored = value.html;
    this.store(value.html === this.opened ? undefined : value);
  }
}
