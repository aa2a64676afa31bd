import { setUpTemplateManager } from '../../commands/handlers/todo/templateManager';
import type { EditorMediatorApp } from './EditorMediatorApp';

/** The template manager has a command object of its own: this hands it what is asked of the page's. */
export class TemplateManagerLink implements EditorMediatorApp {
  readonly runCommands = ['template-apply'];

  init(): void {}

  setup(): void {}

  run(name: string, argument: object): boolean {
    return setUpTemplateManager()?.run(name, argument) ?? false;
  }
}
