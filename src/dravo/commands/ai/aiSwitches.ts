/*
 * Lets the host set and read the assistant's switches, which are held in the editor's config.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';

interface Switches {
  enabled?: boolean;
  clientEnabled?: boolean;
}

/** Switches that the host sets and reads back. */
class SwitchCommand extends SingleCommand {
  override readonly activeOnUneditableFields = true;
}

export class AIClientEnable extends SwitchCommand {
  constructor() {
    super('AIClientEnable', 'aiClientEnable');
  }

  override execCommand(_: string, value?: Switches): true {
    // A missing value switches it off, unlike in AIConfig.
    this.editor!.config.clientEnabled = value?.clientEnabled ?? false;
    return true;
  }

  override queryCommandValue(): boolean {
    return this.editor!.config.clientEnabled;
  }
}

export class AIConfig extends SwitchCommand {
  constructor() {
    super('AIConfig', 'aiConfig');
  }

  override execCommand(_: string, value?: Switches): true {
    const { config } = this.editor!;
    // A switch that isn't given keeps its setting: with only `enabled: false`, clientEnabled stays
    // as it was.
    config.helpMeWriteEnabled = value?.enabled ?? config.helpMeWriteEnabled;
    config.clientEnabled = value?.clientEnabled ?? config.clientEnabled;
    return true;
  }

  override queryCommandValue(): Switches {
    // Uses the names that execCommand takes, so an answer can be handed back as it is.
    const { helpMeWriteEnabled: enabled, clientEnabled } = this.editor!.config;
    return { enabled, clientEnabled };
  }
}
