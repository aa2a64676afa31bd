/*
 * Connects the host's choice of editor with the page: one command passes a switch on to the page
 * commands, the other reads the active editor from the store.
 */
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { activeEditor, isEditorLocked } from '../../base/store/dravoStoreSelectors';

export class SwitchEditor extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('SwitchEditor', 'switcheditor');
  }

  override queryCommandEnabled(): boolean {
    // While the store says that the editor is locked, switching is disabled.
    return !isEditorLocked();
  }

  override execCommandInternal(_: string, value?: unknown): boolean {
    pageCommands().run('switch-editor', value);
    return true;
  }
}

export class ActiveEditor extends SingleCommand {
  constructor() {
    super('ActiveEditor', 'activeeditor');
  }

  override queryCommandValue(): string | null {
    return activeEditor();
  }
}
