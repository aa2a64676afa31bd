import { BasePlugin } from './BasePlugin';

/** A plugin that answers to one command. */
export class SingleCommand extends BasePlugin {
  constructor(
    className: string,
    readonly command: string,
  ) {
    super(`dravo.commands.${className}`);
  }

  override isSupportedCommand(name: string): boolean {
    return name === this.command;
  }
}
