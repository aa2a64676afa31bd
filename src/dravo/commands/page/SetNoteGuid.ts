import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** A new note gets its guid when it is first saved. */
export class SetNoteGuid extends SingleCommand {
  /** The first save may well come after the writing has ended. */
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('SetNoteGuid', 'setnoteguid');
  }

  override queryCommandEnabled(): boolean {
    return !this.editor!.config.note.guid;
  }

  override execCommand(_: string, { guid }: { guid?: string }): boolean {
    this.editor!.config.note.guid = guid;
    if (pageCommands().isEnabled('templatemanager')) pageCommands().run('template-updatenote', { guid });
    return true;
  }

  override queryCommandValue(): unknown {
    return this.editor!.config.note.guid;
  }
}
