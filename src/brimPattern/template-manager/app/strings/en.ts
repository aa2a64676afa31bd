/*
 * Builds the English texts from the keys of the Chinese ones, then overrides those keys that
 * aren't English sentences themselves. Words in braces such as {TITLE} are filled in by the caller
 * and must keep their names. The blank line in the deletion texts is where the manager's own
 * dialog splits them into paragraphs.
 */
import { zh_CN } from './zh_CN';

/**
 * Maps a key to itself, so 'Save' would read 'Save'.
 */
const keys = Object.fromEntries(Object.keys(zh_CN).map(key => [key, key]));

/** Most keys are the English text. */
export const en = {
  ...keys,
  'Save Template Warning Title': 'Template title',
  'template-dialogs-create-warning':
    'You can only create template up to 4M. Some pictures/attachments may need to be deleted.',
  'template-dialogs-delete-info':
    'Are you sure you want to delete the template “{TITLE}”?\n\nThe original note and any notes created from this template will not be affected.',
  'template-dialogs-team-delete-info':
    'Are you sure you want to delete the team template “{TITLE}”?\n\nThe original note and any notes created from this template will not be affected.',
  'template-create-limit': 'You can keep up to {LIMIT} templates. Delete one that you no longer need first.',
  'template-create-size': 'This note is too large for a template. Remove some pictures or attachments first.',
  'template-create-offline': 'You’re offline. The template wasn’t saved.',
  'template-change-refused': 'The template couldn’t be changed.',
  'template-create-failed': 'The template couldn’t be saved. Try again later.',
  'template-apply-written': 'You have begun to write. The template would replace that.',
};
