import type { SyncMetadata as Metadata } from '../../base/editor/RealtimeLayer';
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Tells the others who have the note open that it is gone. */
export class DeleteNote extends SingleCommand {
  constructor() {
    super('DeleteNote', 'deletenote');
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override execCommand(): boolean {
    this.editor!.realtime?.waitFor('connectorReady', connector => connector.sendDeleteNoteMessage());
    return true;
  }
}

export class UpdateToken extends SingleCommand {
  /** Until a token is taken nobody can write in the note. */
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('UpdateToken', 'updatetoken');
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override execCommand(_: string, token: unknown): boolean {
    this.editor!.realtime?.waitFor('connectorReady', connector => connector.updateAuthToken(String(token)));
    return true;
  }
}

/** Which version of a shared note the service has stored. */
export class SyncMetadata extends SingleCommand {
  constructor() {
    super('SyncMetadata', 'syncmetadata');
  }

  override queryCommandEnabled(): boolean {
    return this.editor!.config.realtime.enabled;
  }

  override queryCommandValue(): Metadata | null {
    return this.editor!.realtime?.connector?.syncMetadata ?? null;
  }
}
