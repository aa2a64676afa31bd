import type { TemplateRecord, TemplateType } from '../../store/catalogue/catalogueTypes';

/** How the keys of the page's texts end. */
export const applyKinds: Record<TemplateType, string> = {
  NOTE: 'applyAsNote',
  NOTEBOOK: 'applyAsNotebook',
  SPACE: 'applyAsSpace',
};

export const applyEvents: Partial<Record<TemplateType, string>> = {
  SPACE: 'click_button_space_apply',
  NOTEBOOK: 'click_button_notebook',
};

/** What a template can become, the usual last: a team has no spaces of its own. */
export function applyTypes(type: TemplateType | undefined, isTeam: boolean): TemplateType[] {
  if (type === 'NOTEBOOK') return isTeam ? ['NOTEBOOK'] : ['NOTEBOOK', 'SPACE'];
  return type && Object.hasOwn(applyKinds, type) ? [type] : [];
}

/** What it becomes where the user isn't asked. */
export const usualApplyType = ({ templateType }: TemplateRecord, isTeam: boolean): TemplateType =>
  applyTypes(templateType, isTeam).at(-1) ?? templateType;
