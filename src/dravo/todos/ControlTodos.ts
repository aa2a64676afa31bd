import { Mode } from '../base/plugins/EditorMultiRange';
import { SingleCommand } from '../base/plugins/SingleCommand';
import { selectedTodos } from './selectedTodos';
import { allTodos, isChecked, setChecked } from './todo';

/** Checks the check boxes of the selection, or all of the note: "on", "off", or each the other way. */
export class ControlTodos extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;

  constructor() {
    super('ControlTodos', 'controltodos');
  }

  override execCommandInternal(_: string, value?: unknown): void {
    const { field } = this.editor!;
    const range = this.editor!.getRange();
    const isSelected = range && !range.collapsed && range.intersectsNode(field);
    for (const checkbox of isSelected ? selectedTodos(range) : allTodos(field))
      setChecked(checkbox, value === 'on' || (value !== 'off' && !isChecked(checkbox)));
  }
}
