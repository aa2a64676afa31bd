/*
 * Two commands for templates: one hands a template to the page's `template-apply` command, the
 * other opens the dialog that creates one. For the second, the value lists the conditions one by
 * one and the enabled state is derived from that list, so a condition added there also counts for
 * enabling.
 */
import { isEmpty } from '../../base/dom/emptiness';
import { pageCommands } from '../../base/host/pageCommands';
import { templateManager } from '../../base/host/templateManager';
import { SingleCommand } from '../../base/plugins/SingleCommand';

const managerApp = 'templatemanager';
/**
 * The classes a note may have and still become a template; a note without a class passes too.
 */
const noteClasses = ['corvanta.realtime', 'L10N'];

/** Fills the note from a template. */
export class ApplyTemplate extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('ApplyTemplate', 'applytemplate');
  }

  /** A read-only note has no changes to tell. */
  override isSilentCommand(): boolean {
    return this.editor!.readOnly;
  }

  override execCommandInternal(_: string, template: unknown): boolean {
    return Boolean(pageCommands().run('template-apply', { template }));
  }
}

/** Opens the dialog that saves the note as a template. */
export class CreateTemplate extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('CreateTemplate', 'createtemplate');
  }

  override queryCommandValue() {
    const { field, config } = this.editor!;
    const { contentClass, guid } = config.note;
    return {
      featureEnabled: Boolean(pageCommands().isEnabled(managerApp)),
      hasNoteGuid: Boolean(guid),
      hasValidContent:
        !isEmpty(field, { ignoreAttachments: true }) &&
        (!contentClass || noteClasses.includes(contentClass)) &&
        !field.querySelector('.vq-crypt, .vq-crypt-revealed'),
    };
  }

  override queryCommandEnabled(): boolean {
    // A single false entry disables the command: a note with text but no guid gives `hasNoteGuid:
    // false`, and so false here.
    return Object.values(this.queryCommandValue()).every(Boolean);
  }

  override execCommand(_: string, value?: { title?: string; isBusinessNote?: boolean }): boolean {
    const editor = this.editor!;
    // Cloned so that later changes to the editor's own range object don't alter what the dialog's
    // callback restores. If there was no range, that callback does nothing.
    const range = editor.getRange()?.cloneRange();
    return templateManager.showCreateDialog({
      title: value?.title,
      hasResources: editor.field.querySelector('.vq-media') !== null,
      isBusinessNote: value?.isBusinessNote,
      restoreRange: () => range && editor.restoreRange(range),
    });
  }
}
