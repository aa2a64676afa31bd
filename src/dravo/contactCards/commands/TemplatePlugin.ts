/*
 * Base of the card's commands: a subclass passes the names it answers to, matched exactly, and
 * counts as enabled unless it overrides `queryCommandEnabled`.
 */
import { BasePlugin } from '../../base/plugins/BasePlugin';
import type { Template } from '../Template';

/** A command of a contact card. */
export class TemplatePlugin extends BasePlugin {
  constructor(
    className: string,
    readonly template: Template,
    private readonly names: string[],
  ) {
    super(`dravo.template.commands.${className}`);
  }

  override isSupportedCommand(name: string): boolean {
    return this.names.includes(name);
  }

  override queryCommandEnabled(_name: string): boolean {
    return true;
  }
}
