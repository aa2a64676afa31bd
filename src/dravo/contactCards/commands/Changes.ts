import { ChangeNotice } from '../../../common/note/ChangeNotice';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/host/pageCommands';
import type { Template } from '../Template';
import { TemplatePlugin } from './TemplatePlugin';

/** One for the page: a card that was changed stays so until the host has read it. */
let isDirty = false;
const notice = new ChangeNotice(
  noteLives,
  () => pageCommands().notify('contentChanged', { module: 'content' }),
  { wait: 1000 },
);

export class Changes extends TemplatePlugin {
  constructor(template: Template) {
    super('Changes', template, ['changes', 'rte.changes']);
  }

  override execCommandInternal(_: string, value: unknown): boolean {
    isDirty = Boolean(value);
    if (isDirty) notice.note(undefined);
    return true;
  }

  override queryCommandValue(): boolean {
    return isDirty;
  }
}
