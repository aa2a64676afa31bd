import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { allTodos, isChecked, setChecked } from './todo';

/** Checks the check boxes of the selection, or all of the note: "on", "off", or each the other way. */
export class ControlTodos extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('ControlTodos', 'controltodos');
  }

  override execCommandInternal(_: string, value?: unknown): void {
    const range = this.editor!.getRange();
    const isMeant = (checkbox: Node) => !range || range.collapsed || range.intersectsNode(checkbox);
    for (const checkbox of allTodos(this.editor!.field).filter(isMeant))
      setChecked(checkbox, value === 'on' || (value !== 'off' && !isChecked(checkbox)));
  }
}
