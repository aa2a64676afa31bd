/*
 * Supplies the entries of the menu that converts a block, in the order of the rows below. The tip
 * is translated anew on each call, so a change of language shows the next time the entries are
 * asked for.
 */
import { kordoL10n } from '../../../base/l10n/localizer';
import type { ConvertMenuItem } from '../../../base/store/actions';

/**
 * The name also serves as the icon, and it matches the targets that blockActions and convertBlock
 * tell apart.
 */
const rows = [
  { name: 'p', label: 'change_to_text', key: 'convert menu text' },
  { name: 'h1', label: 'change_to_title_1', key: 'convert menu h1' },
  { name: 'h2', label: 'change_to_title_2', key: 'convert menu h2' },
  { name: 'h3', label: 'change_to_title_3', key: 'convert menu h3' },
  { name: 'blockquote', label: 'change_to_quotation', key: 'convert menu blockquote' },
  { name: 'callout', label: 'change_to_callout', key: 'convert menu callout' },
  { name: 'ul', label: 'change_to_bulleted_list', key: 'convert menu ul' },
  { name: 'ol', label: 'change_to_numbered_list', key: 'convert menu ol' },
  { name: 'todolist', label: 'change_to_todolist', key: 'convert menu todolist' },
  { name: 'codeblock', label: 'change_to_code_block', key: 'convert menu codeblock' },
] as const;

/** What a block can be turned into, in the current language. */
export const convertMenuItems = (): ConvertMenuItem[] =>
  rows.map(({ name, label, key }) => ({ name, label, icon: name, tip: kordoL10n.t(key) }));
