import { pageCommands } from '../../base/host/pageCommands';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

const delay = 1000;

/** One for the page: a card that was changed stays so until the host has read it. */
let isDirty = false;
let timer: ReturnType<typeof setTimeout>;

export class Changes extends TemplatePlugin {
  constructor(template: Template) {
    super('Changes', template, ['changes', 'rte.changes']);
  }

  override execCommandInternal(_: string, value: unknown): boolean {
    isDirty = Boolean(value);
    if (isDirty) {
      clearTimeout(timer);
      timer = setTimeout(() => pageCommands().notifyAsync('contentChanged', { module: 'content' }), delay);
    }
    return true;
  }

  override queryCommandValue(): boolean {
    return isDirty;
  }
}
