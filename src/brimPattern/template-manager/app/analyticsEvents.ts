/** Each event's action: for a user of their own, for a member of a team. */
const actions = {
  created: ['success_template_converted', 'success_team_template_converted'],
  creationUndone: ['undo_template', 'undo_team_template'],
  templateLimit: ['reach_template_limit', 'reach_team_template_limit'],
  sizeLimit: ['reach_size_limit', 'reach_size_limit'],
  deleted: ['delete_my_template', 'delete_team_template'],
  renamed: ['rename_my_template', 'rename_team_template'],
  applied: ['apply_my_template', 'apply_team_template'],
  galleryApplied: ['apply_qz_templates', 'apply_qz_templates'],
} as const;

/**
 * An event not in the table fails to compile.
 */
export type TemplateEvent = keyof typeof actions;

/**
 * Picks the second action for a team, the first otherwise: 'renamed' for a team gives
 * 'rename_team_template' under 'team_templates'. For 'sizeLimit' and 'galleryApplied' both actions
 * are the same, so only the category tells the two apart.
 */
export function analyticsEvent(event: TemplateEvent, isTeam: boolean, label = '') {
  return {
    category: isTeam ? 'team_templates' : 's_Templates',
    action: actions[event][isTeam ? 1 : 0],
    label,
  };
}
