/*
 * Gathers the state of a note into one object, computed afresh at every query. Flags come from the
 * editor, counts from selectors over the field, and two values from the changes and selection
 * commands, which therefore have to be registered for a full answer.
 */
import { isEmpty } from '../../base/dom/emptiness';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { renderedText } from './renderedText';

interface NoteStats {
  isEmpty: boolean;
  isDirty: boolean;
  isReadOnly: boolean;
  isEditable: boolean;
  hasFocus: boolean;
  todo: number;
  link: number;
  firstLine: string;
  selection: unknown;
}

/** The note's state at a glance. */
export class Stats extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Stats', 'stats');
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): NoteStats {
    const editor = this.editor!;
    const { field } = editor;
    // An empty note has an empty string as its first line, and a missing selection becomes one
    // too.
    return {
      isEmpty: isEmpty(field),
      isDirty: Boolean(editor.queryCommandValue('changes')),
      isReadOnly: editor.readOnly,
      isEditable: editor.inEditMode(),
      hasFocus: editor.isFocused(),
      todo: field.querySelectorAll('.vq-todo').length,
      link: field.querySelectorAll('a[href]').length,
      firstLine: renderedText(field).split('\n', 1)[0],
      selection: editor.queryCommandValue('selection') ?? '',
    };
  }
}
